/*
 * Turns a building's picture into places and sizes for its fires. The picture is sampled into a
 * coarse grid, which yields both the width that scales the sizes and the places deep enough inside
 * the outline. Groups are then laid one after another: a centre far from the earlier centres, then
 * smaller fires around it. The ring around a fallen footprint needs no picture and is worked out
 * from its sides alone. Both draw from a generator started with the grain, so a changed order of
 * draws moves the fires.
 */
#include "battle/world3d_fire.h"

#include <algorithm>
#include <cmath>

#include "core/random.h"
#include "duel/world3d_objects.h"

namespace kelbrin::World3dFire {

namespace {

constexpr int STEP = 4;              // px between two looks at the picture
constexpr int INSET = 2;             // steps that a place lies inside the outline
constexpr double USUAL_WIDTH = 188;  // px, of a building whose fires have their plain sizes
constexpr double LEAST_SMOKE = 60;   // px, at that width
constexpr double SPREAD = 0.7, FAR = 0.8;

struct Pattern {
  std::vector<std::vector<double>> groups;  // sizes; the first is the group's centre
  double low;                               // share of the height, from the top, that stays free
};
// Look serves as the index, so the damaged pattern must stay before that of the ruins.
const Pattern PATTERNS[] = {{{{110, 44, 38}, {72, 64, 34}, {30}}, 0.15},
                            {{{70, 34, 30}, {52, 28}}, 0.45}};

// What of a picture is opaque, every few px.
class Mask {
 public:
  Mask(const Texture& sheet, const Rect& region)
      : width_(int(region.w) / STEP), height_(int(region.h) / STEP) {
    bits_.reserve(size_t(width_) * height_);
    for (int y = 0; y < height_; ++y) {
      for (int x = 0; x < width_; ++x) {
        const bool solid = sheet.opaque_at(region.position() + Vec2{x + 0.5, y + 0.5} * STEP);
        bits_.push_back(solid);
        if (!solid) continue;
        left_ = std::min(left_, x);
        right_ = std::max(right_, x);
        top_ = std::min(top_, y);
        bottom_ = std::max(bottom_, y);
      }
    }
  }
  // Both end columns count: 3 to 12 are ten steps, 40 px. Without an opaque sample right_ stays at
  // -1 and the width is 0.
  double opaque_width() const { return right_ < left_ ? 0 : (right_ - left_ + 1) * STEP; }

  std::vector<Vec2> places(double low) const {
    std::vector<Vec2> found;
    // With top_ 10, bottom_ 50 and low 0.45 the search begins at row 28. The limits of both loops
    // also keep every at() below inside the grid.
    for (int y = top_ + int((bottom_ - top_) * low); y <= bottom_ - INSET; ++y) {
      for (int x = INSET; x < width_ - INSET; ++x) {
        if (at(x, y) && at(x - INSET, y) && at(x + INSET, y) && at(x, y + INSET)) {
          found.push_back(Vec2{x + 0.5, y + 0.5} * STEP);
        }
      }
    }
    return found;
  }

 private:
  bool at(int x, int y) const { return bits_[size_t(y) * width_ + x]; }
  int width_, height_;
  int left_ = 1 << 20, top_ = 1 << 20, right_ = -1, bottom_ = -1;
  std::vector<bool> bits_;
};

// The list must not be empty; fires() sees to that before each call.
Vec2 any(const std::vector<Vec2>& places, Random& random) {
  return places[size_t(random.below(int64_t(places.size())))];
}

// A new group keeps away from those before it.
Vec2 new_centre(const std::vector<Vec2>& places, const std::vector<Vec2>& centres, Random& random) {
  if (centres.empty()) return any(places, random);
  const auto gap = [&](Vec2 place) {
    double least = 1e9;
    for (const Vec2 centre : centres) least = std::min(least, centre.distance(place));
    return least;
  };
  double largest = 0;
  for (const Vec2 place : places) largest = std::max(largest, gap(place));
  std::vector<Vec2> far;
  // The farthest place always passes its own limit, so there is something to choose from. If it
  // lies 100 px away, all places from 80 px on take part.
  std::ranges::copy_if(places, std::back_inserter(far),
                       [&](Vec2 place) { return gap(place) >= FAR * largest; });
  return any(far, random);
}

}  // namespace

std::optional<Look> look(std::string_view object, int stage, bool burning) {
  const World3dObjects::Template& kind = World3dObjects::of(object);
  if (kind.stages.empty() || !kind.fire || (stage == 0 && !burning)) return {};
  // With three stages listed, 1 and 2 are damage and 3 is ruins.
  return stage >= int(kind.stages.size()) ? Look::RUINS : Look::DAMAGED;
}

Fires fires(const Texture& sheet, const AtlasFrame& frame, Look look, uint32_t grain) {
  const Pattern& pattern = PATTERNS[size_t(look)];
  const Mask mask(sheet, frame.region);
  // A picture 94 px wide would give 0.5 and is held at 0.6.
  const double size = std::clamp(mask.opaque_width() / USUAL_WIDTH, 0.6, 1.4);
  Fires result{.least_smoke = LEAST_SMOKE * size};
  const std::vector<Vec2> places =
      mask.opaque_width() > 0 ? mask.places(pattern.low) : std::vector<Vec2>{};
  if (places.empty()) return result;
  Random random(grain);
  std::vector<Vec2> centres;
  for (const std::vector<double>& group : pattern.groups) {
    const Vec2 centre = new_centre(places, centres, random);
    centres.push_back(centre);
    result.spots.push_back({centre, group[0] * size});
    // A centre of 110 at plain size reaches 77 px; its smaller fires lie between 19.25 and 77 px
    // away.
    const double reach = group[0] * size * SPREAD;
    std::vector<Vec2> near;
    std::ranges::copy_if(places, std::back_inserter(near), [&](Vec2 place) {
      const double gap = place.distance(centre);
      return gap >= 0.25 * reach && gap <= reach;
    });
    for (size_t i = 1; i < group.size(); ++i) {
      result.spots.push_back({near.empty() ? centre : any(near, random), group[i] * size});
    }
  }
  return result;
}

std::vector<FireSpot> scatter(Vec2 footprint, uint32_t grain) {
  constexpr double SIZES[] = {64, 52, 46, 40, 36, 30, 28};
  Random random(grain);
  const double size = std::clamp(std::max(footprint.x, footprint.y) / 4, 0.7, 1.3);
  std::vector<FireSpot> spots;
  for (size_t i = 0; i < std::size(SIZES); ++i) {
    // Each fire strays at most 0.3 of its slice, so neighbours keep their order and at least 0.4
    // of a slice between them.
    const double turn = TAU * (double(i) + random.between(-0.3, 0.3)) / std::size(SIZES);
    const double beyond = random.between(0.45, 0.85);
    const Vec2 half = footprint / 2;
    // Half the footprint is its centre. For 4 by 2 cells and 0.5 beyond, the ring is an ellipse
    // with radii 2.5 and 1.5.
    spots.push_back(
        {half + Vec2::from_angle(turn) * (half + Vec2{beyond, beyond}), SIZES[i] * size});
  }
  return spots;
}

}  // namespace kelbrin::World3dFire
