#include "devtools/map_point.h"

#include <algorithm>

#include "base/base_map.h"
#include "core/format.h"
#include "core/projection.h"
#include "engine/tree.h"
#include "fields/field_camera.h"
#include "fields/tune.h"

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
    entry.set("fall", item.fall);
    entry.set("away", item.away);
  }
  if (item.behind) entry.set("behind", item.behind);
  return entry;
}

// A field tells it, but for points beyond its borders and behind its plateaus.
Vec2 surface_at(const Element& field, Vec2 canvas_point, Vec2 local) {
  const auto* base = field.as<BaseField>();
  const Vec2 point = base ? base->surface_at(canvas_point) : Vec2{-1, -1};
  return point.x < 0 ? IsoV2Math::unproject(local) : point;
}

void add_plateaus(const IsoV2GridPlateau& plateau, Dict& info, Vec2 point, Vec2 local) {
  int64_t level = 0;
  for (const IsoV2PlateauTier& tier : plateau.tiers()) {
    if (tier.covers(point)) level = tier.level();
  }
  info.set("height", snapped(plateau.height(point), 0.01));
  info.set("level", level);
  info.set("ramp", plateau.on_ramp(point));
  info.set("covered_by_top", plateau.hides_level(local, 0));
}

void add_water(const IsoV2Terrain& terrain, Dict& info, Vec2 point) {
  const IsoV2GridWater& water = terrain.water;
  const Cell square = water.cell_of(point);
  const bool fall = terrain.fall_cell(water.corner_point(square));
  info.set("water_cell", List{square.x, square.y});
  info.set("water", fall ? "водопад" : water.is_water_cell(square) ? "вода" : "суша");
  info.set("water_depth", snapped(water.water_depth(point), 0.01));
}

}  // namespace

SeenField seen_field() {
  Camera* camera = Tree::running() ? Tree::current().camera() : nullptr;
  auto* seen = camera ? camera->as<FieldCamera>() : nullptr;
  return seen && seen->parent() ? SeenField{seen, seen->parent()} : SeenField{};
}

const Scenery* SeenField::scenery() const {
  const auto* base = field ? field->as<BaseField>() : nullptr;
  return base ? base->scenery().get() : nullptr;
}

Rect frame_of(const IsoObject& item) {
  const Vec2 anchor =
      IsoV2Math::project(item.anchor_at, item.lift) + IsoV2Tune::sprite_shift(item.name, item.kind);
  const Vec2 whole = item.region.empty() ? item.texture->size() : item.region.size();
  const Vec2 corner = anchor - item.anchor * item.scale, size = whole * item.scale;
  return {corner.x, corner.y, size.x, size.y};
}

std::vector<Hit> items_at(const Scenery& scenery, Vec2 point) {
  std::vector<Hit> hits;
  for (const IsoObject& item : scenery.objects) {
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

Dict describe(const SeenField& seen, Vec2 canvas_point) {
  const Vec2 local = seen.field->canvas_transform().inverse() * canvas_point;
  const Vec2 point = surface_at(*seen.field, canvas_point, local);
  const Cell cell = Cell::of(point);
  Dict info{{"point", written(point)},
            {"cell", List{cell.x, cell.y}},
            {"ground_behind", written(IsoV2Math::unproject(local))},
            {"focus", fill("%.1f,%.1f,2.0", {point.x, point.y})},
            {"zoom", snapped(seen.camera->zoom(), 0.01)}};
  List hits;
  if (const Scenery* scenery = seen.scenery()) {
    const IsoV2Terrain& terrain = *scenery->terrain;
    if (terrain.plateau.art()) add_plateaus(terrain.plateau, info, point, local);
    if (!terrain.water.mask().empty()) add_water(terrain, info, point);
    for (const Hit& hit : items_at(*scenery, local)) {
      if (hits.size() < MAX_HITS) hits.add(written(hit));
    }
  }
  info.set("hits", hits);
  return info;
}

}  // namespace kelbrin::MapPoint
