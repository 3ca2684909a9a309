#include "devtools/map_point.h"

#include <algorithm>

#include "base/base_map.h"
#include "core/format.h"
#include "core/projection.h"
#include "engine/tree.h"
#include "fields/tune.h"

namespace kelbrin::MapPoint {

namespace {

List written(Vec2 point, double step = 0.01) {
  return {snapped(point.x, step), snapped(point.y, step)};
}

Dict written(const Hit& hit) {
  const std::string path = hit.item->texture->path();
  return {{"kind", hit.item->kind},
          {"name", hit.item->name},
          {"file", path.substr(path.rfind('/') + 1)},
          {"px", List{int64_t(hit.px.x), int64_t(hit.px.y)}},
          {"opaque", hit.opaque},
          {"foot", written(hit.item->foot)}};
}

// Fields that are more than a plane know their surface; a point outside it is below 0.
Vec2 surface_at(const Element& field, Vec2 canvas_point) {
  const auto* painted = field.as<IsoV2BaseMap>();
  return painted ? painted->surface_at(canvas_point) : Vec2{-1, -1};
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
  const Vec2 corner = anchor - item.anchor * item.scale, size = item.texture->size() * item.scale;
  return {corner.x, corner.y, size.x, size.y};
}

std::vector<Hit> items_at(Vec2 point) {
  std::vector<Hit> hits;
  for (const IsoObject& item : IsoV2Objects::catalog()) {
    if (!item.texture || item.scale <= 0) continue;
    const Rect frame = frame_of(item);
    if (!frame.contains(point)) continue;
    const Vec2 px = (point - frame.position()) / item.scale;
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
  const Vec2 ground = IsoV2Math::unproject(local), surface = surface_at(field, canvas_point);
  const Vec2 point = surface.x >= 0 ? surface : ground;
  const Cell cell = Cell::of(point);
  List hits;
  for (const Hit& hit : items_at(local)) {
    if (hits.size() < MAX_HITS) hits.add(written(hit));
  }
  return {{"point", written(point)},          {"cell", List{cell.x, cell.y}},
          {"ground_behind", written(ground)}, {"focus", fill("%.1f,%.1f,2.0", {point.x, point.y})},
          {"zoom", snapped(zoom, 0.01)},      {"hits", hits}};
}

}  // namespace kelbrin::MapPoint
