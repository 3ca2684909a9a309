// The base field: the painted picture of the base with the grid of its cells under it.
//
// Its layers, by name: "Ground" (the picture with its water, and what lies flat on it), "Objects"
// (sorted by depth; "Buildings" inside dissolves into the same order), "Overlays" (signs above
// everything), "BaseView" (what stands on the plots) and "Camera".
#pragma once

#include "base/base_view.h"
#include "base/tank_view.h"
#include "base/traffic.h"
#include "engine/element.h"
#include "fields/field_camera.h"
#include "fields/tile_picture.h"
#include "shell/field_protocol.h"
#include "terrain/cell_map.h"

namespace kelbrin {

class IsoV2BaseMap : public Element, public KeepsView {
 public:
  static constexpr std::string_view SCENE = "iso_v2/base_map/base_map";

  IsoV2BaseMap();
  std::string_view kind() const override { return "IsoV2BaseMap"; }

  // What the first view of the player's base shows.
  static Resources resources();

  FieldCamera& camera() { return *camera_; }
  // Null when the packaged picture is missing.
  TilePicture* picture() { return picture_; }
  const IsoV2CellMap& map() const { return IsoV2CellMap::base(); }
  // The map point under a point of the canvas; (-1, -1) outside the cells.
  Vec2 surface_at(Vec2 canvas_point) const;
  // The player's tank; null until the field is in place.
  IsoV2TankView* units() const { return tank_; }

  FieldState save_state() const override;
  void restore_state(const FieldState& state) override;

 protected:
  void on_enter() override;
  void on_ready() override;
  void on_leave() override;

 private:
  void build_picture();
  void place_camera();
  void tap(Vec2 point);

  Element* ground_;
  BaseView* view_;
  FieldCamera* camera_;
  TilePicture* picture_ = nullptr;
  IsoV2TankView* tank_ = nullptr;
};

// Registers the fields of this folder.
void add_base_scenes();

}  // namespace kelbrin
