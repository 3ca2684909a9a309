#include "duel/world3d_map.h"

#include <algorithm>
#include <limits>

#include "duel/world3d_layer.h"

namespace kelbrin::World3dMap {

namespace {

constexpr double PX_PER_DEPTH = 16;
constexpr double FAR = std::numeric_limits<double>::infinity();

std::shared_ptr<const DuelMap>& chosen() {
  static std::shared_ptr<const DuelMap> map;
  return map;
}

struct Order {
  std::shared_ptr<const DuelMap> map;
  std::vector<Bounds> bounds;  // one a cell, in depths
  std::vector<double> keys;    // depths of the buildings, ascending
};

// Keeps the cells around one building clear of its own depth.
void keep_clear(Order& order, int size, const PlacedObject& row, int w, int h) {
  const double key = row.x + w / 2.0 + row.y + h / 2.0;
  const int reach = std::max(w, h) + 2;
  const CellRect around =
      CellRect{row.x - reach, row.y - reach, w + 2 * reach, h + 2 * reach}.clipped(
          {0, 0, size, size});
  order.keys.push_back(key);
  for (int y = around.y; y < around.bottom(); ++y) {
    for (int x = around.x; x < around.right(); ++x) {
      const bool in_columns = x >= row.x && x < row.x + w, in_rows = y >= row.y && y < row.y + h;
      const bool behind = (in_columns && y < row.y) || (in_rows && x < row.x);
      const bool in_front = (x >= row.x + w && y >= row.y) || (y >= row.y + h && x >= row.x);
      Bounds& cell = order.bounds[static_cast<size_t>(y) * size + x];
      if (behind && x + y + 2 > key - SORT_GAP) {
        cell.high = std::min(cell.high, key - SORT_GAP);
      } else if (in_front && x + y < key + SORT_GAP) {
        cell.low = std::max(cell.low, key + SORT_GAP);
      } else {
        continue;
      }
      if (cell.low > cell.high) cell.low = cell.high;
    }
  }
}

const Order& order() {
  static Order kept;
  const auto& map = current();
  if (kept.map == map && map) return kept;
  kept = {.map = map};
  if (!map) return kept;
  kept.bounds.assign(static_cast<size_t>(map->size) * map->size, {-FAR, FAR});
  for (const PlacedObject& row : map->placed) {
    const AtlasFrame* shown = World3dLayer::row_frame(row);
    if (shown && shown->size && shown->parts.empty())
      keep_clear(kept, map->size, row, shown->width(), shown->height());
  }
  std::ranges::sort(kept.keys);
  return kept;
}

}  // namespace

void use(std::shared_ptr<const DuelMap> map) {
  chosen() = std::move(map);
}

const std::shared_ptr<const DuelMap>& current() {
  if (!chosen()) chosen() = DuelMap::named(DuelMap::DEFAULT);
  return chosen();
}

std::vector<Deck> decks_of(const DuelMap& map, const DuelAtlas& atlas) {
  std::vector<Deck> decks;
  for (const PlacedObject& row : map.placed) {
    const AtlasFrame* frame = atlas.find(row.id);
    if (!frame || !frame->surface) continue;
    const Rect area(row.x, row.y, frame->width(), frame->height());
    decks.push_back({area, frame->surface->top - map.level, frame->surface->lip});
  }
  return decks;
}

Bounds sort_bounds(Cell cell) {
  const Order& now = order();
  if (!now.map || !CellRect{0, 0, now.map->size, now.map->size}.contains(cell)) return {-FAR, FAR};
  const Bounds& bounds = now.bounds[static_cast<size_t>(cell.y) * now.map->size + cell.x];
  return {bounds.low * PX_PER_DEPTH, bounds.high * PX_PER_DEPTH};
}

double sort_y(Vec2 point) {
  const Bounds bounds = sort_bounds(Cell::of(point));
  return std::clamp((point.x + point.y) * PX_PER_DEPTH, bounds.low, bounds.high);
}

int sort_band(double depth) {
  const auto& keys = order().keys;
  return static_cast<int>(std::ranges::lower_bound(keys, depth / PX_PER_DEPTH) - keys.begin());
}

}  // namespace kelbrin::World3dMap
