// Reading the painted map, and finding out which of its cells are open.
#include "terrain/cell_map.h"

#include <algorithm>

#include "core/json_file.h"
#include "core/log.h"
#include "core/point_of.h"
#include "core/projection.h"

namespace kelbrin {

namespace {

constexpr int MAX_SIDE = 1024;
constexpr double SIGHT_STEP = 0.125;  // cells
// Points of a cell whose sight decides about it, the centre first.
constexpr Vec2 SAMPLES[] = {{0.5, 0.5}, {0.2, 0.2}, {0.8, 0.2}, {0.8, 0.8}, {0.2, 0.8}};

}  // namespace

const IsoV2CellMap& IsoV2CellMap::base() {
  static const IsoV2CellMap map = [] {
    IsoV2CellMap loaded;
    loaded.load_dir(DIR);
    return loaded;
  }();
  return map;
}

bool IsoV2CellMap::load_dir(std::string_view folder) {
  const Folder files = packaged_files().inner(folder);
  const Result<Dict> cells = read_json_dict(files, "cells.json"),
                     layout = read_json_dict(files, "layout.json");
  const Failure failure = !cells    ? cells.failure()
                          : !layout ? layout.failure()
                                    : load(*cells, *layout);
  if (failure) log_error("terrain", "no painted map: " + failure.about(folder).reason());
  return !failure;
}

Failure IsoV2CellMap::load(const View<>& cells, const View<>& layout) {
  *this = {};
  const int64_t w = cells.whole("w"), h = cells.whole("h");
  if (w < 1 || h < 1 || w > MAX_SIDE || h > MAX_SIDE) return "the map has no sound size";
  const size_t count = size_t(w) * size_t(h);
  types_ = cells.text("types");
  levels_ = cells.text("levels");
  decor_ = cells.text("decor");
  if (types_.size() != count || levels_.size() != count) return "types and levels miss cells";
  if (!std::ranges::all_of(levels_, [](char c) { return c >= '0' && c <= '9'; })) {
    return "a level is no digit";
  }
  if (decor_.size() != count) decor_.clear();
  size_ = {int(w), int(h)};
  level_px_ = std::max(cells.num("level_px", 24), 1.0);
  max_level_ = std::max(*std::ranges::max_element(levels_) - '3', 0);

  for (const auto& [id, cell] : layout.dict("slots")) {
    slots_.emplace(id, Cell::of(point_of(cell)));
  }
  for (const Value& field : layout.list("ore")) {
    ore_.push_back({point_of(field), field.list()[2].num()});
  }
  tank_start_ = point_of(layout["tank"]);
  home_ = point_of(layout["home"]);
  close_cells();
  return {};
}

char IsoV2CellMap::decor_of(Cell cell) const {
  if (decor_.empty() || !contains(cell)) return '\0';
  const char letter = decor_[index(cell)];
  return letter == '.' ? '\0' : letter;
}

// The painter lifts a cell by its level, so one spot of the picture stands for a line of map
// points, each a little nearer and higher than the last. The first that meets the terrain is seen.
char IsoV2CellMap::seen_at(Vec2 point) const {
  const double per_level = level_px_ / IsoV2Math::LEVEL_HEIGHT;  // cells along each axis
  const double step = SIGHT_STEP / per_level;
  // Whole part without the slow way round for numbers below 0; far off the map any cell will do.
  constexpr int SHIFT = 64;
  const auto cell_of = [](double at) { return int(at + SHIFT) - SHIFT; };
  Cell previous{INT32_MIN, INT32_MIN};
  for (double z = max_level_; z >= MIN_LEVEL - 0.5; z -= step) {
    const double nearer = z * per_level;
    const Cell cell{cell_of(point.x + nearer), cell_of(point.y + nearer)};
    if (contains(cell) && level(cell) >= z) {
      const bool top = cell == previous || level(cell) < z + step;
      if (top) return decor_of(cell) ? '#' : type_of(cell);
      return type_of(cell) == 'w' ? '~' : '|';
    }
    previous = cell;
  }
  return 'w';
}

void IsoV2CellMap::close_cells() {
  closed_.assign(types_.size(), 0);
  seen_.assign(types_.size(), '\0');
  for (int y = 0; y < size_.y; ++y) {
    for (int x = 0; x < size_.x; ++x) {
      bool stony = false;
      for (const Vec2 sample : SAMPLES) {
        const char letter = seen_at(Vec2{double(x), double(y)} + sample);
        if (!seen_[index({x, y})]) seen_[index({x, y})] = letter;
        if (OPEN_TYPES.find(letter) == OPEN_TYPES.npos) closed_[index({x, y})] = 1;
        stony |= letter == '|' || letter == 'r';
      }
      if (!stony) continue;
      // Vehicles keep their distance from rock and steps.
      for (int dy = -1; dy <= 1; ++dy) {
        for (int dx = -1; dx <= 1; ++dx) {
          if (const Cell near{x + dx, y + dy}; contains(near)) closed_[index(near)] = 1;
        }
      }
    }
  }
}

Vec2 IsoV2CellMap::picture_origin() const {
  constexpr double EDGE = 16;  // the picture's border round the outermost cells
  return {-size_.y * IsoV2Math::HALF_CELL.x - EDGE, -max_level_ * level_px_ - EDGE};
}

}  // namespace kelbrin
