// The base's land use: where the building plots, roads, ore and oil fields lie, how far a point is
// from each of them, and which plots are in use.
//
// The painted map brings its own plots and ore. The generated world has what is built in here,
// unless its map file was drawn from cells and lists everything itself.
#pragma once

#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/hashes.h"
#include "terrain/cell_map.h"

namespace kelbrin::IsoV2Layout {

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

enum class Zone { NONE, GRAVEL, MEADOW };

struct Grove {
  Vec2 centre;
  double radius, density;
};

// Plots with a building or a running build. They count only once `pads_follow_game` is set; until
// then every plot is active.
extern std::set<std::string, std::less<>> built_slots;
extern bool pads_follow_game;

// Was the map in use drawn from cells?
bool from_cells();

// ── Plots ──
// Does the map have a place for the plot?
bool on_map(std::string_view slot);
bool slot_active(std::string_view slot);
// In cells; 2 × 2 for an unknown plot.
Cell slot_size(std::string_view slot);
// A plot without a place lies at cell (0, 0).
CellRect slot_rect(std::string_view slot);
// One for each plot of the game, in the catalogue's order.
const std::vector<LayoutBuilding>& buildings();
// Footprints of the active plots.
std::vector<CellRect> pad_rects();

// ── Ground ──
const std::vector<OreField>& ore();
// The drill stands in the middle of the first ore field.
std::vector<DrillSpot> drill_cells();
const std::vector<CellRect>& roads();
std::span<const CellRect> plazas();
std::span<const Grove> groves();
bool forest_cell(Cell cell);
// Cells that the map file marks with a letter: "s" and "S" rocks, "t" trees, "u" bushes, "c" reeds.
std::vector<Cell> marks(char kind);
const std::vector<LayoutRock>& rocks();
std::vector<LayoutRock> big_rocks();

// ── Distances in cells, below 0 inside, infinite where the map has nothing of the kind ──
double ore_distance(Vec2 point);
double oil_distance(Vec2 point);
double road_distance(Vec2 point);
double paved_distance(Vec2 point);  // roads with their pavements, and plazas
double pad_distance(Vec2 point, std::span<const CellRect> pads);
double slot_distance(Vec2 point);  // to any plot, in use or not
double zone_distance(Vec2 point, Zone zone);
Zone zone_at(Vec2 point);

// ── Numbers ──
// A fixed number from 0 to below 1 for a cell, the same on every machine; each use has its own
// salt.
constexpr double hash01(Cell cell, int64_t salt) {
  return kelbrin::hash01(cell.x, cell.y, salt);
}
// The smaller of two distances, rounded off where they meet.
double smin(double a, double b, double k);
double box_distance(Vec2 point, const Rect& box);

}  // namespace kelbrin::IsoV2Layout
