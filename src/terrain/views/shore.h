// The lake of the generated base, and the lakes on its plateaus. A packaged picture tells how far
// every point is from the shore; one shader makes sand, foam, shallows and deep water of it.
//
// What stands in the water is mirrored: by a baked picture, or, until there is one, by the sprites
// themselves, drawn once more upside down.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string_view>

#include "draw/material.h"
#include "draw/mesh.h"
#include "engine/element.h"
#include "terrain/views/lake_maps.h"

namespace kelbrin {

class IsoV2Terrain;
class Pixels;
class Scenery;

namespace IsoV2Shore {

inline constexpr double RANGE = 4;            // cells from the shore that a field tells
inline constexpr double REFLECT_REACH = 2.5;  // cells inland up to which things are mirrored
inline constexpr int FIELD_STEP = 2;          // cells, side of the squares of which lakes are made
// Under the ground, in the order of drawing.
inline constexpr std::array<std::string_view, 3> NODES = {"Shore", "ShoreReflections",
                                                          "ShoreSurface"};

struct LakeField {
  int level = 0;  // 0 on the ground, else on the top of that tier
  Rect place;     // in cells
  TextureRef picture;
  std::shared_ptr<const Pixels> pixels;

  // Cells from the shore, below 0 on land and beyond the field.
  double depth_at(Vec2 point) const;
};
// Null where there is no lake.
std::shared_ptr<const LakeField> lake_field(const IsoV2Terrain& terrain, int level = 0);

// What the lake on the ground is drawn with besides packaged pictures.
struct Lake {
  explicit Lake(Scenery& scenery);

  std::optional<PlacedPicture> bed, reflection;
  TextureRef islands, plateau, beach;
  MeshRef surface;
  MaterialRef material;  // null where there is no lake, and before it is shown
  bool baking = false;   // its reflection

  void mirror(const PlacedPicture& baked);
};
// Makes the lake under a ground view.
void build(Element& ground);
// Makes the lakes on the tops of a world's plateau views, and the crests of their waterfalls.
void build_tops(Element& world, Scenery& scenery);

// Broad patches of tone that all of the land shares.
TextureRef variation();

}  // namespace IsoV2Shore
}  // namespace kelbrin
