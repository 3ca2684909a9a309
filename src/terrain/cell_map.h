// The painted base map as a grid of cells: which ground the picture shows where, which cells are
// open, and where plots, ore and the first view lie. Everything on this map stands at height 0; the
// levels only say how far the painter has lifted a cell.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "core/failure.h"
#include "core/geometry.h"
#include "core/value.h"

namespace kelbrin {

struct OreField {
  Vec2 centre;  // in cells, as the radius
  double radius = 0;
};

class IsoV2CellMap {
 public:
  static constexpr std::string_view DIR = "iso_v2/base_map/";
  static constexpr int MIN_LEVEL = -3;
  static constexpr std::string_view OPEN_TYPES = "gzbd";  // grass, dry grass, paving, earth

  // The packaged map, read at the first call.
  static const IsoV2CellMap& base();

  // Reads cells.json and layout.json of a packaged folder. A missing or broken file is logged and
  // leaves a map without cells.
  bool load_dir(std::string_view folder);
  // The same from what the two files hold; answers what is wrong with them, or an empty text.
  Failure load(const View<>& cells, const View<>& layout);

  Cell size() const { return size_; }
  bool contains(Cell cell) const {
    return cell.x >= 0 && cell.y >= 0 && cell.x < size_.x && cell.y < size_.y;
  }
  // On the map, and a ground unit may stand there.
  bool open(Cell cell) const { return contains(cell) && !closed_[index(cell)]; }
  // Letters are 0 off the map; `decor_of` also where nothing stands.
  char type_of(Cell cell) const { return contains(cell) ? types_[index(cell)] : '\0'; }
  char decor_of(Cell cell) const;
  int level(Cell cell) const { return contains(cell) ? levels_[index(cell)] - '3' : MIN_LEVEL; }
  // What the picture shows where the ground point lies on the screen: a ground letter, '#' for
  // decor, '|' for the side of a raised cell, '~' for the side of raised water.
  char seen_at(Vec2 point) const;
  // The same at the centre of a cell, kept from loading.
  char seen(Cell cell) const { return contains(cell) ? seen_[index(cell)] : '\0'; }

  // Screen point of the painted picture's top left corner.
  Vec2 picture_origin() const;

  // Plot id → where its footprint begins.
  const std::map<std::string, Cell, std::less<>>& slots() const { return slots_; }
  const std::vector<OreField>& ore() const { return ore_; }
  Vec2 tank_start() const { return tank_start_; }
  // Where the camera looks first.
  Vec2 home() const { return home_; }

 private:
  size_t index(Cell cell) const { return size_t(cell.y) * size_.x + cell.x; }
  void close_cells();

  Cell size_;
  std::string types_, levels_, decor_, seen_;  // one letter a cell, row by row
  std::vector<uint8_t> closed_;
  double level_px_ = 24;
  int max_level_ = 0;
  std::map<std::string, Cell, std::less<>> slots_;
  std::vector<OreField> ore_;
  Vec2 tank_start_, home_;
};

}  // namespace kelbrin
