#include "battle/duel_items.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "duel/duel_effects.h"
#include "fields/base_fx.h"

namespace kelbrin::DuelItems {

namespace {

constexpr Color LINE{0.04f, 0.08f, 0.13f};  // round everything solid
constexpr double LINE_WIDTH = 3.5;

void outline(Canvas& canvas, std::vector<Vec2> points) {
  points.push_back(points.front());
  points.push_back(points[1]);  // no gap where it closes
  canvas.stroke(points, LINE, 2 * LINE_WIDTH);
}

// Ten facets that lie in the light and in the shade by turns.
void draw_star(Canvas& canvas, Vec2 at, const Color& color) {
  std::vector<Vec2> points;
  for (int i = 0; i < 10; ++i) {
    points.push_back(at + Vec2::from_angle(-PI / 2 + i * PI / 5) * (i % 2 ? 13 : 29));
  }
  outline(canvas, points);
  for (int i = 0; i < 10; ++i) {
    const std::array<Vec2, 3> facet{at, points[i], points[(i + 1) % 10]};
    canvas.polygon(facet, i % 2 ? color.lighten(0.35f) : color.darken(0.18f));
  }
}

void draw_medkit(Canvas& canvas, Vec2 at) {
  constexpr Color WHITE{0.98f, 0.98f, 0.95f}, SHADE{0.76f, 0.79f, 0.80f}, RED{0.86f, 0.13f, 0.1f};
  const auto box = [&](const Rect& rect, float radius, const Color& top, const Color& below) {
    canvas.box(rect.grown(LINE_WIDTH),
               {.fill = LINE, .radius = {radius + 3, radius + 3, radius + 3, radius + 3}});
    canvas.box(rect,
               {.fill = top, .fill_below = below, .radius = {radius, radius, radius, radius}});
  };
  box(Rect::around(at - Vec2{0, 20}, {20, 10}), 4, SHADE, SHADE);
  box(Rect::around(at, {46, 36}), 6, WHITE, SHADE);
  canvas.rect(Rect::around(at, {9, 26}), RED);
  canvas.rect(Rect::around(at, {26, 9}), RED);
}

void draw_boost(Canvas& canvas, Vec2 at) {
  constexpr double RADIUS = 24;
  canvas.disc(at, RADIUS + LINE_WIDTH, LINE);
  canvas.disc(at, RADIUS, {0.10f, 0.36f, 0.72f});
  canvas.disc(at - Vec2{0, 2.5}, RADIUS - 4, {0.20f, 0.56f, 0.95f});
  for (const double y : {-6.0, 6.0}) {
    const std::array<Vec2, 3> chevron{at + Vec2{-12, y + 5}, at + Vec2{0, y - 6},
                                      at + Vec2{12, y + 5}};
    canvas.stroke(chevron, {0.95f, 1, 1}, 6);
  }
}

// A shield whose right half lies in the shade.
void draw_curtain(Canvas& canvas, Vec2 at, const Color& color) {
  const auto shield = [at](double size) {
    std::vector<Vec2> points{{-21, -21}, {0, -27}, {21, -21}, {20, 3}, {0, 27}, {-20, 3}};
    for (Vec2& point : points) point = at + point * size;
    return points;
  };
  outline(canvas, shield(1));
  canvas.polygon(shield(1), {1, 0.9f, 0.84f});
  const std::vector<Vec2> inner = shield(0.78);
  const std::array<Vec2, 4> left{inner[0], inner[1], inner[4], inner[5]},
      right{inner[1], inner[2], inner[3], inner[4]};
  canvas.polygon(left, color);
  canvas.polygon(right, color.darken(0.3f));
}

}  // namespace

void draw(Canvas& canvas, std::string_view kind, Vec2 ground, Vec2 at, double clock) {
  const Color color = DuelEffects::item_color(kind);
  const double light = 150 + 14 * std::sin(5 * clock);
  canvas.ellipse(ground, {21, 10}, {0, 0, 0, 0.35f});
  canvas.set_glow(true);
  canvas.picture(BaseFx::puff(), Rect::around(at, {light, light}), color.with_opacity(0.42f));
  canvas.set_glow(false);
  if (kind == "star") draw_star(canvas, at, color);
  if (kind == "heal") draw_medkit(canvas, at);
  if (kind == "boost") draw_boost(canvas, at);
  if (kind == "curtain") draw_curtain(canvas, at, color);
}

void draw_pick(Canvas& canvas, std::string_view kind, Vec2 ground, double share) {
  constexpr int RISING = 12, POINTS = 32;
  const Color color = DuelEffects::item_color(kind);
  const double grown = 1 - (1 - share) * (1 - share);
  const auto left = float(1 - share * share);
  std::array<Vec2, POINTS + 1> ring;
  for (int i = 0; i <= POINTS; ++i) {
    ring[i] =
        ground + Vec2::from_angle(TAU * (i % POINTS) / POINTS) * Vec2{1, 0.5} * (30 + 60 * grown);
  }
  canvas.stroke(ring, color.with_opacity(0.9f * left), 9 * (1 - share) + 1);
  for (int i = 0; i < RISING; ++i) {
    const double own = 0.618 * i - std::floor(0.618 * i);
    const Vec2 at = ground + Vec2{-46 + 92 * own, 8 - (26 + 62 * (i % 4) / 3.0) * grown};
    const double size = (9 - 6 * share) * (0.7 + 0.5 * own);
    const std::array<Vec2, 4> glint{at - Vec2{0, size * 1.5}, at + Vec2{size * 0.6, 0},
                                    at + Vec2{0, size * 1.5}, at - Vec2{size * 0.6, 0}};
    canvas.polygon(glint, color.lighten(0.45f).with_opacity(left));
  }
}

}  // namespace kelbrin::DuelItems
