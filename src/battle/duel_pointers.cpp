#include "battle/duel_pointers.h"

#include <algorithm>
#include <cmath>

#include "battle/duel_bar.h"
#include "battle/duel_tank_view.h"
#include "core/projection.h"
#include "draw/canvas.h"

namespace kelbrin {

// ── The foe ─────────────────────────────────────────────────────────────────────────────────────

DuelFoePointer::DuelFoePointer() {
  fill();
  pointer(Pointer::IGNORE);
}

void DuelFoePointer::point_to(Vec2 foe, bool alive) {
  foe_ = foe;
  alive_ = alive;
  redraw();
}

void DuelFoePointer::on_draw(Canvas& canvas) {
  constexpr double NEARLY_SEEN = 40, SIZE = 26;
  const Rect seen{0, top_cover, size().x, size().y - top_cover};
  if (!alive_ || seen.grown(NEARLY_SEEN).contains(foe_)) return;
  const Rect safe{margins.left, margins.top, size().x - margins.left - margins.right,
                  size().y - margins.top - margins.bottom};
  const Vec2 way = (foe_ - safe.centre()).normalized();
  if (way == Vec2{}) return;
  const Vec2 at = border_point(safe, safe.centre(), way), side{way.y, -way.x};
  const std::array<Vec2, 5> arrow{at + way * SIZE * 0.5, at - way * SIZE * 0.5 + side * SIZE * 0.55,
                                  at - way * SIZE * 0.2, at - way * SIZE * 0.5 - side * SIZE * 0.55,
                                  at + way * SIZE * 0.5};
  canvas.stroke(arrow, {0, 0, 0, 1}, 6);
  canvas.polygon(std::span(arrow).first(4), DuelColors::FOE);
}

// ── The own gun ─────────────────────────────────────────────────────────────────────────────────

DuelAimMark::DuelAimMark(const DuelMap& map) : map_(map) {
  frame_steps(true);
}

void DuelAimMark::show(Vec2 at, double turret, std::vector<double> ready) {
  at_ = at;
  turret_ = turret;
  ready_ = std::move(ready);
  // The fullest charges come first.
  std::ranges::sort(ready_, std::greater());
  redraw();
}

void DuelAimMark::on_frame(double seconds) {
  clock_ += seconds;
}

void DuelAimMark::on_draw(Canvas& canvas) {
  constexpr double RING = 1.5, LENGTH = 6, HALF_WIDTH = 0.45;  // cells
  constexpr double TOP = -0.75 * PI, GAP = 0.22;               // of the ring on the screen, radians
  constexpr Color OWN = DuelTankView::MINE;
  const double height = map_.height_at(at_);
  const auto spot = [&](Vec2 from_tank) { return IsoV2Math::project(at_ + from_tank, height); };

  const Vec2 ahead = Vec2::from_angle(turret_), side = Vec2{-ahead.y, ahead.x} * HALF_WIDTH;
  const std::array<Vec2, 5> arrow{spot(ahead * RING + side), spot(ahead * (RING + 0.35)),
                                  spot(ahead * RING - side), spot(ahead * LENGTH),
                                  spot(ahead * RING + side)};
  canvas.polygon(std::span(arrow).first(4), OWN.with_opacity(0.3f));
  canvas.stroke(arrow, OWN.lighten(0.3f).with_opacity(0.7f), 2);

  const auto arc = [&](double from, double to, double radius, const Color& color, double width) {
    const int steps = std::max(2, int(std::ceil(48 * (to - from) / TAU)));
    std::vector<Vec2> points;
    for (int i = 0; i <= steps; ++i) {
      points.push_back(spot(Vec2::from_angle(lerp(from, to, double(i) / steps)) * radius));
    }
    if (to - from >= TAU) points.back() = points.front();
    canvas.stroke(points, color, width);
  };
  const double pulse = 0.5 + 0.5 * std::sin(7 * clock_);
  const double gap = ready_.size() > 1 ? GAP / 2 : 0, part = TAU / double(ready_.size());
  for (size_t i = 0; i < ready_.size(); ++i) {
    const double from = TOP + double(i) * part + gap, to = TOP + double(i + 1) * part - gap;
    arc(from, to, RING, {0, 0, 0, 0.45f}, 13);
    if (ready_[i] >= 1) {
      arc(from, to, RING, DuelColors::READY.with_opacity(float(0.75 + 0.25 * pulse)), 9);
      continue;
    }
    arc(from, to, RING, OWN.with_opacity(0.55f), 3);
    if (ready_[i] > 0) arc(from, lerp(from, to, ready_[i]), RING, DuelColors::RELOADING, 9);
  }
  if (!ready_.empty() && ready_.back() >= 1) {
    arc(0, TAU, RING + 0.15 + 0.25 * pulse,
        DuelColors::READY.with_opacity(float(0.6 * (1 - pulse))), 3);
  }
}

}  // namespace kelbrin
