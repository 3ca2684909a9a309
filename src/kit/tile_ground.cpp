// Painting a tile's ground.
#include "kit/tile_ground.h"

#include <algorithm>

#include "kit/chrome.h"

namespace kelbrin {

void draw_glow(Canvas& canvas, Vec2 centre, double radius, const Color& color) {
  constexpr int SPOKES = 24;
  constexpr std::array<std::pair<float, float>, 3> RINGS = {
      {{0.4f, 0.74f}, {0.72f, 0.26f}, {1, 0}}};
  Triangles glow;
  const auto point = [&](double angle, double share, float strength) {
    const Vec2 at = centre + Vec2::from_angle(angle) * (radius * share);
    glow.vertices.push_back({.x = static_cast<float>(at.x),
                             .y = static_cast<float>(at.y),
                             .u = NO_PICTURE,
                             .color = color.with_opacity(color.a * strength)});
  };
  point(0, 0, 1);
  for (const auto& [share, strength] : RINGS) {
    for (int i = 0; i < SPOKES; ++i) point(TAU * i / SPOKES, share, strength);
  }
  for (uint32_t i = 0; i < SPOKES; ++i) {
    const uint32_t next = (i + 1) % SPOKES;
    glow.indices.insert(glow.indices.end(), {0, 1 + i, 1 + next});
    for (uint32_t ring = 0; ring + 1 < RINGS.size(); ++ring) {
      const uint32_t in = 1 + ring * SPOKES, out = in + SPOKES;
      glow.indices.insert(glow.indices.end(),
                          {in + i, out + i, out + next, in + i, out + next, in + next});
    }
  }
  canvas.triangles(glow);
}

namespace {

// Tints below this are plain plates, not the colour of a grade.
constexpr float PLAIN = 0.32f;

float strongest_of(const Color& tint) {
  return std::max({tint.r, tint.g, tint.b, 0.01f});
}
Color scaled(const Color& tint, float by) {
  return {tint.r * by, tint.g * by, tint.b * by, tint.a};
}

}  // namespace

Color bright_tone(const Color& tint) {
  const float strongest = strongest_of(tint);
  const Color bright = scaled(tint, std::min(strongest * 1.6f + 0.16f, 0.95f) / strongest);
  return strongest < PLAIN ? bright.mix(Chrome::LINE, 0.4f) : bright.lighten(0.1f);
}

void draw_tile_ground(Canvas& canvas, const Rect& rect, const Color& tint, bool framed) {
  const double side = std::min(rect.w, rect.h);
  const float radius = static_cast<float>(std::clamp(side * 0.09, 5.0, 12.0));
  const std::array<float, 4> corners = {radius, radius, radius, radius};
  if (!framed) {
    canvas.box(rect, {.fill = tint.with_opacity(0.5f), .radius = corners});
    return;
  }
  const float edge = side < 64 ? 2 : std::max(2.0f, static_cast<float>(side) * 0.022f);
  const Color bright = bright_tone(tint);
  const Color ground = scaled(tint, std::max(PLAIN / strongest_of(tint), 1.0f));
  canvas.box(rect, {.fill = ground.darken(0.1f),
                    .fill_below = ground.darken(0.45f),
                    .radius = corners,
                    .shadow_color = {0, 0, 0, 0.45f},
                    .shadow_size = 5,
                    .shadow_offset = {0, 3}});
  // Stays inside the straight part of the sides.
  const Rect inner = rect.grown(-edge);
  draw_glow(canvas, inner.centre(), std::min(inner.w, inner.h) / 2,
            ground.mix(bright, 0.55f).with_opacity(0.85f));
  const float inner_radius = std::max(radius - edge, 0.0f);
  const std::array<float, 4> inner_corners = {inner_radius, inner_radius, inner_radius,
                                              inner_radius};
  canvas.box(inner, {.border_color = Chrome::PAGE.with_opacity(0.7f),
                     .border = Edges::all(edge * 0.7f),
                     .radius = inner_corners});
  canvas.box(
      inner.grown(-edge * 0.7),
      {.border_color = {1, 1, 1, 0.22f}, .border = {0, 1.5f, 0, 0}, .radius = inner_corners});
  canvas.box(rect, {.border_color = bright, .border = Edges::all(edge), .radius = corners});
}

}  // namespace kelbrin
