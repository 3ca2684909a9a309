// The ground of a duel map: lake, land, plateaus with their cliffs, and the bridges, all as one
// mesh that is built once and drawn with one material.
//
// A vertex of ground carries its map point as picture coordinates, with LAYER_STEP times its layer
// added to u; all other vertices show a place of the picture sheet.
#pragma once

#include "draw/mesh.h"
#include "duel/duel_atlas.h"
#include "duel/duel_map.h"
#include "engine/element.h"
#include "engine/loader.h"

namespace kelbrin {

// How much of the ground is built; developers stop it early with the environment's "W3_STAGE".
enum class GroundStage : uint8_t { SHORES = 1, PLATEAUS, ALL };

// `sheet` is the size of the picture sheet.
Triangles ground_mesh(const DuelMap& map, const DuelAtlas& atlas, Vec2 sheet,
                      GroundStage stage = GroundStage::ALL);

class World3dGround : public Element {
 public:
  static constexpr double LAYER_STEP = 1000;
  static constexpr double GRASS = 1, WATER = 2;
  static constexpr std::string_view SHADER = "world3d/world3d_ground";

  explicit World3dGround(const DuelMap& map);
  std::string_view kind() const override { return "World3dGround"; }
  // To load ahead.
  static Resources resources();

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  TextureRef sheet_;
  MeshRef mesh_;
};

}  // namespace kelbrin
