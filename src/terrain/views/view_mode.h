// The looks of the generated terrain: painted, plain, or with the model in whole levels over it.
#pragma once

#include <string_view>

namespace kelbrin {

class MapHost;
class Tree;

namespace IsoV2ViewMode {

// The last one shows the plain set of cliff pictures and has no name; no control offers it.
enum class Mode { GRAPHICS, PRIMITIVE, CUBES, SOURCE };
inline constexpr std::string_view LABELS[] = {"Graphics", "Примитив", "Кубики"};

Mode current();
std::string_view label(Mode mode);
inline std::string_view label() {
  return label(current());
}
// Builds the field anew, where there is one that can.
void apply(Mode mode, MapHost* field = nullptr);
// The next look with a name.
Mode next(MapHost* field = nullptr);
// The first field of the tree that shows terrain.
MapHost* world_of(Tree& tree);

}  // namespace IsoV2ViewMode
}  // namespace kelbrin
