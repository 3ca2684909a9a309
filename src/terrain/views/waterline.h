// How things look where they meet the lake. For every column of a picture a mask tells how far each
// px lies above the lowest one: shaders find the waterline by it. Things in the water share one
// material for each picture, cliffs one for each tier.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <tuple>
#include <vector>

#include "draw/material.h"
#include "terrain/map_objects.h"

namespace kelbrin {

namespace IsoV2Shore {
struct LakeField;
}

// Keeps what it makes: ask on one thread at a time.
class IsoV2Waterline {
 public:
  static constexpr double REACH = 1.5;      // a thing up to so many cells from the water touches it
  static constexpr double CLIFF_REACH = 5;  // the same for cliffs
  static constexpr int MAX_HEIGHT = 255;    // px; also of what belongs to no column

  struct HeightMask {
    TextureRef texture;        // one byte a px, as large as the region
    std::vector<int> bottoms;  // row of each column's lowest px; -1: none
    Rect region_uv;            // where the region lies in the whole picture, from 0 to 1
  };
  using HeightMaskRef = std::shared_ptr<const HeightMask>;

  // The terrain has to stay as long.
  explicit IsoV2Waterline(const IsoV2Terrain& terrain);

  // Null where there is no lake.
  const std::shared_ptr<const IsoV2Shore::LakeField>& lake() const { return lake_; }

  // Null: the thing is drawn like any other.
  MaterialRef material_for(const IsoObject& object);
  MaterialRef cliff_material(const IsoObject& edge);

  bool touches_water(const IsoObject& object) const;
  // Null when the picture cannot be read.
  HeightMaskRef mask_for(const IsoObject& object);
  // Where it stands on level ground: map points under every so many columns.
  std::vector<Vec2> contact_points(const IsoObject& object, int step = 3);

 private:
  // Picture, region, rims: things that agree in them share a mask.
  using MaskKey = std::tuple<uint64_t, std::array<double, 4>, std::vector<double>>;
  using CliffKey = std::tuple<int, bool, const HeightMask*>;
  void set_field(Material& material, const HeightMask& mask) const;

  const IsoV2Terrain& terrain_;
  std::shared_ptr<const IsoV2Shore::LakeField> lake_;
  std::map<MaskKey, HeightMaskRef> masks_;
  std::map<const HeightMask*, MaterialRef> props_;
  std::map<CliffKey, MaterialRef> cliffs_;
};

}  // namespace kelbrin
