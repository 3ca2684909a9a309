#include "base/base_fx.h"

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

// Different for every effect, so that equal ones do not run in step.
double random_start(const Element& effect, double most) {
  return double(effect.serial() * 2654435761u % 4096) / 4096 * most;
}

std::vector<std::pair<double, Color>> plume(const Color& color) {
  return {{0, color.with_opacity(0)},
          {0.15, color},
          {0.6, color.with_opacity(0.6f * color.a)},
          {1, color.with_opacity(0)}};
}

ParticleLook smoke(const Color& color, double size) {
  return {.texture = puff(),
          .amount = 10,
          .life = 3.2,
          .ahead = 3,
          .direction = std::atan2(-1, 0.35) * 180 / PI,
          .spread = 12,
          .speed_least = 14,
          .speed_most = 22,
          .acceleration = {6, -4},
          .scale_least = 0.22 * size,
          .scale_most = 0.32 * size,
          .grow_from = 0.5,
          .grow_to = 1.8,
          .colors = plume(color)};
}

ParticleLook dust() {
  ParticleLook look = smoke({0.66f, 0.58f, 0.45f, 0.5f}, 1.2);
  look.amount = 14;
  look.life = 1.8;
  look.direction = -90;
  look.spread = 70;
  look.half_extents = {40, 10};
  return look;
}

ParticleLook flame() {
  return {.texture = puff(),
          .amount = 14,
          .life = 0.7,
          .ahead = 1,
          .direction = std::atan2(-1, 0.15) * 180 / PI,
          .spread = 10,
          .speed_least = 18,
          .speed_most = 30,
          .acceleration = {4, -30},
          .scale_least = 0.12,
          .scale_most = 0.2,
          .colors = {{0, {1, 0.95f, 0.6f, 1}},
                     {0.4, {1, 0.55f, 0.15f, 0.9f}},
                     {1, {0.4f, 0.1f, 0.05f, 0}}},
          .glow = true};
}

// A light that shines, blinks or breathes by changing its own opacity: nothing is drawn anew.
class Light : public Element {
 public:
  enum class Way : uint8_t { STEADY, BLINKS, BREATHES };
  Light(const Color& color, double size, Way way) : color_(color), size_(size), way_(way) {
    clock_ = random_start(*this, 5);
    frame_steps(way != Way::STEADY);
    steps_when_seen(true);
  }

 protected:
  void on_draw(Canvas& canvas) override {
    canvas.set_glow(true);
    canvas.picture(dot(), Rect::around({}, dot()->size() * size_), color_);
  }
  void on_frame(double seconds) override {
    constexpr double PERIOD = 1.1;
    clock_ += seconds;
    if (way_ == Way::BLINKS) {
      own_tint(Color{}.with_opacity(std::fmod(clock_, PERIOD) < 0.45 * PERIOD ? 1 : 0.12f));
    } else {
      const double breath = 0.45 + 0.25 * std::sin(2.1 * clock_) + 0.1 * std::sin(7.3 * clock_);
      own_tint(Color{}.with_opacity(float(breath)));
    }
  }

 private:
  Color color_;
  double size_, clock_;
  Way way_;
};

// A small blue light with a bolt that strikes now and then.
class Spark : public Element {
 public:
  Spark() : random_(uint32_t(serial() * 2654435761u) | 1) {
    frame_steps(true);
    steps_when_seen(true);
  }

 protected:
  void on_frame(double seconds) override {
    clock_ += seconds;
    bolt_life_ -= seconds;
    if (clock_ >= next_) strike();
    redraw();
  }
  void on_draw(Canvas& canvas) override {
    canvas.set_glow(true);
    canvas.disc({}, 5, {0.55f, 0.75f, 1, float(0.35 + 0.2 * std::sin(20 * clock_))});
    if (bolt_life_ <= 0) return;
    canvas.stroke(bolt_, {0.5f, 0.7f, 1, 0.5f}, 5);
    canvas.stroke(bolt_, {0.92f, 0.97f, 1, 1}, 2);
  }

 private:
  double random(double from, double to) {
    random_ = random_ * 1664525 + 1013904223;
    return lerp(from, to, double(random_ >> 8) / double(1 << 24));
  }
  void strike() {
    clock_ = 0;
    next_ = 0.35 + random(0, 1.4);
    bolt_life_ = 0.16;
    const Vec2 way = Vec2::from_angle(random(0.2, PI - 0.2));
    for (size_t i = 1; i < bolt_.size(); ++i) {
      const double length = random(5, 11), x = random(-6, 6), y = random(-3, 4);
      bolt_[i] = bolt_[i - 1] + way * length + Vec2{x, y};
    }
  }

  std::array<Vec2, 7> bolt_;
  double clock_ = 0, next_ = 0.4, bolt_life_ = 0;
  uint32_t random_;
};

std::unique_ptr<Element> particles(ParticleLook look) {
  static uint32_t seed = 0;
  return std::make_unique<Emitter>(std::move(look), ++seed);
}

std::unique_ptr<Element> make_kind(std::string_view kind, std::string_view color) {
  constexpr Color RED{1, 0.18f, 0.12f}, WARM{1, 0.78f, 0.35f};
  constexpr Color BLUE{0.45f, 0.72f, 1}, ORANGE{1, 0.55f, 0.2f};
  if (kind == "smoke") return particles(smoke({0.32f, 0.31f, 0.3f, 0.55f}, 1));
  if (kind == "steam") return particles(smoke({0.92f, 0.93f, 0.95f, 0.5f}, 1.6));
  if (kind == "flame") return particles(flame());
  if (kind == "dust") return particles(dust());
  if (kind == "beacon") return std::make_unique<Light>(RED, 0.55, Light::Way::BLINKS);
  if (kind == "lamp") return std::make_unique<Light>(WARM, 0.55, Light::Way::STEADY);
  if (kind == "glow") {
    return std::make_unique<Light>(color == "blue" ? BLUE : ORANGE, 1.6, Light::Way::BREATHES);
  }
  if (kind == "spark") return std::make_unique<Spark>();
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

std::unique_ptr<Element> make(std::string_view kind, Vec2 at, std::string_view color) {
  auto effect = make_kind(kind, color);
  if (effect) effect->position(at);
  return effect;
}

}  // namespace kelbrin::BaseFx
