#include "battle/duel_beams.h"

#include <algorithm>
#include <cmath>

#include "battle/duel_tune.h"
#include "core/projection.h"
#include "duel/duel_effects.h"
#include "fields/base_fx.h"

namespace kelbrin {

namespace {

constexpr double MUZZLE_LIFE = 0.12, HIT_LIFE = 0.22, ECHO = 1, FIRST_STEP = 1.0 / 60;  // seconds

// A beam is three ribbons that fade to both sides; half widths grow with its thickness.
struct Ribbon {
  double half, half_more;
  float tail, head;  // opacity
  bool hot;
};
// What glows lights up its surroundings.
void draw_light(Canvas& canvas, Vec2 at, double radius, const Color& color) {
  canvas.set_glow(true);
  canvas.picture(BaseFx::puff(), Rect::around(at, Vec2{2, 2} * radius), color);
  canvas.set_glow(false);
}

constexpr Ribbon RIBBONS[] = {
    {25, 7, 0, 0.5f, false}, {12, 4, 0.15f, 0.95f, false}, {4.5, 2, 0.6f, 1, true}};

}  // namespace

// ── What happens ────────────────────────────────────────────────────────────────────────────────

void DuelBeams::launch_own(const Shot& shot) {
  if (echo_ > 0) return;
  launch(shot);
  echo_ = ECHO;
}

void DuelBeams::take(const Shot& shot, bool own) {
  if (own && echo_ > 0) {
    echo_ = 0;  // it is on the field already
  } else {
    launch(shot);
  }
}

void DuelBeams::launch(const Shot& shot) {
  Beam beam{sim_.beam_new(shot.weapon, shot.from, shot.to)};
  beam.side = shot.side;
  beam.lift = gun_height(shot.from, shot.to);
  beam.color = color_of(shot.weapon, shot.tank);
  beam.thickness = sim_.tables().weapons[shot.weapon].width;
  add_flash(beam, 0, MUZZLE_LIFE, false);
  DuelSim::beam_move(beam, FIRST_STEP);
  beams_.push_back(std::move(beam));
}

void DuelBeams::Beam::stop_at(double distance) {
  stop = std::min(stop, std::max(distance, 0.0));
  hit = true;
  DuelSim::beam_move(*this, 0);
}

void DuelBeams::touch(int side, const DuelBody& foe) {
  for (Beam& beam : beams_) {
    if (beam.side != side || beam.hit) continue;
    if (const double distance = sim_.beam_touch(beam, foe); distance >= 0) beam.stop_at(distance);
  }
}

void DuelBeams::cut(int side, Vec2 at) {
  const auto flying =
      std::ranges::find_if(beams_, [side](const Beam& b) { return b.side == side && !b.hit; });
  if (flying != beams_.end()) flying->stop_at(flying->from.distance(at));
}

void DuelBeams::add_flash(const Beam& beam, double distance, double life, bool sparks) {
  const Vec2 point = beam.at(distance);
  flashes_.push_back({.point = point,
                      .at = IsoV2Math::project(point, beam.lift),
                      .life = life,
                      .color = beam.color,
                      .thickness = beam.thickness,
                      .sparks = sparks,
                      .seed = distance});
}

void DuelBeams::stop_fight() {
  charges.clear();
  rays.clear();
}

void DuelBeams::step(double seconds) {
  clock_ += seconds;
  echo_ = std::max(0.0, echo_ - seconds);
  for (Flash& flash : flashes_) flash.age += seconds;
  std::erase_if(flashes_, [](const Flash& flash) { return flash.age >= flash.life; });
  for (Beam& beam : beams_) {
    DuelSim::beam_move(beam, seconds);
    if (!beam.hit || beam.flashed || beam.flown < beam.stop) continue;
    beam.flashed = true;
    add_flash(beam, beam.stop, HIT_LIFE + beam.length / std::max(beam.speed, 1.0), true);
  }
  std::erase_if(beams_, [](const Beam& beam) { return beam.tail >= beam.stop; });
}

Color DuelBeams::color_of(int weapon, int tank) const {
  const WeaponLook& look = DuelEffects::weapon_look(sim_.tables().weapons[weapon].id);
  if (look.color) return *look.color;
  return DuelEffects::tank(sim_.tables().tanks[tank].id).ultimate.value_or(Color{});
}

// Lines lie as high as the gun of the tank that they leave, whatever they cross.
double DuelBeams::gun_height(Vec2 from, Vec2 to) const {
  const Vec2 tank = from - (to - from).normalized() * sim_.tables().shot.muzzle;
  return sim_.map().height_at(tank) + DuelTune::now().flight;
}

// ── Drawing ─────────────────────────────────────────────────────────────────────────────────────

void DuelBeams::gather(DuelDepth& depth) const {
  for (const Charge& charge : charges) {
    depth.add_line(charge.from, charge.to, [this, charge](Canvas& canvas, double from, double to) {
      draw_charge(canvas, charge, from, to);
    });
  }
  for (const Ray& ray : rays) {
    depth.add_line(ray.from, ray.to, [this, ray](Canvas& canvas, double from, double to) {
      draw_ray(canvas, ray, from, to);
    });
  }
  for (const Flash& flash : flashes_) {
    depth.add(flash.point, [flash](Canvas& canvas) { draw_flash(canvas, flash); });
  }
  for (const Beam& beam : beams_) {
    depth.add_line(
        beam.at(beam.tail), beam.at(beam.head),
        [beam](Canvas& canvas, double from, double to) { draw_beam(canvas, beam, from, to); });
  }
}

void DuelBeams::draw_beam(Canvas& canvas, const Beam& beam, double from, double to) {
  const auto on_field = [&](double share) {
    return IsoV2Math::project(beam.at(lerp(beam.tail, beam.head, share)), beam.lift);
  };
  if (on_field(0).distance(on_field(1)) < 1) return;
  const Vec2 a = on_field(from), z = on_field(to), along = (z - a).normalized();
  const Color hot = beam.color.lighten(0.7f);
  for (const Ribbon& ribbon : RIBBONS) {
    const Color color = ribbon.hot ? hot : beam.color;
    const auto at = [&](double share) {
      return color.with_opacity(float(lerp(ribbon.tail, ribbon.head, share)));
    };
    const Color clear = color.with_opacity(0);
    for (const double side : {-1.0, 1.0}) {
      const Vec2 out =
          Vec2{along.y, -along.x} * side * (ribbon.half * beam.thickness + ribbon.half_more);
      canvas.quad({a, z, z + out, a + out}, {at(from), at(to), clear, clear});
    }
  }
  if (to == 1 && (!beam.hit || beam.flown < beam.stop)) {
    draw_light(canvas, z, 38 * beam.thickness + 22, beam.color);
    draw_light(canvas, z, 13 * beam.thickness + 8, hot);
  }
}

void DuelBeams::draw_flash(Canvas& canvas, const Flash& flash) {
  constexpr int RAYS = 8;
  const double k = flash.age / flash.life, width = flash.thickness;
  const auto opacity = float(1 - k);
  draw_light(canvas, flash.at, (60 - 20 * k) * width + 34, flash.color.with_opacity(opacity));
  const Color core = flash.color.lighten(0.75f).with_opacity(opacity);
  for (const double size : {1.0, 0.5}) {
    draw_light(canvas, flash.at, size * (26 * (1 - k) * width + 12), core);
  }
  for (int i = 0; i < RAYS && flash.sparks; ++i) {
    const Vec2 way = Vec2::from_angle(TAU * i / RAYS + flash.seed);
    canvas.segment(flash.at + way * 8 * width, flash.at + way * (14 + 40 * k) * width,
                   flash.color.lighten(0.4f).with_opacity(opacity), std::max(1.0, 3 * width));
  }
}

void DuelBeams::draw_charge(Canvas& canvas, const Charge& charge, double from, double to) const {
  const double lift = gun_height(charge.from, charge.to);
  const Vec2 a = IsoV2Math::project(charge.from.lerp(charge.to, from), lift);
  const Vec2 b = IsoV2Math::project(charge.from.lerp(charge.to, to), lift);
  const double k = clamp01(1 - charge.left / std::max(sim_.tables().shot.charge, 0.01));
  const double blink = 0.75 + 0.25 * std::sin(60 * clock_);
  const Color color = color_of(charge.weapon, charge.tank), bright = color.lighten(0.5f);
  canvas.segment(a, b, color.with_opacity(float((0.25 + 0.35 * k) * blink)), 5);
  canvas.segment(a, b, color.lighten(0.6f).with_opacity(float((0.5 + 0.5 * k) * blink)), 1.5);
  if (from == 0) canvas.disc(a, 3 + 6 * k, bright.with_opacity(0.8f));
  if (to == 1) canvas.disc(b, 2 + 3 * k, bright.with_opacity(0.6f));
}

void DuelBeams::draw_ray(Canvas& canvas, const Ray& ray, double from, double to) const {
  const double lift = gun_height(ray.from, ray.to);
  const Vec2 a = IsoV2Math::project(ray.from.lerp(ray.to, from), lift);
  const Vec2 e = IsoV2Math::project(ray.from.lerp(ray.to, to), lift);
  const double width = sim_.tables().weapons[ray.weapon].width;
  const double flicker = 0.85 + 0.15 * std::sin(47 * clock_);
  const Color color = color_of(ray.weapon, ray.tank), bright = color.lighten(0.5f);
  canvas.segment(a, e, color.with_opacity(float(0.25 * flicker)), 26 * width + 6);
  canvas.segment(a, e, color.with_opacity(float(0.6 * flicker)), 11 * width + 3);
  canvas.segment(a, e, color.lighten(0.7f).with_opacity(0.95f), std::max(1.5, 4 * width + 1));
  if (from == 0) canvas.disc(a, (9 + 3 * flicker) * width + 3, bright.with_opacity(0.9f));
  if (to < 1) return;
  if (!ray.hit) return canvas.disc(e, 4 * width + 2, bright.with_opacity(0.6f));
  canvas.disc(e, (16 + 6 * flicker) * width + 6, color.lighten(0.3f).with_opacity(0.45f));
  canvas.disc(e, 6 * width + 4, {1, 0.95f, 0.8f, 0.95f});
  for (int i = 0; i < 8; ++i) {
    const double turn = 3 * clock_ + 0.37 * i, k = turn - std::floor(turn);
    const Vec2 way = Vec2::from_angle(TAU * i / 8 + 5 * clock_);
    canvas.segment(e + way * (6 + 10 * k), e + way * (12 + 26 * k), {1, 0.85f, 0.45f, float(1 - k)},
                   2);
  }
}

}  // namespace kelbrin
