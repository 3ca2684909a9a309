// Pictures of everything small that stands on a map: rocks, trees, ore, fences. One packaged file
// names them all.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/value.h"
#include "draw/texture.h"

namespace kelbrin::IsoV2Art {

struct Prop {
  std::string file;
  double scale = 1;
  Vec2 anchor;           // the picture's px that stands on the object's anchor point
  Cell footprint{1, 1};  // in cells, from the object's own
  std::string group, kind;
  std::vector<Vec2> outline;  // in px of the picture
};

// Null for a name that is not packaged.
const Prop* find(std::string_view name);
inline bool has(std::string_view name) {
  return find(name) != nullptr;
}
TextureRef texture(std::string_view name);
std::string path(std::string_view name);  // empty for an unknown name
// The names of a group, in order of the alphabet; only those of a kind where one is given.
std::vector<std::string_view> names(std::string_view group, std::string_view kind = {});
// Which of 16 sides a direction looks to.
int facing_index(Vec2 direction);

}  // namespace kelbrin::IsoV2Art
