/*
 * Draws the aids for developers over the field: gun lines, hulls, shells, and a line of text with
 * angles and ping. While the switch in DuelTune is on, on_frame() fetches one View, and on_draw()
 * uses that copy for everything, so the parts of a picture belong to the same moment. Points are
 * in cells and pass through IsoV2Math::project() before they reach the canvas.
 */
#include "battle/duel_dev_lines.h"

#include <algorithm>
#include <cmath>

#include "battle/duel_tune.h"
#include "core/format.h"
#include "core/projection.h"
#include "draw/canvas.h"

namespace kelbrin {

namespace {

constexpr Color YELLOW{1, 0.9f, 0.2f, 0.95f}, RED{1, 0.3f, 0.25f, 0.95f}, WHITE{1, 1, 1, 0.8f},
    CYAN{0.3f, 0.9f, 1, 0.8f};

int degrees(double angle) {
  // Rounding can reach 360, as with 359.7, and the remainder brings that back to 0.
  return int(std::lround(positive_angle(angle) * 180 / PI)) % 360;
}

}  // namespace

DuelDevLines::DuelDevLines(const DuelSim& sim, PathEnd path_end, std::function<View()> view)
    : sim_(sim), path_end_(std::move(path_end)), look_(std::move(view)) {
  visible(false);
  // Frame steps go on while it is hidden, because on_frame() is what notices that the switch was
  // turned on.
  frame_steps(true);
}

void DuelDevLines::on_frame(double) {
  visible(DuelTune::now().lines);
  if (!visible()) return;
  view_ = look_();
  redraw();
}

// Measures from the level of the whole map, not from the ground at that point as draw_hull() does.
Vec2 DuelDevLines::in_air(Vec2 point, double above) const {
  return IsoV2Math::project(point, sim_.map().level + above);
}

void DuelDevLines::on_draw(Canvas& canvas) {
  const DuelTables& tables = sim_.tables();
  const DuelWeapon& weapon = tables.weapons[view_.weapon];
  draw_gun(canvas, view_.turret, YELLOW, true);
  draw_gun(canvas, view_.host_turret, RED, false);
  for (const DuelBody& hull : {view_.me, view_.foe}) {
    draw_hull(canvas, hull, tables.shot.pad, WHITE);
    // A beam weapon adds a second outline, with beam_half() as its margin in place of the shot's
    // pad.
    if (weapon.beam) draw_hull(canvas, hull, tables.beam_half(weapon), CYAN);
  }

  constexpr double SAME = 0.05, ARM = 8;  // cells, px
  const Vec2 foe = in_air(view_.foe.pos);
  // Ties the foe as shown to the cross at its reported place; gaps up to 0.05 cells are left out.
  if (view_.foe_shown.distance(view_.foe.pos) > SAME) {
    canvas.segment(in_air(view_.foe_shown), foe, RED.with_opacity(0.6f), 1.5);
  }
  canvas.segment(foe - Vec2{ARM, ARM}, foe + Vec2{ARM, ARM}, RED, 3);
  canvas.segment(foe + Vec2{-ARM, ARM}, foe + Vec2{ARM, -ARM}, RED, 3);
  for (const Vec2 shell : view_.shells) {
    // A thin line links the shell's point at map level with the same point at flight height; the
    // disc marks the lower one.
    canvas.segment(in_air(shell), in_air(shell, DuelTune::now().flight), WHITE.with_opacity(0.5f),
                   1);
    canvas.disc(in_air(shell), 5, YELLOW);
  }

  const double off = angle_difference(view_.turret, view_.host_turret) * 180 / PI;
  const std::string ping = view_.ping < 0 ? "—" : fill("%d ms", {view_.ping});
  canvas.text_line(fill("башня: телефон %d°, сервер %d°, разница %+.1f°   пинг %s",
                        {degrees(view_.turret), degrees(view_.host_turret), off, ping}),
                   in_air(view_.me.pos) + Vec2{-220, 70}, {.size = 22, .outline = 3}, {},
                   TextAlign::LEFT, 0, {0, 0, 0, 0.85f});
}

void DuelDevLines::draw_gun(Canvas& canvas, double turret, const Color& color,
                            bool shell_height) const {
  // Both guns start from the own tank's shown place, moved forward by the muzzle's distance, so
  // the two lines differ by the turret's angle alone.
  const Vec2 way = Vec2::from_angle(turret), from = view_.me.pos + way * sim_.tables().shot.muzzle,
             to = path_end_(from, way, sim_.tables().weapons[view_.weapon].range);
  draw_dashes(canvas, from, to, 0, color, 3);
  if (shell_height)
    draw_dashes(canvas, from, to, DuelTune::now().flight, color.with_opacity(0.5f), 1.5);
}

void DuelDevLines::draw_hull(Canvas& canvas, const DuelBody& body, double margin,
                             const Color& color) const {
  const Vec2 half = sim_.tables().tanks[body.kind].half() + Vec2{margin, margin};
  const double height = sim_.map().height_at(body.pos);
  std::array<Vec2, 5> outline;
  // Five points for four corners: index 4 wraps to 0 and closes the outline.
  for (size_t i = 0; i < outline.size(); ++i) {
    const Vec2 corner =
        half * std::array{Vec2{1, 1}, Vec2{-1, 1}, Vec2{-1, -1}, Vec2{1, -1}}[i % 4];
    // The corner is turned in cells and projected afterwards, since the projection does not keep
    // angles.
    outline[i] = IsoV2Math::project(body.pos + corner.rotated(body.heading), height);
  }
  canvas.stroke(outline, color, 2);
}

void DuelDevLines::draw_dashes(Canvas& canvas, Vec2 from, Vec2 to, double above, const Color& color,
                               double width) const {
  constexpr double DASH = 0.4;  // cells, as long as the gaps
  const double length = from.distance(to);
  // Without length there is no direction, and the division below would fail; the end disc is left
  // out too.
  if (length < 0.01) return;
  const Vec2 way = (to - from) / length;
  // Each round covers a dash and a gap. A length of 1 gives dashes from 0 to 0.4 and from 0.8 to
  // 1, the last cut short by the minimum.
  for (double at = 0; at < length; at += 2 * DASH) {
    canvas.segment(in_air(from + way * at, above),
                   in_air(from + way * std::min(at + DASH, length), above), color, width);
  }
  canvas.disc(in_air(to, above), width + 2, color);
}

}  // namespace kelbrin
