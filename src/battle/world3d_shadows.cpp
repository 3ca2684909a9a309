/*
 * Blends the shadow pictures of all standing things into one map of bytes and its texture. The
 * sheet's alpha and the table of frames are read first, since the casters point into that table
 * and are placed by its scale. The first painting covers the whole map; a change of stage repaints
 * only the rectangle around the old and the new shadow. The bytes are kept beside the texture, for
 * such repaints and for questions about the shade at a point.
 */
#include "battle/world3d_shadows.h"

#include <algorithm>
#include <cmath>

#include "core/json_file.h"
#include "duel/world3d_layer.h"
#include "duel/world3d_objects.h"

namespace kelbrin {

CellRect World3dShadows::Caster::box() const {
  // An empty box leaves paint() no rows, so it never touches the missing picture.
  if (!picture) return {};
  return {at.x + picture->offset.x, at.y + picture->offset.y, picture->region.w, picture->region.h};
}

World3dShadows::World3dShadows(const DuelMap& map) : map_(map) {
  read();
  for (const PlacedObject& row : map.placed) {
    // Every placed object gets a caster, even without a picture, because show_stage() uses its
    // number as the index. Decor must therefore come after.
    casters_.push_back({find(row, 0), {row.x * px_, row.y * px_}});
  }
  for (const DecorItem& item : map.items) {
    const auto found = pictures_.find(item.id);
    if (World3dLayer::is_flat(item.id) || found == pictures_.end()) continue;
    casters_.push_back({&found->second, {item.x * px_, item.y * px_}});
  }
  CellRect bounds;
  for (const Caster& caster : casters_) bounds = bounds.united(caster.box());
  bounds = bounds.grown(1);  // what lies beyond the border repeats it
  // Casters now count from the map's own corner, while rect_ keeps where that corner lies in
  // cells: at 8 px a cell, -16 px is -2.
  for (Caster& caster : casters_) caster.at = caster.at - Cell{bounds.x, bounds.y};
  width_ = bounds.w;
  height_ = bounds.h;
  rect_ = {double(bounds.x) / px_, double(bounds.y) / px_, double(width_) / px_,
           double(height_) / px_};
  shade_.resize(size_t(width_) * height_);
  paint({0, 0, width_, height_});
  texture_ = Texture::from_data(TexelFormat::R8, width_, height_, shade_.data());
}

void World3dShadows::read() {
  const Result<Dict> data = read_json_dict(packaged_files(), DATA);
  const std::optional<Pixels> sheet = Pixels::load(SHEET);
  // On failure there are no pictures, so every caster stays empty and no shade is painted.
  if (!data || !sheet) return;
  // At least 1, as cells are found by dividing by it.
  px_ = int(std::clamp<int64_t>(data->whole("px"), 1, 64));
  sheet_width_ = sheet->width();
  sheet_height_ = sheet->height();
  sheet_.reserve(size_t(sheet_width_) * sheet_height_);
  for (int y = 0; y < sheet_height_; ++y) {
    for (int x = 0; x < sheet_width_; ++x) sheet_.push_back(sheet->at(x, y).a);
  }
  for (const auto& [key, value] : data->dict("frames")) {
    const View<>& frame = value.dict();
    const Views<>&region = frame.list("region"), &offset = frame.list("offset");
    if (region.size() < 4 || offset.size() < 2) continue;
    const auto number = [](const Value& v) {
      return int(std::clamp<int64_t>(v.whole(), -9999, 9999));
    };
    const CellRect place{number(region[0]), number(region[1]), number(region[2]),
                         number(region[3])};
    // Clipped to the sheet, so that paint() cannot read beyond its bytes.
    pictures_[std::string(key)] = {place.clipped({0, 0, sheet_width_, sheet_height_}),
                                   {number(offset[0]), number(offset[1])}};
  }
}

const World3dShadows::Picture* World3dShadows::find(const PlacedObject& row, int stage) const {
  const std::string id = World3dObjects::frame(row.id, stage);
  // An object turned by 180 degrees takes its own picture if there is one, else the plain one.
  auto found = row.turn == 180 ? pictures_.find(id + "/turned") : pictures_.end();
  if (found == pictures_.end()) found = pictures_.find(id);
  return found == pictures_.end() ? nullptr : &found->second;
}

void World3dShadows::bind(Material& material) const {
  // show_stage() repaints this same texture in place, so a material needs binding only once.
  material.set("shadows", texture_);
  material.set("shadow_rect", rect_);
}

void World3dShadows::show_stage(int row, int stage) {
  if (row < 0 || size_t(row) >= map_.placed.size()) return;
  Caster& caster = casters_[row];
  const Picture* picture = find(map_.placed[row], stage);
  if (picture == caster.picture) return;
  // Taken before the change: the old shadow's area must be repainted too, or it would stay on the
  // ground.
  const CellRect before = caster.box();
  caster.picture = picture;
  const CellRect area = before.united(caster.box()).clipped({0, 0, width_, height_});
  if (area.empty()) return;
  paint(area);
  // The texture takes rows without gaps, but those of shade_ lie width_ bytes apart.
  std::vector<uint8_t> part;
  part.reserve(size_t(area.w) * area.h);
  for (int y = area.y; y < area.bottom(); ++y) {
    const auto from = shade_.begin() + ptrdiff_t(y) * width_ + area.x;
    part.insert(part.end(), from, from + area.w);
  }
  texture_->repaint(part.data(), area.x, area.y, area.w, area.h);
}

// Shadows that meet darken the ground like two panes of glass, one behind the other.
void World3dShadows::paint(const CellRect& area) {
  for (int y = area.y; y < area.bottom(); ++y) {
    // Blending only ever darkens, so the area is cleared and all casters that reach it are laid on
    // again.
    std::fill_n(shade_.begin() + ptrdiff_t(y) * width_ + area.x, area.w, uint8_t{0});
  }
  for (const Caster& caster : casters_) {
    const CellRect box = caster.box(), part = box.clipped(area);
    for (int y = part.y; y < part.bottom(); ++y) {
      const uint8_t* from = &sheet_[size_t(y - box.y + caster.picture->region.y) * sheet_width_ +
                                    (part.x - box.x + caster.picture->region.x)];
      uint8_t* to = &shade_[size_t(y) * width_ + part.x];
      for (int x = 0; x < part.w; ++x) {
        // The light that is left is multiplied, with rounding: two shadows of 128 leave 63 of 255
        // and give 192.
        to[x] = uint8_t(255 - ((255 - to[x]) * (255 - from[x]) + 127) / 255);
      }
    }
  }
}

double World3dShadows::at(Vec2 point) const {
  // The point is in cells and becomes a pixel of the map; beyond its border there is no shade.
  const Cell px = Cell::of((point - rect_.position()) * px_);
  if (!CellRect{0, 0, width_, height_}.contains(px)) return 0;
  return shade_[size_t(px.y) * width_ + px.x] / 255.0;
}

}  // namespace kelbrin
