#include "fields/base_fx.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "core/value.h"
#include "draw/canvas.h"
#include "engine/emitter.h"

namespace kelbrin::BaseFx {

namespace {

// White with an opacity that runs through the stops from the centre to the rim.
TextureRef radial(int side, std::span<const std::pair<double, double>> stops) {
  Pixels pixels(side, side);
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) {
      const double from_centre = Vec2{x + 0.5, y + 0.5}.distance({side / 2.0, side / 2.0});
      const double at = std::min(from_centre / (side / 2.0), 1.0);
      size_t i = 1;
      while (i + 1 < stops.size() && stops[i].first < at) ++i;
      const auto [from, a] = stops[i - 1];
      const auto [to, b] = stops[i];
      const double opacity = lerp(a, b, (at - from) / (to - from));
      pixels.set(x, y, {255, 255, 255, uint8_t(std::lround(opacity * 255))});
    }
  }
  return Texture::from_pixels(pixels);
}

constexpr double CELL = 64;
constexpr int VARIANTS = 4;

const TextureRef& sheet() {
  static const TextureRef loaded = Texture::load("base/fx.png");
  return loaded;
}
constexpr Rect cell(Picture picture) {
  const int number = int(picture);
  return {number == int(Picture::GLINT) ? CELL : 0, std::min(number, 2) * CELL, CELL, CELL};
}

// Different for every effect, so that equal ones do not run in step.
double random_start(const Element& effect, double most) {
  return double(effect.serial() * 2654435761u % 4096) / 4096 * most;
}

// ── Plumes ──────────────────────────────────────────────────────────────────────────────────────

struct Plume {
  std::string_view kind;
  Picture picture;
  int amount;
  double life;
  Vec2 direction;
  double spread;
  std::array<double, 2> speed;  // from least to most
  Vec2 pull;
  std::array<double, 2> scale, grow;
  Vec2 half_extents;
  uint32_t young, old;  // colours at birth and at death
  float opacity;
};

// clang-format off
constexpr Plume PLUMES[] = {
    // kind    picture         no life  direction   spread speed     pull      scale         grow         from      young     old       opacity
    {"smoke", Picture::CLOUD, 10, 3.2, {0.35, -1}, 12, {14, 22}, {6, -4},  {0.30, 0.40}, {0.60, 1.90}, {},      0xB4BCC3, 0xD9DEE2, 0.95f},
    {"soot",  Picture::CLOUD,  8, 2.5, {0.30, -1}, 16, {22, 34}, {8, -4},  {0.54, 0.74}, {0.55, 1.75}, {3, 2},  0x565D66, 0xB4BAC0, 0.95f},
    {"steam", Picture::CLOUD,  8, 2.6, {0.15, -1}, 14, {16, 24}, {5, -5},  {0.50, 0.66}, {0.75, 1.80}, {7, 2},  0xFFFFFF, 0xFFFFFF, 0.80f},
    {"dust",  Picture::CLOUD, 12, 1.8, {0, -1},    70, { 8, 16}, {5, -3},  {0.34, 0.50}, {0.50, 1.70}, {34, 8}, 0xCDAF80, 0xE2CFA8, 0.80f},
    {"flame", Picture::FLAME,  5, 0.6, {0.10, -1}, 10, {12, 20}, {4, -24}, {0.26, 0.36}, {1.00, 0.35}, {2, 1},  0xFFFFFF, 0xFFC08A, 0.95f},
};
constexpr Plume HOT_DROPS =
    {"",      Picture::GLINT, 14, 0.5, {0.20, -1}, 75, {30, 75}, {0, 240}, {0.08, 0.16}, {1.00, 0.40}, {},      0xFFF6DC, 0xFF9A3C, 1.00f};
// clang-format on

uint32_t next_seed() {
  static uint32_t seed = 0;
  return ++seed;
}

ParticleLook look_of(const Plume& plume) {
  const Color young = Color::rgb(plume.young), old = Color::rgb(plume.old);
  const bool burns = plume.picture != Picture::CLOUD;
  ParticleLook look{.texture = sheet() ? sheet() : puff(),
                    .region = sheet() ? cell(plume.picture) : Rect{},
                    .variants = sheet() && plume.picture < Picture::HALO ? VARIANTS : 1,
                    .amount = plume.amount,
                    .life = plume.life,
                    .ahead = plume.life,
                    .direction = std::atan2(plume.direction.y, plume.direction.x) * 180 / PI,
                    .spread = plume.spread,
                    .speed_least = plume.speed[0],
                    .speed_most = plume.speed[1],
                    .acceleration = plume.pull,
                    .scale_least = plume.scale[0],
                    .scale_most = plume.scale[1],
                    .grow_from = plume.grow[0],
                    .grow_to = plume.grow[1],
                    .half_extents = plume.half_extents};
  look.colors = {{0, young.with_opacity(0)},
                 {burns ? 0.1 : 0.07, young.with_opacity(plume.opacity)},
                 {0.6, young.mix(old, 0.7f).with_opacity(plume.opacity * (burns ? 1 : 0.55f))},
                 {1, old.with_opacity(0)}};
  return look;
}

// ── Lights ──────────────────────────────────────────────────────────────────────────────────────

struct Glow {
  std::string_view kind, color;
  uint32_t light;
  double radius;
  float cover;  // share that covers instead of adding light: keeps red red on grass and on white
  // Opacity: steady, plus a slow breath and a quick flicker; or on for a share of a period.
  float steady, breath, flicker;
  double period;
};

// clang-format off
constexpr Glow GLOWS[] = {
    // kind    colour  light   radius cover  steady breath flicker period
    {"lamp",   "",     0xFFC46A, 15, 0,     0.85f, 0,     0,     0},
    {"beacon", "",     0xFF2818, 20, 0.75f, 1,     0,     0,     1.1},
    {"glow",   "blue", 0x4FB0FF, 30, 0,     0.55f, 0.25f, 0,     0},
    {"glow",   "",     0xFF8A30, 28, 0.25f, 0.60f, 0.14f, 0.12f, 0},
};
constexpr Glow FIRE_LIGHT =
    {"",       "",     0xFF9A3C, 24, 0,     0.50f, 0.06f, 0.14f, 0};
constexpr Glow WELD_LIGHT =
    {"",       "",     0xBFE2FF, 26, 0,     0.70f, 0,     0.30f, 0};
// clang-format on

// Changes its own opacity: nothing is drawn anew.
class Light : public Element {
 public:
  explicit Light(const Glow& glow) : glow_(glow), clock_(random_start(*this, 5)) {
    frame_steps(glow.flicker > 0 || glow.breath > 0 || glow.period > 0);
    steps_when_seen(true);
    own_tint(Color{}.with_opacity(glow.steady));
  }

 protected:
  void on_draw(Canvas& canvas) override {
    const Color light = Color::rgb(glow_.light);
    if (glow_.cover > 0)
      draw(canvas, Picture::HALO, {}, 2 * glow_.radius, light.with_opacity(glow_.cover));
    canvas.set_glow(true);
    draw(canvas, Picture::HALO, {}, 2 * glow_.radius, light);
  }
  void on_frame(double seconds) override {
    clock_ += seconds;
    own_tint(Color{}.with_opacity(glow_.period > 0 ? blink() : burn()));
  }

 private:
  // Lit for 45 % of the period: quickly bright, slower dark, never quite out.
  float blink() const {
    const double at = std::fmod(clock_, glow_.period);
    const double lit = std::min(at / 0.08, 1.0);
    const double gone = clamp01((at - 0.45 * glow_.period) / 0.22);
    return float(0.12 + 0.88 * lit * (1 - gone) * (1 - gone));
  }
  float burn() const {
    return glow_.steady + glow_.breath * float(std::sin(2.1 * clock_)) +
           glow_.flicker * float(std::sin(7.3 * clock_) * std::sin(11.9 * clock_));
  }

  const Glow& glow_;
  double clock_;
};

// Welding: a blue light that comes and goes, and hot drops that fall from it.
class Weld : public Emitter {
 public:
  Weld() : Emitter(look_of(HOT_DROPS), next_seed()) {
    clock_ = random_start(*this, 5);
    light_ = add<Light>(WELD_LIGHT);
  }

 protected:
  void on_frame(double seconds) override {
    clock_ += seconds;
    const bool works = std::fmod(clock_, 3.1) < 1.3 && std::fmod(clock_, 0.5) < 0.4;
    emitting(works);
    light_->visible(works);
    Emitter::on_frame(seconds);
  }

 private:
  Light* light_;
  double clock_;
};

// ── Spark ───────────────────────────────────────────────────────────────────────────────────────

// Nothing most of the time; now and then three forked bolts that change their shape once.
class Spark : public Element {
 public:
  Spark() : random_(uint32_t(serial() * 2654435761u) | 1) {
    frame_steps(true);
    steps_when_seen(true);
  }

 protected:
  void on_frame(double seconds) override {
    clock_ += seconds;
    if (clock_ >= next_ + LIFE) {
      clock_ = 0;
      next_ = random(0.35, 1.75);
    }
    const int shape = clock_ < next_ ? 0 : clock_ < next_ + LIFE / 2 ? 1 : 2;
    if (shape != shape_) redraw();
    shape_ = shape;
    if (shape) own_tint(Color{}.with_opacity(float(clamp01((next_ + LIFE - clock_) / 0.08))));
  }
  void on_draw(Canvas& canvas) override {
    if (!shape_) return;
    canvas.set_glow(true);
    draw(canvas, Picture::HALO, {}, 92, {0.5f, 0.75f, 1});
    const double first = random(0, 2 * PI);
    for (int i = 0; i < 3; ++i) bolt(canvas, first + i * 2 * PI / 3 + random(-0.5, 0.5));
  }

 private:
  static constexpr double LIFE = 0.22;

  double random(double from, double to) {
    random_ = random_ * 1664525 + 1013904223;
    return lerp(from, to, double(random_ >> 8) / double(1 << 24));
  }
  void bolt(Canvas& canvas, double angle) {
    const Vec2 way = Vec2::from_angle(angle), side{-way.y, way.x};
    std::array<Vec2, 6> line;
    for (size_t i = 0; i < line.size(); ++i) {
      const double away = 9 + double(i) * random(5, 7.5), bend = (i % 2 ? 1 : -1) * random(1.5, 5);
      line[i] = way * away + side * (i ? bend : 0);
    }
    const Vec2 fork[] = {line[2], line[2] + way * 8 + side * random(-11, 11)};
    constexpr Color AROUND{0.30f, 0.58f, 1, 0.55f}, CORE{0.92f, 0.97f, 1};
    canvas.stroke(line, AROUND, 4.5);
    canvas.stroke(fork, AROUND, 3);
    canvas.stroke(line, CORE, 1.6);
    canvas.stroke(fork, CORE, 1.1);
  }

  double clock_ = 0, next_ = 0.4;
  int shape_ = 0;
  uint32_t random_;
};

std::unique_ptr<Element> make_kind(std::string_view kind, std::string_view color) {
  if (kind == "spark" && color == "amber") return std::make_unique<Weld>();
  if (kind == "spark") return std::make_unique<Spark>();
  for (const Plume& plume : PLUMES) {
    if (plume.kind != kind) continue;
    auto made = std::make_unique<Emitter>(look_of(plume), next_seed());
    if (kind == "flame") made->add<Light>(FIRE_LIGHT)->position({0, -4});
    return made;
  }
  for (const Glow& glow : GLOWS) {
    if (glow.kind == kind && (glow.color.empty() || glow.color == color))
      return std::make_unique<Light>(glow);
  }
  return nullptr;
}

}  // namespace

const TextureRef& puff() {
  static const TextureRef made =
      radial(64, std::array<std::pair<double, double>, 3>{{{0, 0.85}, {0.5, 0.45}, {1, 0}}});
  return made;
}

const TextureRef& dot() {
  static const TextureRef made =
      radial(32, std::array<std::pair<double, double>, 3>{{{0, 1}, {0.25, 0.9}, {1, 0}}});
  return made;
}

void draw(Canvas& canvas, Picture picture, Vec2 centre, double side, const Color& color,
          int variant) {
  const Rect place = Rect::around(centre, {side, side});
  if (sheet()) {
    canvas.picture(sheet(), place, cell(picture).moved({CELL * (variant % VARIANTS), 0}), color);
  } else {
    canvas.picture(dot(), place, color);
  }
}

std::unique_ptr<Element> make(std::string_view kind, Vec2 at, std::string_view color) {
  auto effect = make_kind(kind, color);
  if (effect) effect->position(at);
  return effect;
}

}  // namespace kelbrin::BaseFx
