// Painted pictures of land in place of the generated ground under them.
#pragma once

#include <vector>

#include "draw/texture.h"
#include "engine/element.h"

namespace kelbrin {

class IsoV2Terrain;

struct IsoV2TerrainPatch {
  CellRect footprint{16, 12, 8, 7};
  TextureRef texture;
  Vec2 north_anchor;        // px of the picture that lies on the footprint's north corner
  double source_scale = 1;  // px of the picture for one of the field, 1 to 8

  // On the field; empty without a picture.
  Rect destination(const IsoV2Terrain& terrain) const;
  // What stands before this cell lies over the patch.
  Cell front_cell() const { return {footprint.right() - 1, footprint.bottom() - 1}; }
};

class IsoV2PatchesView : public Element {
 public:
  explicit IsoV2PatchesView(std::vector<IsoV2TerrainPatch> patches);
  std::string_view kind() const override { return "IsoV2PatchesView"; }

 protected:
  void on_enter() override { join("iso_v2_redraw"); }
  void on_draw(Canvas& canvas) override;

 private:
  std::vector<IsoV2TerrainPatch> patches_;  // from back to front
};

}  // namespace kelbrin
