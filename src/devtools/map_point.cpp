#include "devtools/map_point.h"

#include <algorithm>

#include "base/base_map.h"
#include "core/format.h"
#include "core/projection.h"
#include "engine/tree.h"
#include "fields/field_camera.h"
#include "fields/tune.h"
#include "terrain/grid_plateau.h"
#include "terrain/grid_water.h"
#include "terrain/terrain.h"

namespace kelbrin::MapPoint {

namespace {

List written(Vec2 point, double step = 0.01) {
  return {snapped(point.x, step), snapped(point.y, step)};
}

Dict written(const Hit& hit) {
  const IsoObject& item = *hit.item;
  const std::string path = item.texture->path();
  Dict entry{{"kind", item.kind},
             {"name", item.name},
             {"file", path.substr(path.rfind('/') + 1)},
             {"px", List{int64_t(hit.px.x), int64_t(hit.px.y)}},
             {"opaque", hit.opaque},
             {"foot", written(item.foot)}};
  if (item.is_edge()) {
    entry.set("tile", List{item.tile.x, item.tile.y});
    entry.set("level", item.level);
    entry.set("away", item.away);
  }
  if (item.behind) entry.set("behind", item.behind);
  return entry;
}

// The painted map is a plane with borders; the generated world has plateaus in the way.
Vec2 surface_at(const Element& field, Vec2 canvas_point, Vec2 local) {
  const Vec2 ground = IsoV2Math::unproject(local);
  if (const auto* painted = field.as<IsoV2BaseMap>()) {
    const Vec2 point = painted->surface_at(canvas_point);
    return point.x < 0 ? ground : point;
  }
  return IsoV2GridPlateau::surface_under(local).value_or(ground);
}

void add_plateaus(Dict& info, Vec2 point, Vec2 local) {
  int64_t level = 0;
  for (const IsoV2PlateauTier& tier : IsoV2GridPlateau::tiers()) {
    if (tier.covers(point)) level = tier.level();
  }
  info.set("height", snapped(IsoV2GridPlateau::height(point), 0.01));
  info.set("level", level);
  info.set("ramp", IsoV2GridPlateau::on_ramp(point));
  info.set("covered_by_top", IsoV2GridPlateau::hides_level(local, 0));
}

void add_water(Dict& info, Vec2 point) {
  const Cell square = IsoV2GridWater::cell_of(point);
  const GridLayer* falls = IsoV2MapData::grid("falls");
  const Cell corner = IsoV2GridWater::layer().corner(square);
  const bool fall = falls && falls->under({double(corner.x), double(corner.y)}) == 'F';
  info.set("water_cell", List{square.x, square.y});
  info.set("water", fall ? "водопад" : IsoV2GridWater::is_water_cell(square) ? "вода" : "суша");
  info.set("water_depth", snapped(IsoV2GridWater::water_depth(point), 0.01));
}

}  // namespace

SeenField seen_field() {
  Camera* camera = Tree::running() ? Tree::current().camera() : nullptr;
  auto* seen = camera ? camera->as<FieldCamera>() : nullptr;
  return seen && seen->parent() ? SeenField{seen, seen->parent()} : SeenField{};
}

Rect frame_of(const IsoObject& item) {
  const Vec2 anchor =
      IsoV2Math::project(item.anchor_at, item.lift) + IsoV2Tune::sprite_shift(item.name, item.kind);
  const Vec2 whole = item.region.empty() ? item.texture->size() : item.region.size();
  const Vec2 corner = anchor - item.anchor * item.scale, size = whole * item.scale;
  return {corner.x, corner.y, size.x, size.y};
}

std::vector<Hit> items_at(Vec2 point) {
  std::vector<Hit> hits;
  for (const IsoObject& item : IsoV2Objects::catalog()) {
    if (!item.texture || item.scale <= 0) continue;
    const Rect frame = frame_of(item);
    if (!frame.contains(point)) continue;
    const Vec2 px = (point - frame.position()) / item.scale + item.region.position();
    hits.push_back({&item, {std::floor(px.x), std::floor(px.y)}, item.texture->opaque_at(px)});
  }
  std::ranges::stable_sort(hits, [](const Hit& a, const Hit& b) {
    if (a.opaque != b.opaque) return a.opaque;
    return a.item->foot.x + a.item->foot.y > b.item->foot.x + b.item->foot.y;
  });
  return hits;
}

Dict describe(const Element& field, Vec2 canvas_point, double zoom) {
  const Vec2 local = field.canvas_transform().inverse() * canvas_point;
  const Vec2 point = surface_at(field, canvas_point, local);
  const Cell cell = Cell::of(point);
  Dict info{{"point", written(point)},
            {"cell", List{cell.x, cell.y}},
            {"ground_behind", written(IsoV2Math::unproject(local))},
            {"focus", fill("%.1f,%.1f,2.0", {point.x, point.y})},
            {"zoom", snapped(zoom, 0.01)}};
  if (!IsoV2Terrain::cell_map()) {
    if (IsoV2GridPlateau::art()) add_plateaus(info, point, local);
    if (!IsoV2GridWater::mask().empty()) add_water(info, point);
  }
  List hits;
  for (const Hit& hit : items_at(local)) {
    if (hits.size() < MAX_HITS) hits.add(written(hit));
  }
  info.set("hits", hits);
  return info;
}

}  // namespace kelbrin::MapPoint
