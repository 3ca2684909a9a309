#include "duel/duel_map.h"

#include <algorithm>
#include <map>

#include "core/files.h"
#include "core/format.h"
#include "core/json_file.h"
#include "core/log.h"
#include "core/point_of.h"
#include "duel/duel_grid.h"
#include "duel/world3d_edge.h"
#include "duel/world3d_layer.h"
#include "duel/world3d_map.h"

namespace kelbrin {

namespace {

constexpr int64_t MOST_CELLS = 512;  // on a side

// A row [x0, y0, x1, y1].
Rect rect_of(const Value& value) {
  const Views<> row = value.list();
  const double x = row[0].finite(), y = row[1].finite();
  return {x, y, row[2].finite() - x, row[3].finite() - y};
}
int cell_of(const Value& value) {
  return static_cast<int>(std::clamp<int64_t>(value.whole(), -MOST_CELLS, 2 * MOST_CELLS));
}

}  // namespace

std::shared_ptr<const DuelMap> DuelMap::named(std::string_view name) {
  static std::map<std::string, std::shared_ptr<const DuelMap>, std::less<>> kept;
  if (const auto found = kept.find(name); found != kept.end()) return found->second;

  const Folder folder = packaged_files().inner(fill("maps/%s", {name}));
  const Result<Dict> data =
      is_safe_path(name) ? read_json_dict(folder, "map.json") : Failure("not a name");
  // Maps without decoration have no such file.
  const Value decor = data ? read_json(folder, "objects.json").value_or({}) : Value();
  auto map = data ? from_data(*data, decor.list(), name) : nullptr;
  if (!map) {
    log_error("duel", fill("DuelMap: нет карты «%s»", {name}));
    return nullptr;
  }
  return kept.emplace(name, std::move(map)).first->second;
}

std::vector<std::string> DuelMap::names() {
  std::vector<std::string> found = packaged_files().list("maps");
  std::erase_if(found, [](const std::string& name) {
    return !packaged_files().exists("maps/" + name + "/map.json");
  });
  return found;
}

std::shared_ptr<const DuelMap> DuelMap::from_data(const View<>& data, const Views<>& decor,
                                                  std::string_view name) {
  const int64_t size = data.whole("size");
  if (size < 1 || size > MOST_CELLS || !data["level"].is_number() || !data["placed"].is_list())
    return nullptr;

  auto map = std::make_shared<DuelMap>();
  map->name = name;
  map->size = static_cast<int>(size);
  map->level = data["level"].finite();
  map->margin = data["margin"].finite();
  map->rim = static_cast<int>(std::clamp<int64_t>(data.whole("rim"), 0, size));
  if (data["lake"].is_list()) map->lake = rect_of(data["lake"]);
  for (const Value& row : data.list("land")) map->land.push_back(rect_of(row));
  for (const Value& row : data.list("tops")) map->tops.push_back(rect_of(row));
  for (const Value& entry : data.list("placed")) {
    const Views<> row = entry.list();
    map->placed.push_back(
        {row[0].text(), cell_of(row[1]), cell_of(row[2]), row[3].whole() == 180 ? 180 : 0});
  }
  for (const Value& entry : decor) {
    const Views<> row = entry.list();
    const int tint = static_cast<int>(modulo(row[3].whole(), World3dLayer::TINTS.size()));
    map->items.push_back({cell_of(row[0]), cell_of(row[1]), row[2].text(), tint});
  }
  const Views<> spawn = data.list("spawn");
  for (int side = 0; side < 2; ++side) {
    map->spawn[side] = spawn[side].is_list() ? point_of(spawn[side]) : map->center();
  }
  for (const Value& spot : data.list("item_spots")) map->item_spots.push_back(point_of(spot));

  const DuelAtlas& atlas = World3dLayer::atlas();
  map->decks = World3dMap::decks_of(*map, atlas);
  map->ground = DuelArena::ground(*map, atlas);
  map->grid = std::make_shared<const DuelGrid>(*map, atlas);
  for (const std::string& problem : World3dEdge::map_errors(*map, atlas.edge_bands)) {
    log_warning("duel", fill("DuelMap «%s»: %s", {name, problem}));
  }
  return map;
}

std::vector<ArenaObject> DuelMap::objects(const DuelAtlas& atlas) const {
  std::vector<ArenaObject> all;
  for (size_t n = 0; n < placed.size(); ++n) {
    const PlacedObject& row = placed[n];
    all.push_back(
        DuelArena::object(atlas, row.id, {row.x, row.y}, static_cast<int>(n), 0, row.turn));
  }
  for (const DecorItem& item : items)
    all.push_back(DuelArena::object(atlas, item.id, {item.x, item.y}, -1, 0));
  return all;
}

int DuelMap::mirror_row(int n) const {
  if (n < 0 || n >= static_cast<int>(placed.size())) return -1;
  const PlacedObject& row = placed[n];
  const AtlasFrame* frame = World3dLayer::atlas().find(row.id);
  const int x = size - row.x - (frame ? frame->width() : 1),
            y = size - row.y - (frame ? frame->height() : 1);
  for (size_t i = 0; i < placed.size(); ++i) {
    const PlacedObject& other = placed[i];
    if (other.id == row.id && other.x == x && other.y == y &&
        other.turn == (row.turn + 180) % 360) {
      return static_cast<int>(i);
    }
  }
  return -1;
}

double DuelMap::height_at(Vec2 point) const {
  for (const Deck& deck : decks) {
    if (!deck.area.contains(point)) continue;
    const double inward = std::min(point.x - deck.area.x, deck.area.right() - point.x);
    return level + deck.rise * (deck.lip > 0 ? std::min(inward / deck.lip, 1.0) : 1.0);
  }
  const bool on_top =
      std::ranges::any_of(tops, [&](const Rect& top) { return top.contains(point); });
  return on_top ? level : 0;
}

}  // namespace kelbrin
