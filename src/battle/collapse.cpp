#include "battle/collapse.h"

#include <algorithm>
#include <cmath>

#include "core/projection.h"
#include "draw/canvas.h"

namespace kelbrin {

namespace {
constexpr std::string_view FX = "collapse", HOUSE = "fx/collapse", DUST = "fx/collapse_dust";
constexpr double MARGIN = 48;  // px around the picture, into which it may lean

const FxCollapse* content() {
  const FxKind* fx = Fx::find(FX);
  return fx && fx->collapse ? &*fx->collapse : nullptr;
}
std::string dust_file(const FxCollapse& look) {
  return "fx/" + std::string(FX) + "/" + look.sheet;
}
}  // namespace

Resources Collapse::resources() {
  Resources files{std::string(HOUSE) + ".glsl", std::string(DUST) + ".glsl"};
  if (const FxCollapse* look = content()) {
    files.emplace_back(dust_file(*look), PictureUse::COARSE_DATA);
  }
  return files;
}

std::unique_ptr<Collapse> Collapse::make(TextureRef sheet, const AtlasFrame& frame, Vec2 base) {
  const FxCollapse* look = content();
  if (!look || !sheet || !frame.drawable) return nullptr;
  return std::make_unique<Collapse>(*look, std::move(sheet), frame, base);
}

Collapse::Collapse(const FxCollapse& look, TextureRef sheet, const AtlasFrame& frame, Vec2 base)
    : look_(look),
      sheet_(std::move(sheet)),
      region_(frame.region),
      corner_(base + frame.offset),
      house_(Material::load(HOUSE)),
      behind_(Material::load(DUST)) {
  const double w = frame.width(), h = frame.height();
  const Vec2 left = IsoV2Math::project({0, h}), near = IsoV2Math::project({w, h}),
             right = IsoV2Math::project({w, 0});
  const double foot = right.x - left.x;
  const Vec2 size = look.cell * (foot * look.dust_size / std::max(look.foot, 1.0));
  const Vec2 anchor = base + near / 2 + Vec2{0, foot * look.dust_y};
  dust_ = {anchor.x - size.x / 2, anchor.y - size.y * look.origin_y, size.x, size.y};
  if (house_) {
    house_->set("region", region_);
    house_->set("sheet_size", sheet_->size());
    house_->set("c_left", left - frame.offset);
    house_->set("c_bottom", near - frame.offset);
    house_->set("c_right", right - frame.offset);
  }
  if (behind_) {
    behind_->set("sheet", Texture::load(dust_file(look), PictureUse::COARSE_DATA));
    behind_->set("grid", Vec2{double(look.grid.columns), double(look.grid.rows)});
    behind_->set("frames", float(look.frames));
    behind_->set("tint", std::array<float, 3>{look.tint.r, look.tint.g, look.tint.b});
    before_ = behind_->copy();
    behind_->set("front", 0.0f);
    before_->set("front", 1.0f);
  }
  set_looks();
  frame_steps(true);
}

double Collapse::sunk() const {
  return clamp01((clock_ - look_.lead) / std::max(look_.time, 0.01));
}

void Collapse::on_frame(double seconds) {
  clock_ += seconds;
  if (clock_ >= std::max(look_.dust_len, look_.lead + look_.time)) return free();
  set_looks();
  redraw();
}

void Collapse::set_looks() {
  const double k = sunk(), fallen = 1 - std::pow(1 - k, 3), c = clock_;
  if (house_) {
    house_->set("sink", float(look_.depth * region_.h * fallen));
    house_->set("shift", float(look_.shift * fallen));
    house_->set("tilt", float(look_.tilt * PI / 180 * fallen));
    house_->set("shake", Vec2{std::sin(71 * c) + 0.5 * std::sin(133 * c), 0.5 * std::sin(97 * c)} *
                             look_.shake * std::sqrt(1 - k));
    house_->set("distort", float(look_.distort * (1 - k)));
    house_->set("t", float(c));
  }
  const double rolled = std::pow(clamp01(c / std::max(look_.dust_len, 0.01)), look_.dust_grow);
  for (const MaterialRef& dust : {behind_, before_}) {
    if (dust) dust->set("frame", float(rolled * (look_.frames - 1)));
  }
}

void Collapse::on_draw(Canvas& canvas) {
  const bool dusty = clock_ < look_.dust_len && behind_;
  if (dusty) {
    canvas.set_material(behind_);
    canvas.picture(Texture::white(), dust_);
  }
  if (sunk() < 1 && house_) {
    canvas.set_material(house_);
    canvas.picture(sheet_, Rect{corner_.x, corner_.y, region_.w, region_.h}.grown(MARGIN),
                   region_.grown(MARGIN));
  }
  if (dusty) {
    canvas.set_material(before_);
    canvas.picture(Texture::white(), dust_);
  }
}

}  // namespace kelbrin
