// One building plot on the field: an empty lot with its stakes, a building site, or the building
// with everything that moves, smokes and shines on it. Knows which taps mean it.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "core/value.h"
#include "engine/element.h"
#include "engine/sprite.h"
#include "game/records.h"

namespace kelbrin {

class IsoV2Terrain;

class BuildingView : public Element {
 public:
  // A tap may miss the picture by so much, in view units.
  static constexpr double TAP_SLACK = 10;

  BuildingView(const IsoV2Terrain& terrain, std::string_view slot_id);
  std::string_view kind() const override { return "BuildingView"; }

  const std::string& slot_id() const { return slot_id_; }
  const std::string& type_id() const { return type_id_; }
  const CellRect& rect() const { return rect_; }
  int64_t level() const { return level_; }
  bool building() const { return building_; }
  // Has anything to show: an unlocked lot, a site or a building.
  bool shown() const { return built_ || building_ || open_; }

  // Does a plateau stand before the plot? Then a part of it cannot be tapped.
  void behind(bool on) { behind_ = on; }
  // A map point at a height over the plot's ground, on the field and in this view's coordinates.
  Vec2 on_field(Vec2 point, double height = 0) const;
  Vec2 local(Vec2 point, double height = 0) const { return on_field(point, height) - position(); }
  // The point of the field over which the building's signs stand.
  Vec2 top_point() const;

  // Shows the plot as it is now; the job is the running build, empty for none.
  void apply(int64_t level, const View<Job>& job, double now, bool unlocked);
  bool selected() const { return outline_ != nullptr; }
  void select(bool on);

  // Does a point of the field lie on the building, or within that many px of it?
  bool hit(Vec2 point, double slack = 0) const;

 protected:
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  using Corners = std::array<Vec2, 4>;  // north, east, south, west
  Corners corners(double inset, double height = 0) const;
  // Outline of a block of that height on the plot.
  std::array<Vec2, 6> block(double height) const;
  double box_height() const;
  double art_height() const;
  std::string site_id() const;  // of the scaffold's art
  bool hit_lot(Vec2 own) const;

  void build_body();
  void build_site();
  void raise_body();
  // Puts the art of a key on the footprint, with its parts; answers the body, null without art.
  Sprite* put_art(Element& holder, std::string_view key, int tier, bool with_parts);
  void draw_lot(Canvas& canvas) const;
  void draw_box(Canvas& canvas, double height, float opacity) const;

  std::string slot_id_, type_id_;
  CellRect rect_;  // in cells
  double ground_;  // height of the ground there, in levels
  bool behind_ = false;
  int64_t level_ = 0;
  int tier_ = -1;  // of the art that stands there
  bool open_ = false, building_ = false, built_ = false;
  double progress_ = 0;  // of the build, 0 to 1
  double raised_ = 0;    // the share of a first build that is shown; follows the progress smoothly

  Element* body_holder_;
  Element* site_holder_;
  Sprite* body_ = nullptr;
  Element* outline_ = nullptr;  // while selected
};

}  // namespace kelbrin
