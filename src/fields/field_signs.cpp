#include "fields/field_signs.h"

#include <algorithm>
#include <cmath>

#include "core/value.h"
#include "fields/base_fx.h"

namespace kelbrin {

namespace {

constexpr double FARTHEST_ZOOM = 0.05;

// Fast at first, then slower, 1 at the end.
double eased(double share, double power) {
  return 1 - std::pow(1 - clamp01(share), power);
}

}  // namespace

FloatText::FloatText(std::string text, TextureRef icon, double zoom)
    : text_(std::move(text)), icon_(std::move(icon)) {
  scale(1 / std::max(zoom, FARTHEST_ZOOM));
  frame_steps(true);
}

void FloatText::on_frame(double seconds) {
  constexpr double RISE = 60, LIFE = 1.6;
  age_ += seconds;
  position(position() - Vec2{0, RISE * seconds * scale().y});
  own_tint(Color{}.with_opacity(float(clamp01(LIFE - age_))));
  if (age_ >= LIFE) free();
  // It swells a little as it appears.
  if (age_ < 0.3) redraw();
}

void FloatText::on_draw(Canvas& canvas) {
  const double swell =
      0.7 + 0.3 * eased(age_ / 0.12, 2) + 0.12 * std::sin(PI * clamp01(age_ / 0.3));
  canvas.set_transform(Transform::scale({swell, swell}));
  const TextStyle style{.font = &Font::bold(), .size = 30, .outline = 4};
  const TextLayout layout(text_, style);
  double left = -layout.size().x / 2;
  if (icon_) {
    left += 22;
    canvas.picture(icon_, Rect{left - 44, -32, 40, 40});
  }
  canvas.text(layout, {left, -layout.ascent()}, {1, 0.86f, 0.35f}, {0.02f, 0.05f, 0.1f});
}

LevelBurst::LevelBurst(std::string text, double zoom) : text_(std::move(text)) {
  scale(1 / std::max(zoom, FARTHEST_ZOOM));
  frame_steps(true);
  auto number = uint32_t(serial() * 2654435761u) | 1;
  const auto random = [&number](double from, double to) {
    number = number * 1664525 + 1013904223;
    return lerp(from, to, double(number >> 8) / double(1 << 24));
  };
  for (size_t i = 0; i < sparks_.size(); ++i) {
    // Spread evenly, then shaken, so that no side stays empty.
    const double angle = (double(i) + random(-0.4, 0.4)) * 2 * PI / double(sparks_.size());
    sparks_[i] = {Vec2::from_angle(angle) * random(60, 180), random(3, 6)};
  }
}

void LevelBurst::on_frame(double seconds) {
  age_ += seconds;
  redraw();
  if (age_ >= 2) free();
}

void LevelBurst::on_draw(Canvas& canvas) {
  const double k = clamp01(age_ / 0.6);
  canvas.set_glow(true);
  BaseFx::draw(canvas, BaseFx::Picture::HALO, {}, 260 - 60 * k, {1, 0.86f, 0.5f, float(1 - k)});
  canvas.set_glow(false);
  const double radius = 30 + 150 * eased(k, 2.5);
  if (k < 1) {
    canvas.ring({}, radius - 5, {1, 0.72f, 0.25f, float(0.35 * (1 - k))}, 16);
    canvas.ring({}, radius, {1, 0.90f, 0.55f, float(1 - k)}, 2 + 4 * (1 - k));
  }
  for (const Spark& spark : sparks_) {
    const Vec2 at = spark.reach * eased(age_ / 1.2, 2) + Vec2{0, 40 * age_ * age_};
    const double size = spark.radius * (1 - clamp01(age_ / 1.6));
    // They twinkle as they fall.
    const double twinkle = 0.75 + 0.25 * std::sin(14 * age_ + spark.reach.x);
    if (size > 0.1)
      BaseFx::draw(canvas, BaseFx::Picture::GLINT, at, 7 * size * twinkle, {1, 0.86f, 0.42f});
  }
  const auto opacity = float(clamp01(2 - age_));
  const double swell = 0.6 + 0.4 * eased(age_ / 0.2, 2) + 0.1 * std::sin(PI * clamp01(age_ / 0.4));
  canvas.set_transform(Transform::move({0, -40 - 50 * eased(age_ / 0.8, 2.5)}) *
                       Transform::scale({swell, swell}));
  const TextStyle style{.font = &Font::bold(), .size = 38, .outline = 5};
  const TextLayout layout(text_, style);
  canvas.text(layout, {-layout.size().x / 2, -layout.ascent()}, {1, 0.9f, 0.5f, opacity},
              {0.02f, 0.05f, 0.1f, opacity});
}

}  // namespace kelbrin
