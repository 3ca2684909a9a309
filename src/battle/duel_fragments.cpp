#include "battle/duel_fragments.h"

#include <cmath>

namespace kelbrin::DuelFragments {

namespace {

constexpr double FLASH = 46, FLASH_LIFE = 0.14;  // px, seconds
constexpr int SPIKES = 14, SHARDS = 40, HOT_SHARDS = 14, SPARKS = 16;
constexpr double FLY = 0.45;       // seconds
constexpr double CELL_PX = 45.25;  // of reach
constexpr Vec2 FLAT{1, 0.7};
constexpr Color WHITE{1, 1, 0.92f}, SHARD{0.14f, 0.13f, 0.12f}, SHARD_LIT{0.52f, 0.5f, 0.46f},
    HOT{1, 0.55f, 0.15f}, HOT_LIT{1, 0.85f, 0.5f}, SPARK{1, 0.93f, 0.62f},
    SPARK_TAIL{1, 0.45f, 0.1f, 0};

double dice(double seed, int i) {
  const double h = std::sin(seed * 12.9898 + i * 78.233) * 43758.5453;
  return h - std::floor(h);
}
double ease_out(double x) {
  return 1 - (1 - x) * (1 - x);
}

class Spray {
 public:
  Spray(double age, const Look& look) : age_(age), look_(look), far_(look.reach * CELL_PX) {}

  const Triangles& build() {
    add_flash();
    for (int i = 0; i < SHARDS; ++i) add_shard(i);
    for (int i = 0; i < SPARKS; ++i) add_spark(i);
    return triangles_;
  }

 private:
  uint32_t add(Vec2 at, const Color& color) {
    triangles_.vertices.push_back({float(at.x), float(at.y), NO_PICTURE, 0, color});
    return uint32_t(triangles_.vertices.size() - 1);
  }
  void add_quad(const std::array<Vec2, 4>& corners, const std::array<Color, 4>& colors) {
    const auto first = uint32_t(triangles_.vertices.size());
    for (int i = 0; i < 4; ++i) add(corners[i], colors[i]);
    for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) triangles_.indices.push_back(first + corner);
  }

  void add_flash() {
    const double f = age_ / FLASH_LIFE;
    if (f >= 1) return;
    const double radius = FLASH * look_.caliber * (0.6 + 0.6 * f);
    const Color core = WHITE.with_opacity(float(1 - f * f)), rim = WHITE.with_opacity(0);
    const uint32_t centre = add(look_.at, core);
    for (int i = 0; i < SPIKES; ++i) {
      const bool spike = i % 2 == 0;
      const double length = spike ? 0.75 + 0.6 * dice(look_.seed + 1.7, i) : 0.6;
      const Vec2 way = Vec2::from_angle(look_.seed + TAU * i / SPIKES) * FLAT;
      add(look_.at + way * radius * length, spike ? rim : core);
      triangles_.indices.insert(
          triangles_.indices.end(),
          {centre, centre + 1 + uint32_t(i), centre + 1 + uint32_t((i + 1) % SPIKES)});
    }
  }

  void add_shard(int i) {
    const double h = dice(look_.seed, i), h2 = dice(look_.seed + 7.1, i);
    const double f = age_ / (FLY * (0.6 + 0.6 * h));
    if (f >= 1) return;
    const Vec2 way = Vec2::from_angle(TAU * (i + 0.8 * h) / SHARDS) * FLAT;
    const Vec2 at = look_.at + way * far_ * (0.55 + 0.5 * h2) * ease_out(f);
    const double spin = (2 * h2 - 1) * 24 * age_ + TAU * h;
    const double size = (2 + 2.4 * h) * std::sqrt(look_.caliber) * (1 - 0.4 * f);
    const bool hot = i < HOT_SHARDS;
    const auto opacity = float(1 - f * f);
    const Color body = (hot ? SHARD.mix(HOT, float(clamp01(1 - 1.6 * f))) : SHARD);
    const Color lit = body.mix(hot ? HOT_LIT : SHARD_LIT, float(0.5 + 0.5 * std::sin(2 * spin)));
    const Vec2 along = Vec2::from_angle(spin) * size, side = Vec2{along.y, -along.x} * 0.45;
    const Color dark = body.with_opacity(opacity), bright = lit.with_opacity(opacity);
    add_quad({at - along, at + side, at + along, at - side}, {dark, bright, dark, bright});
  }

  void add_spark(int i) {
    const double h = dice(look_.seed + 3.3, i), h2 = dice(look_.seed + 5.9, i);
    const double f = age_ / (FLY * 0.6 * (0.6 + 0.4 * h));
    if (f >= 1) return;
    const Vec2 way =
        Vec2::from_angle(TAU * (i + 0.6 * h2) / SPARKS) * FLAT * far_ * (0.7 + 0.4 * h);
    const Vec2 head = look_.at + way * ease_out(f);
    const Vec2 tail = look_.at + way * ease_out(std::max(f - 0.15, 0.0));
    const Vec2 along = head == tail ? Vec2{1, 0} : (head - tail).normalized();
    const Vec2 side = Vec2{along.y, -along.x} * (1.3 * look_.caliber / 2);
    const Color bright = SPARK.with_opacity(float(1 - f * f));
    add_quad({tail - side, head - side, head + side, tail + side},
             {SPARK_TAIL, bright, bright, SPARK_TAIL});
  }

  double age_;
  const Look& look_;
  double far_;
  Triangles triangles_;
};

}  // namespace

void draw(Canvas& canvas, double age, const Look& look) {
  Spray spray(age, look);
  canvas.triangles(spray.build());
}

}  // namespace kelbrin::DuelFragments
