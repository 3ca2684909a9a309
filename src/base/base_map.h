// The painted base: a picture of it with the grid of its cells under it, and the player's base on
// top.
#pragma once

#include "base/base_field.h"
#include "fields/tile_picture.h"

namespace kelbrin {

class IsoV2BaseMap : public BaseField {
 public:
  static constexpr std::string_view SCENE = "iso_v2/base_map/base_map";

  IsoV2BaseMap();
  std::string_view kind() const override { return "IsoV2BaseMap"; }

  // What the first view of the player's base shows.
  static Resources resources();

  // Null when the packaged picture is missing.
  TilePicture* picture() { return picture_; }
  const IsoV2CellMap& map() const { return *scenery_->terrain->cell_map; }
  Vec2 surface_at(Vec2 canvas_point) const override;
  void restore_state(const FieldState& state) override;

 protected:
  void on_ready() override;

 private:
  void build_picture();
  void place_camera();

  TilePicture* picture_ = nullptr;
};

// Registers the fields of this folder.
void add_base_scenes();

}  // namespace kelbrin
