// Small files in the user's folder that change while somebody plays, such as choices and marks:
// written beside the frames.
#pragma once

#include <string>
#include <string_view>

namespace kelbrin::SideFiles {

// Replaces the file soon. The log tells when it could not.
void write(std::string_view path, std::string text);
// Waits until everything is written; so does the end of the program.
void finish();

}  // namespace kelbrin::SideFiles
