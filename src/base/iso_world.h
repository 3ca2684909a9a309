// The generated base: land with plateaus, a lake, waterfalls and bridges made from a map file, and
// the player's base on top.
//
// From the ground up: "Ground" with the lake, "BridgeUnder"; then for every plateau tier what it
// hides ("Behind", "Behind2" …), its waterfalls ("Falls" …) and its top ("Plateau" …); "UnderDeck",
// "Bridge", "Objects", and what developers have shown.
#pragma once

#include <optional>
#include <vector>

#include "base/base_field.h"
#include "base/iso_warmup.h"
#include "terrain/views/patches_view.h"

namespace kelbrin {

class Canvas;
class IsoV2GroundView;

class IsoWorld : public BaseField {
 public:
  static constexpr std::string_view SCENE = "base/base";

  static constexpr Vec2 TANK_START{76.3, 71.3};  // on the map

  // Still: shows the buildings as map authors want to see them, without a game.
  enum Use { PLAYED, STILL };
  explicit IsoWorld(Use use = PLAYED, IsoV2Warmup::Ready ready = {});
  std::string_view kind() const override { return "IsoWorld"; }
  static Resources resources();

  // A point on a plateau's top, or on the ground that no plateau hides.
  Vec2 surface_at(Vec2 canvas_point) const override;

  bool grid_visible() const override;
  void draw_grid_line(Canvas& canvas, const TerrainLine& line) const override;
  std::vector<Cell> surfaces() override;

  // Another look of the land.
  void show(SceneryRef scenery);
  // Painted pictures over the ground.
  void terrain_art(std::vector<IsoV2TerrainPatch> patches);

 protected:
  void on_ready() override;
  void on_leave() override;

 private:
  void place_tiers();

  Use use_;
  IsoV2GroundView& land_;
  std::optional<std::vector<Cell>> surfaces_;
};

}  // namespace kelbrin
