#include "battle/duel_tank_effect.h"

#include <array>
#include <cmath>

#include "battle/flames.h"
#include "draw/canvas.h"
#include "fields/base_fx.h"

namespace kelbrin {

// One tongue of flame that stands on the tank.
class DuelTankEffect::Fire : public Element {
 public:
  Fire(std::string_view element, double phase)
      : phase_(phase), shown_(Flames::standing_shown(element)) {
    own_material(Flames::standing(element));
  }
  void level(int level) {
    if (std::exchange(level_, level) != level) redraw();
  }

 protected:
  void on_draw(Canvas& canvas) override {
    constexpr Vec2 FOOT{0, 19};
    constexpr double SIDE = 130;
    Triangles quad;
    Flames::add_frame(quad, shown_, Flames::standing_on(FOOT, SIDE),
                      Flames::tongue(phase_, Flames::level_share(level_)));
    canvas.triangles(quad, Texture::white());
  }

 private:
  double phase_;
  FxShown shown_;
  int level_ = 1;
};

// A dome of light that closes round the tank and breathes.
class DuelTankEffect::Dome : public Element {
 public:
  explicit Dome(const FxJet& look) : inner_(look.colors.front()), rim_(look.colors[1]) {
    frame_steps(true);
  }

 protected:
  void on_frame(double seconds) override {
    clock_ += seconds;
    redraw();
  }
  void on_draw(Canvas& canvas) override {
    constexpr int POINTS = 40;
    constexpr Vec2 MIDDLE{0, 26}, HALF{70, 54};  // px, from the roof
    constexpr double CLEAR = 0.45;               // share of it through which the tank is seen
    const double breath = 0.5 + 0.5 * std::sin(4 * clock_);
    const auto at = [&](int i, double share) {
      return MIDDLE + Vec2::from_angle(TAU * (i % POINTS) / POINTS) * HALF * share;
    };
    const Color rim = rim_.with_opacity(rim_.a * float(0.75 + 0.25 * breath));
    std::array<Vec2, POINTS + 1> edge;
    for (int i = 0; i < POINTS; ++i) {
      edge[i] = at(i, 1);
      canvas.quad({at(i, CLEAR), at(i + 1, CLEAR), at(i + 1, 1), at(i, 1)},
                  {inner_, inner_, rim, rim});
    }
    edge[POINTS] = edge[0];
    canvas.stroke(edge, rim.lighten(0.5f), 2.5);
    canvas.arc(MIDDLE, 46, 1.13 * PI, 1.42 * PI, 12, Color{}.with_opacity(0.75f), 4);
  }

 private:
  Color inner_, rim_;
  double clock_ = 0;
};

std::unique_ptr<DuelTankEffect> DuelTankEffect::make(std::string_view fx) {
  const FxKind* kind = Fx::find(fx);
  if (!kind || !kind->jet) return nullptr;
  auto effect = std::make_unique<DuelTankEffect>(kind->jet->top);
  if (const FxKind* beneath = Fx::find(kind->jet->with)) effect->add_part(*beneath);
  effect->add_part(*kind);
  effect->steer({});
  return effect;
}

void DuelTankEffect::add_part(const FxKind& kind) {
  if (!kind.jet) return;
  if (kind.flame) {
    fires_.push_back(add<Fire>(kind.flame->element, 0.37 * double(fires_.size() + 1)));
    return;
  }
  const FxJet& jet = *kind.jet;
  if (jet.size == 0) {
    add<Dome>(jet);
    return;
  }
  ParticleLook look{.texture = BaseFx::puff(),
                    .amount = jet.amount,
                    .life = jet.life,
                    .spread = 8,
                    .acceleration = {0, jet.rise},
                    .scale_least = 0.85 * jet.size,
                    .scale_most = jet.size,
                    .grow_to = jet.grow,
                    .glow = jet.glow};
  for (size_t i = 0; i < jet.colors.size(); ++i) {
    look.colors.emplace_back(double(i) / double(std::max<size_t>(jet.colors.size() - 1, 1)),
                             jet.colors[i]);
  }
  Jet& group = jets_.emplace_back(Jet{jet, {}});
  for (int i = 0; i < jet.jets; ++i) {
    group.emitters.push_back(add<Emitter>(look, uint32_t(i + 1))->leaves_behind(true));
  }
}

// Emitters stand in a row across their way: up the screen while the tank stands.
void DuelTankEffect::steer(Vec2 back) {
  const bool moves = back != Vec2{};
  const Vec2 way = moves ? back : Vec2{0, -1}, across = moves ? Vec2{-way.y, way.x} : Vec2{1, 0};
  for (const Jet& jet : jets_) {
    const double speed = jet.look.speed * (moves ? 1 : 0.25);
    for (size_t i = 0; i < jet.emitters.size(); ++i) {
      const double place = double(i) - double(jet.emitters.size() - 1) / 2;
      jet.emitters[i]->position(across * (jet.look.gap * place));
      ParticleLook& look = jet.emitters[i]->look();
      // Together they fill the row, without stripes.
      look.half_extents = Vec2{std::abs(across.x), std::abs(across.y)} * (jet.look.gap / 2);
      look.direction = way.angle() * 180 / PI;
      look.speed_least = 0.8 * speed;
      look.speed_most = speed;
    }
  }
}

void DuelTankEffect::level(int level) {
  for (Fire* fire : fires_) fire->level(std::max(level, 1));
}

}  // namespace kelbrin
