// The colours of fire as they are shown now: those of the elements in use, with what a developer
// has changed on this device. A refresh of the content restores them all.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/value.h"

namespace kelbrin::Elements {

// From the dark edge of a tongue to its core; empty for an element that is not there.
std::vector<Color> ramp(std::string_view element, int level);
// As loaded.
std::vector<Color> base_ramp(std::string_view element, int level);
// Ignored where the ramp has no such colour.
void set_ramp_color(std::string_view element, int level, size_t index, Color color);
// All of them are as loaded again.
void reset_ramps();
// {element: {"★LEVEL": [[r, g, b], …]}} of every ramp that has been changed.
Dict ramp_diff();

inline constexpr int FIRE_MAP_WIDTH = 64;
// What a shader reads a flame's colour from: a row for each level, 64 samples of its ramp. Flame
// sheets and jets have ramps of their own until the level's ramp is changed. Empty without ramps.
std::vector<Color> fire_map(std::string_view element, bool jet = false);
// Another number means that the maps have to be painted again.
int64_t ramps_version();

}  // namespace kelbrin::Elements
