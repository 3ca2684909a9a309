// Names as people see them: characters that show nothing make no difference.
#pragma once

#include <string>
#include <string_view>

namespace kelbrin {

// Takes no room, or only an empty place.
bool is_invisible(char32_t character);
// The one way to write what people see: without invisible characters and outer blanks, each letter
// in one piece. Names are checked, stored and looked up like this.
std::string shown_name(std::string_view text);
// The same for names that one takes for each other, whatever their letters are: Cyrillic and Latin
// ones that look alike become one, and letter case makes no difference.
std::string look_of(std::string_view name);

}  // namespace kelbrin
