/*
 * Draws a map's small items from one sheet as a single mesh. An instance takes either the flat
 * items or the standing ones, so a map needs two to show both. Flat items can have a shader of
 * their own, for which the vertex colour carries data; standing items carry their tint there.
 */
#include "battle/world3d_decor.h"

#include "core/projection.h"
#include "draw/canvas.h"
#include "duel/world3d_layer.h"

namespace kelbrin {

World3dDecor::World3dDecor(const DuelMap& map, bool flat)
    : map_(map), flat_(flat), sheet_(Texture::load(World3dLayer::SHEET)) {
  if (!flat) return;
  MaterialRef material = Material::load(SHADER);
  if (!material) return;
  std::vector<float> tints;
  for (const Color& tint : World3dLayer::TINTS) tints.insert(tints.end(), {tint.r, tint.g, tint.b});
  // Three floats a tint in the order of TINTS, because the vertices of flat items name a tint by
  // its number.
  material->set("tints", tints);
  own_material(std::move(material));
}

void World3dDecor::on_draw(Canvas& canvas) {
  if (!sheet_) return;
  const Vec2 sheet = sheet_->size();
  Triangles quads;
  for (const DecorItem& item : map_.items) {
    const AtlasFrame* frame = World3dLayer::atlas().find(item.id);
    if (World3dLayer::is_flat(item.id) != flat_ || !frame || !frame->drawable) continue;
    const Cell cell{item.x, item.y};
    const double height = map_.height_at(cell.centre());
    // The height is taken at the middle of the cell, but the picture hangs from the cell's corner,
    // as the frame's offset is added to that.
    const Vec2 at = IsoV2Math::project({double(cell.x), double(cell.y)}, height) + frame->offset;
    // Numbers past the end wrap around, so they stay within TINTS.
    const size_t tint = size_t(item.tint) % World3dLayer::TINTS.size();
    const Rect& region = frame->region;
    const auto first = uint32_t(quads.vertices.size());
    for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) quads.indices.push_back(first + corner);
    // Clockwise from the top left, as the indices above expect: they split the quad along the line
    // from corner 0 to corner 2.
    for (const Vec2 corner : {Vec2{}, Vec2{region.w, 0}, region.size(), Vec2{0, region.h}}) {
      const Vec2 place = at + corner, on_sheet = region.position() + corner;
      // What lies flat tells its shader its map point, where shadows fall, and the tint's number.
      const Vec2 point = IsoV2Math::unproject(place, height);
      quads.vertices.push_back(
          {float(place.x), float(place.y), float(on_sheet.x / sheet.x), float(on_sheet.y / sheet.y),
           flat_ ? Color{float(point.x), float(point.y), float(tint)} : World3dLayer::TINTS[tint]});
    }
  }
  canvas.triangles(quads, sheet_);
}

}  // namespace kelbrin
