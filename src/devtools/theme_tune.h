// Changes the interface's theme while the program runs. Every control shows it at once; nothing is
// kept. What has been changed can be read in the theme file's own notation, to be carried there.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "draw/box.h"

namespace kelbrin::DevThemeTune {

enum class Knob : uint8_t { TINT, BORDER, BORDER_W, RADIUS, MARGIN_H, MARGIN_V };
using Setting = std::variant<double, Color>;

// The boxes that a look itself has for its states. A decorated one counts as the box below it.
std::vector<BoxRef> styles(std::string_view look);
// Is it a plain box with border and corners, not a picture?
bool is_flat(std::string_view look);

// Now, and before any change; nothing where the look's box has no such thing.
std::optional<Setting> value(std::string_view look, Knob knob);
std::optional<Setting> base(std::string_view look, Knob knob);
// On all boxes of the look. Corners smaller than the largest one keep their shape.
void set_value(std::string_view look, Knob knob, const Setting& value);

int font(std::string_view look);
int font_base(std::string_view look);
void set_font(std::string_view look, int size);

// Knobs and font sizes that differ from those loaded.
int64_t count();
// "[ButtonPrimary.normal] radius = 12 12 12 12"
std::vector<std::string> diff_lines();
std::string text();
void reset();

}  // namespace kelbrin::DevThemeTune
