// Ground and woods at dusk, the same for every fight.
#include "pages/replay_ground.h"

#include <algorithm>
#include <vector>

#include "core/random.h"
#include "fields/prop_art.h"
#include "kit/tile_ground.h"

namespace kelbrin {

namespace {

constexpr uint64_t SEED = 7;

double distance_to_way(Vec2 point, Vec2 from, Vec2 to) {
  const Vec2 way = to - from;
  const double along = clamp01((point - from).dot(way) / std::max(way.dot(way), 1.0));
  return point.distance(from + way * along);
}

// Darker far away, with patches of grass and trodden earth.
void draw_soil(Canvas& canvas, Vec2 size, Vec2 ours, Vec2 theirs, Random& random) {
  constexpr Color FAR{0.17f, 0.21f, 0.11f}, NEAR{0.31f, 0.35f, 0.17f};
  constexpr Color GRASS{0.34f, 0.42f, 0.17f, 0.3f}, EARTH{0.42f, 0.33f, 0.2f, 0.34f};
  canvas.quad({Vec2{}, {size.x, 0}, size, {0, size.y}}, {FAR, FAR, NEAR, NEAR});
  const auto patch = [&](Vec2 at, double reach, const Color& color) {
    canvas.set_transform(Transform::move(at) * Transform::scale({reach, reach * 0.45}));
    draw_glow(canvas, {}, 1, color);
  };
  for (int i = 0; i < 44; ++i) {
    patch({random.between(0, size.x), random.between(0, size.y)}, random.between(60, 190), GRASS);
  }
  for (int i = 0; i < 26; ++i) {
    const Vec2 off{random.between(-90, 90), random.between(-50, 50)};
    patch(ours.lerp(theirs, random.between(-0.2, 1.2)) + off, random.between(70, 150), EARTH);
  }
  canvas.reset_transform();
}

void draw_woods(Canvas& canvas, Vec2 size, Vec2 ours, Vec2 theirs, Random& random) {
  struct Kind {
    std::string_view group;
    int count;
    double clearance;  // from the way between the armies, view units
  };
  constexpr Kind KINDS[] = {{"trees", 60, 330}, {"crags", 3, 420}, {"rocks", 12, 230}};
  constexpr Color DUSK{0.78f, 0.8f, 0.72f};
  constexpr double ZOOM = 1.5, BEYOND = 60;  // trees at the edges are cut by them
  struct Standing {
    Vec2 at;
    std::string_view name;
  };
  std::vector<Standing> all;
  for (const Kind& kind : KINDS) {
    const std::vector<std::string_view> names = IsoV2Art::names(kind.group);
    for (int i = 0; i < kind.count && !names.empty(); ++i) {
      const Vec2 at{random.between(-BEYOND, size.x + BEYOND),
                    random.between(0, size.y + 2 * BEYOND)};
      const std::string_view name = names[random.below(std::ssize(names))];
      if (distance_to_way(at, ours, theirs) > kind.clearance) all.push_back({at, name});
    }
  }
  std::ranges::stable_sort(all, {}, [](const Standing& one) { return one.at.y; });
  for (const Standing& one : all) {
    const IsoV2Art::Prop& prop = *IsoV2Art::find(one.name);
    const TextureRef picture = IsoV2Art::texture(one.name);
    if (!picture) continue;
    const double scale = prop.scale * ZOOM;
    const Vec2 corner = one.at - prop.anchor * scale, extent = picture->size() * scale;
    canvas.picture(picture, Rect{corner.x, corner.y, extent.x, extent.y}, DUSK);
  }
}

}  // namespace

void draw_replay_ground(Canvas& canvas, Vec2 size, Vec2 ours, Vec2 theirs) {
  Random random(SEED);
  draw_soil(canvas, size, ours, theirs, random);
  draw_woods(canvas, size, ours, theirs, random);
}

}  // namespace kelbrin
