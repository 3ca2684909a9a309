// The file that describes the generated base world: its land, water and bridges as layers of marks,
// and lists of what stands there. Every entry may be missing; its reader then takes what is built
// in.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/failure.h"
#include "core/geometry.h"
#include "core/value.h"

namespace kelbrin {

// Rows of marks, one letter for each square of 2 × 2 cells of the map. "Square" means such a place
// of the layer, counted from its origin. The layers of one map lie on one lattice.
struct GridLayer {
  Cell origin;  // in cells of the map
  std::vector<std::string> mask;

  // '.' beyond the rows.
  char at(Cell square) const {
    if (square.y < 0 || square.x < 0 || size_t(square.y) >= mask.size()) return '.';
    const std::string& row = mask[size_t(square.y)];
    return size_t(square.x) < row.size() ? row[size_t(square.x)] : '.';
  }
  Cell square_at(Vec2 point) const {
    return Cell::of((point - Vec2{double(origin.x), double(origin.y)}) / 2);
  }
  char under(Vec2 point) const { return at(square_at(point)); }
  // The north corner of a square, and its middle, on the map.
  Cell corner(Cell square) const { return {origin.x + 2 * square.x, origin.y + 2 * square.y}; }
  Vec2 centre(Cell square) const {
    const Cell at = corner(square);
    return {at.x + 1.0, at.y + 1.0};
  }
  // The first row tells the width, the longest one where every mark has to be seen.
  Cell size() const { return {mask.empty() ? 0 : int(mask[0].size()), int(mask.size())}; }
  int longest_row() const;
  bool operator==(const GridLayer&) const = default;
};

namespace IsoV2MapData {

inline constexpr std::string_view PATH = "iso_v2/map/base_world.json";

// For tools that edit or make maps: another file in place of the packaged one, and starting without
// reading any.
extern std::string override;
extern bool generating;

// `override`, else what "--map-file=" names, else the packaged file.
std::string file_path();
// Read at the first question. Without a sound file the map is empty.
const Dict& data();
bool has(std::string_view key);
List list(std::string_view key);
// The cell with which a row of such a list begins; one off the map when it names none.
Cell cell_of(const List& row);
// Null without such a layer. One without rows is a layer all the same: it says that nothing is
// there.
const GridLayer* grid(std::string_view key);
// The cliff picture chosen by hand for a tile; empty where none is.
std::string_view edge(std::string_view tile_key);

// Changes with anything in the map.
const std::string& digest();

// The following serve tools. Another map in memory, with everything made from the old one still
// there until `reset_caches`.
void replace(Dict map);
// To `file_path` unless told otherwise, in a layout that people can edit.
Failure save(std::string_view path = {});
void refresh(bool from_disk = true);
// Forgets what was made from the map; the land itself only where its layers have changed.
void reset_caches();

}  // namespace IsoV2MapData

}  // namespace kelbrin
