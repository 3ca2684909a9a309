// The ground of a duel map: lake, land, plateaus with their cliffs, and the bridges. Built once, in
// few parts that are drawn one after the other, each with the program for its kind of ground.
#pragma once

#include <vector>

#include "battle/world3d_shadows.h"
#include "draw/material.h"
#include "draw/mesh.h"
#include "duel/duel_atlas.h"
#include "duel/duel_map.h"
#include "engine/element.h"
#include "engine/loader.h"

namespace kelbrin {

// How much of the ground is built; developers stop it early with the environment's "W3_STAGE".
enum class GroundStage : uint8_t { SHORES = 1, PLATEAUS, ALL };

// Plateaus bring the pictures that they partly hide: what stands under bridges.
struct GroundPart {
  enum class Kind : uint8_t { LAND, WATER, PLATEAUS, PICTURES };
  Kind kind;
  Triangles mesh;
};
// `sheet` is the size of the picture sheet.
std::vector<GroundPart> ground_parts(const DuelMap& map, const DuelAtlas& atlas, Vec2 sheet,
                                     GroundStage stage = GroundStage::ALL);

class World3dGround : public Element {
 public:
  static constexpr std::string_view SHADER = "world3d/world3d_ground";

  World3dGround(const DuelMap& map, const World3dShadows& shadows);
  std::string_view kind() const override { return "World3dGround"; }
  // To load ahead.
  static Resources resources();

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  struct Part {
    MeshRef mesh;
    MaterialRef material;
  };
  TextureRef sheet_;
  std::vector<Part> parts_;
};

}  // namespace kelbrin
