// The base's land use: where the building plots, roads, ore and oil fields lie, how far a point is
// from each of them, and what stands about: rocks, trees, what grows and lies along the shore, and
// what people have left.
//
// The painted map brings its own plots and ore, and shows everything else itself. The generated
// world has what is built in here, unless its map file was drawn from cells and lists everything
// itself.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/hashes.h"
#include "terrain/cell_map.h"
#include "terrain/map_data.h"

namespace kelbrin {

class IsoV2GridPlateau;
class IsoV2GridWater;

class IsoV2Layout {
 public:
  struct LayoutBuilding {
    std::string_view slot;
    std::string_view kind;  // building type
    CellRect footprint;
  };
  struct DrillSpot {
    Cell cell;
    std::string_view sprite;
  };
  struct LayoutRock {
    Cell cell;
    int variant;  // counted on through the pictures of rocks
  };
  struct Grove {
    Vec2 centre;
    double radius, density;
  };
  struct LayoutDecor {
    std::string sprite;
    Cell cell;
    bool blocks = true;  // closes its cells to vehicles
  };
  struct LayoutTree {
    Cell cell;
    int variant = 0;  // 0 to 999
    std::string sprite;
    std::vector<Cell> cells;  // that it stands on
  };
  struct ShoreProp {
    std::string sprite;
    Cell cell;
    bool wet = false;  // a rock in the water: the lake gets an island there
  };
  enum class Zone { NONE, GRAVEL, MEADOW };
  static constexpr int PYLON_ROW = 67;  // of cells: the power line runs along it

  explicit IsoV2Layout(const IsoV2CellMap& painted);
  IsoV2Layout(const IsoV2MapData& map, const IsoV2GridWater& water,
              const IsoV2GridPlateau& plateau);

  // Was the map drawn from cells?
  bool from_cells() const { return from_cells_; }

  // ── Plots ──
  // Does the map have a place for the plot?
  bool on_map(std::string_view slot) const { return places_.contains(slot); }
  // In cells; 2 × 2 for an unknown plot.
  static Cell slot_size(std::string_view slot);
  // A plot without a place lies at cell (0, 0).
  CellRect slot_rect(std::string_view slot) const;
  // One for each plot of the game, in the catalogue's order.
  const std::vector<LayoutBuilding>& buildings() const { return buildings_; }

  // Plots with a building or a running build, as the game has them. Nothing: there is no game, and
  // every plot is in use.
  using BuiltSlots = std::optional<std::set<std::string, std::less<>>>;
  bool slot_active(std::string_view slot, const BuiltSlots& built) const {
    return on_map(slot) && (!built || built->contains(slot));
  }
  // Footprints of the active plots.
  std::vector<CellRect> pad_rects(const BuiltSlots& built) const;

  // ── Ground ──
  const std::vector<OreField>& ore() const { return ore_; }
  // The drill stands in the middle of the first ore field.
  std::vector<DrillSpot> drill_cells() const;
  const std::vector<CellRect>& roads() const { return roads_; }
  std::span<const CellRect> plazas() const;
  std::span<const Grove> groves() const;
  bool forest_cell(Cell cell) const;

  // ── Things ──
  const std::vector<LayoutRock>& rocks() const { return rocks_; }
  const std::vector<LayoutRock>& big_rocks() const { return big_rocks_; }
  const std::vector<LayoutDecor>& decor() const { return decor_; }
  const std::vector<LayoutTree>& trees() const { return trees_; }
  const std::vector<ShoreProp>& shore_props() const { return shore_; }
  // The cells that a picture covers when it stands on a cell.
  static std::vector<Cell> footprint_cells(Cell cell, std::string_view sprite);

  // ── Distances in cells, below 0 inside, infinite where the map has nothing of the kind ──
  double ore_distance(Vec2 point) const;
  double oil_distance(Vec2 point) const;
  double road_distance(Vec2 point) const;
  double paved_distance(Vec2 point) const;  // roads with their pavements, and plazas
  static double pad_distance(Vec2 point, std::span<const CellRect> pads);
  double slot_distance(Vec2 point) const;  // to any plot, in use or not
  double zone_distance(Vec2 point, Zone zone) const;
  Zone zone_at(Vec2 point) const;

  // ── Numbers ──
  // A fixed number from 0 to below 1 for a cell, the same on every machine; each use has its own
  // salt.
  static constexpr double hash01(Cell cell, int64_t salt) {
    return kelbrin::hash01(cell.x, cell.y, salt);
  }
  // The smaller of two distances, rounded off where they meet.
  static double smin(double a, double b, double k);
  static double box_distance(Vec2 point, const Rect& box);

 private:
  void place_plots(const IsoV2MapData& map);
  void list_buildings();
  void lay_ground(const IsoV2MapData& map);
  void lay_rocks(const IsoV2MapData& map);

  bool from_cells_ = false;
  bool built_in_ = false;  // what is built in counts
  std::map<std::string, Cell, std::less<>> places_;
  std::vector<LayoutBuilding> buildings_;
  std::vector<OreField> ore_;
  std::vector<CellRect> roads_;
  GridLayer forest_;  // one letter a cell
  std::vector<LayoutRock> rocks_, big_rocks_;
  std::vector<LayoutDecor> decor_;
  std::vector<LayoutTree> trees_;
  std::vector<ShoreProp> shore_;
};

}  // namespace kelbrin
