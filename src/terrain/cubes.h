// The plateaus once more, in whole levels and single cells: how high each cell is raised, ramps as
// stairs, and along every cliff the room that its rocks take, which closes cells to vehicles.
#pragma once

#include <array>
#include <map>
#include <vector>

#include "core/geometry.h"
#include "kit/land_look.h"
#include "terrain/cell_grid.h"

namespace kelbrin {

class IsoV2GridPlateau;
class IsoV2GridWater;
class IsoV2MapData;
class IsoV2PlateauTier;
struct TierRamp;

// What of a cliff stands in a cell, between two heights.
struct CubeZone {
  enum class Kind : uint8_t {
    NONE,
    TOP,   // the rim above
    LOW,   // the strip at its foot
    FALL,  // falling water, or the rim from which it falls
    FOAM,  // water before a fall: closes nothing
  };
  int8_t floor = 0, ceiling = 0;
  Kind kind = Kind::NONE;

  bool closes() const { return kind != Kind::NONE && kind != Kind::FOAM; }
  bool operator==(const CubeZone&) const = default;
};

// Of one tier; it begins where the tier's base is.
struct CubeModel {
  static constexpr int8_t NO_HEIGHT = -1;
  using Corners = std::array<float, 4>;  // heights at the north, east, south and west corner

  CubeModel(const IsoV2PlateauTier& tier, const IsoV2MapData& map, const IsoV2GridWater& water);

  CellGrid<int8_t> heights{NO_HEIGHT};  // of the cells that the tier raises
  CellGrid<int32_t> ramps{-1};          // number of the ramp, where there is one
  CellGrid<bool> water{false};          // raised, but one level lower for the water in it
  CellGrid<bool> band{false};           // the slopes of a ridge
  CellGrid<CubeZone> zones{{}};

  // For a smooth surface; null where there is none.
  const Corners* corners(Cell cell) const {
    const int place = corners_at_[cell];
    return place < 0 ? nullptr : &corners_[size_t(place)];
  }
  void set_corners(Cell cell, const Corners& heights) {
    if (!CellGrid<int16_t>::contains(cell)) return;
    if (const Corners* known = corners(cell)) {
      corners_[size_t(known - corners_.data())] = heights;
    } else {
      corners_at_.set(cell, int16_t(corners_.size()));
      corners_.push_back(heights);
    }
  }

 private:
  // Most cells have none: four numbers for every one would take longer to clear than to fill in.
  CellGrid<int16_t> corners_at_{-1};
  std::vector<Corners> corners_;
};

namespace IsoV2Cubes {

inline constexpr Cell CORNER[4] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};

using Look = LandLook;

// Over all tiers; -1 where none raises the cell.
int height_at(const IsoV2GridPlateau& plateau, Cell cell);
std::vector<Cell> closed_cells(const IsoV2GridPlateau& plateau);

// The edges of a ramp's stairs with their heights, the foot last, and for each level the two ends
// of its stair.
struct RampNoses {
  std::vector<std::array<Vec3, 2>> edges;
  std::map<int, std::array<Vec2, 2>> ends;
};
RampNoses ramp_noses(const IsoV2PlateauTier& tier, const TierRamp& ramp,
                     const CellGrid<int8_t>& heights);

}  // namespace IsoV2Cubes
}  // namespace kelbrin
