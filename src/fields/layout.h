// The base's land use: where the building plots and the ore fields lie, and which plots are in use.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "fields/cell_map.h"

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

// Plots with a building or a running build. They count only once `pads_follow_game` is set; until
// then every plot is active.
extern std::set<std::string, std::less<>> built_slots;
extern bool pads_follow_game;

// Does the map have a place for the plot?
bool on_map(std::string_view slot);
bool slot_active(std::string_view slot);
// In cells; 2 × 2 for an unknown plot.
Cell slot_size(std::string_view slot);
// A plot without a place lies at cell (0, 0).
CellRect slot_rect(std::string_view slot);
// One for each plot of the game, in the catalogue's order.
const std::vector<LayoutBuilding>& buildings();
void reset_buildings();

const std::vector<OreField>& ore();
// Cells to the border of the nearest ore, negative inside; infinite without ore.
double ore_distance(Vec2 point);
// The drill stands in the middle of the first ore field.
std::vector<DrillSpot> drill_cells();

// A fixed number from 0 to below 1 for a cell, the same on every machine; each use has its own
// salt.
double hash01(Cell cell, int64_t salt);
// The smaller of two distances, rounded off where they meet.
double smin(double a, double b, double k);

}  // namespace kelbrin::IsoV2Layout
