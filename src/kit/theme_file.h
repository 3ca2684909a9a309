// The looks of the whole interface, read from the packaged text file "ui/kelbrin_theme". That file
// begins with a description of its own form.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kelbrin {

class Theme;

inline constexpr std::string_view THEME_PATH = "ui/kelbrin_theme";

// Adds all looks of a text. Answers a line for each fault; the rest holds.
std::vector<std::string> read_theme(std::string_view text, Theme& theme);
// Reads the packaged file into the program's theme; false, and logged, when it is missing.
bool load_theme();

}  // namespace kelbrin
