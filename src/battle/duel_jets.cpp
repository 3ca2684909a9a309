#include "battle/duel_jets.h"

#include <algorithm>
#include <cmath>

#include "battle/duel_tune.h"
#include "battle/flames.h"
#include "content/elements.h"
#include "core/projection.h"

namespace kelbrin {

namespace {

constexpr double BALL_EVERY = 0.03, BALL_END = 0.15;  // seconds; at least between two, to die in
constexpr int MOST_BALLS = 36;                        // in flight over the whole range
constexpr double BALL_SIDE = 5.98;                    // of its quad, times its radius
constexpr double FOOT = 0.6;                          // share of a quad above its point
constexpr double LICK_EVERY = 0.14, LICK_LIGHT = 0.35;
constexpr double DRIFT_TIME = 0.15;  // seconds over which a tank's speed is taken
constexpr int FIRST_FRAME = 4, FRAMES = 20, LAST_FRAME = 31, OFFSETS = 4;  // of the sheet

}  // namespace

void DuelJets::bloom(Vec2 at, std::string_view element, int level, double size, double seconds,
                     double lift) {
  blooms_.push_back({at, lift, size, 0, seconds, level, std::string(element)});
}

void DuelJets::stop_fight() {
  jets.clear();
  balls_.clear();
}

void DuelJets::step(double seconds) {
  clock_ += seconds;
  std::array<bool, 2> burning{};
  for (const Jet& jet : jets) {
    burning[jet.side] = true;
    feed(jet, seconds);
  }
  for (const int side : {0, 1}) {
    if (!burning[side]) sides_[side] = {.pause = sides_[side].pause};
    sides_[side].pause = std::max(0.0, sides_[side].pause - seconds);
  }
  std::erase_if(balls_, [&](Ball& ball) { return !fly(ball, seconds); });
  for (Bloom& bloom : blooms_) bloom.age += seconds;
  std::erase_if(blooms_, [](const Bloom& bloom) { return bloom.age >= bloom.life; });
}

// New balls take a part of the tank's own speed along.
void DuelJets::feed(const Jet& jet, double seconds) {
  const DuelWeapon& weapon = sim_.tables().weapons[jet.weapon];
  Side& side = sides_[jet.side];
  if (side.last && seconds > 0) {
    side.speed =
        side.speed.lerp((jet.tank - *side.last) / seconds, std::min(1.0, seconds / DRIFT_TIME));
  }
  side.last = jet.tank;
  const double gap =
      std::max(BALL_EVERY, weapon.range / std::max(weapon.jet_speed, 0.01) / MOST_BALLS);
  for (side.next_ball -= seconds; side.next_ball <= 0; side.next_ball += gap) {
    balls_.push_back({.at = jet.from,
                      .way = jet.way,
                      .drift = side.speed * weapon.carry,
                      .reach = jet.reach,
                      .side = jet.side,
                      .weapon = jet.weapon,
                      .seed = int(random_.below(997)),
                      .ground = sim_.map().height_at(jet.from)});
  }
}

// Answers whether it is still to be seen.
bool DuelJets::fly(Ball& ball, double seconds) {
  const DuelWeapon& weapon = sim_.tables().weapons[ball.weapon];
  if (ball.ended >= 0) return (ball.ended += seconds) < BALL_END;
  const double step = weapon.jet_speed * seconds;
  ball.at += ball.way * step + ball.drift * seconds;
  ball.flown += step;
  const double radius = DuelSim::jet_radius(weapon, ball.flown);
  const auto jet = std::ranges::find(jets, ball.side, &Jet::side);
  const bool touches = jet != jets.end() && jet->foe.alive &&
                       sim_.hull_gap(ball.at, jet->foe) <= radius + sim_.tables().shot.pad / 2;
  if (touches || ball.flown >= ball.reach || blocked_(ball.at)) ball.ended = 0;
  if (touches && sides_[ball.side].pause <= 0 && weapon.element >= 0) {
    sides_[ball.side].pause = LICK_EVERY;
    const DuelElement& element = sim_.tables().elements[weapon.element];
    bloom(ball.at, element.id, weapon.level,
          LICK_SIZE * element.at(weapon.level).size * random_.between(0.8, 1.15), LICK_LIFE,
          random_.between(0.2, 0.6));
  }
  return ball.flown < weapon.range + 0.5;
}

// ── Drawing ─────────────────────────────────────────────────────────────────────────────────────

void DuelJets::gather(DuelDepth& depth) const {
  for (const Ball& ball : balls_) {
    const int element = sim_.tables().weapons[ball.weapon].element;
    if (element < 0) continue;
    depth.add(
        ball.at, [this, ball](Canvas& canvas) { draw_ball(canvas, ball); }, DuelDepth::FIRE,
        Flames::stream(sim_.tables().elements[element].id));
  }
  for (const Bloom& bloom : blooms_) {
    depth.add(
        bloom.at, [this, bloom](Canvas& canvas) { draw_bloom(canvas, bloom); }, DuelDepth::FIRE,
        Flames::stream(bloom.element));
  }
}

namespace {
void draw_fire(Canvas& canvas, std::string_view element, Vec2 at, double side, const Color& color) {
  static Triangles ball;
  ball.clear();
  Flames::add_frame(ball, Flames::ball_shown(element),
                    {at.x - side / 2, at.y - FOOT * side, side, side}, color, color.r);
  canvas.triangles(ball, Texture::white());
}
}  // namespace

void DuelJets::draw_ball(Canvas& canvas, const Ball& ball) const {
  const DuelWeapon& weapon = sim_.tables().weapons[ball.weapon];
  const double k = clamp01(ball.flown / std::max(weapon.range, 0.01));
  const double dying = ball.ended < 0 ? 0 : clamp01(ball.ended / BALL_END);
  const double radius = DuelSim::jet_radius(weapon, ball.flown) * (1 + 0.6 * dying);
  const double side = radius * IsoV2Math::HALF_CELL.x * BALL_SIDE *
                      (0.85 + 0.3 * std::sin(31 * clock_ + ball.seed));
  // The stream fans out as it flies, and sinks from the gun to the ground.
  const double fan = (ball.seed % 9 - 4) / 4.0 * radius * 0.6 * k;
  const Vec2 at = ball.at + Vec2{ball.way.y, -ball.way.x} * fan;
  const double frame = (FIRST_FRAME + FRAMES * k + ball.seed % OFFSETS) / LAST_FRAME;
  const double end = clamp01((1 - k) / 0.2), opacity = (1 - dying) * end * end * (3 - 2 * end);
  draw_fire(canvas, sim_.tables().elements[weapon.element].id,
            IsoV2Math::project(at, ball.ground + lerp(DuelTune::now().flight, 0.15, k)), side,
            {float(frame), Flames::level_share(weapon.level), 0, float(opacity)});
}

void DuelJets::draw_bloom(Canvas& canvas, const Bloom& bloom) const {
  const double a = bloom.age / bloom.life;
  const Vec2 at = IsoV2Math::project(bloom.at, sim_.map().height_at(bloom.at) + bloom.lift);
  draw_fire(
      canvas, bloom.element, at, bloom.size * (0.55 + 0.45 * std::sqrt(a)),
      {float(a), Flames::level_share(bloom.level), 0, float(LICK_LIGHT * std::min(1.0, 14 * a))});
}

}  // namespace kelbrin
