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
#include "terrain/views/map_host.h"

namespace kelbrin {

class Canvas;
class IsoV2GroundView;

class IsoWorld : public BaseField, public MapHost {
 public:
  static constexpr std::string_view SCENE = "base/base";

  static constexpr Vec2 TANK_START{76.3, 71.3};  // on the map

  // Still: shows the buildings as map authors want to see them, without a game.
  enum Use { PLAYED, STILL };
  explicit IsoWorld(Use use = PLAYED);
  std::string_view kind() const override { return "IsoWorld"; }
  static Resources resources();

  // A point on a plateau's top, or on the ground that no plateau hides.
  Vec2 surface_at(Vec2 canvas_point) const override;

  bool grid_visible() const override;
  void draw_grid_line(Canvas& canvas, const TerrainLine& line) const override;
  bool blocked_visible() const override;
  std::vector<Cell> surfaces() override;
  void rebuild_terrain() override;
  void redraw_all() override;

 protected:
  void on_enter() override;
  void on_ready() override;
  void on_leave() override;

 private:
  void place_tiers();

  Use use_;
  IsoV2GroundView& land_;
  std::optional<std::vector<Cell>> surfaces_;
};

}  // namespace kelbrin
