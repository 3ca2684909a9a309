// Pictures that only the world map shows: camps, ore, scrap, ruins. One packaged file names them
// all.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"

namespace kelbrin::WorldArt {

inline constexpr std::string_view DIR = "world/art/";

struct Emitter {
  std::string kind;
  Vec2 at;  // px of the picture
};
struct Frame {
  std::string path;
  Vec2 anchor;           // px of the picture that lies on the footprint's north corner
  Cell footprint{1, 1};  // in cells
  std::vector<Emitter> emitters;
};

// Empty when the file is missing or broken.
const std::map<std::string, Frame, std::less<>>& manifest();
// Null for a name that is not packaged.
const Frame* frame(std::string_view name);

}  // namespace kelbrin::WorldArt
