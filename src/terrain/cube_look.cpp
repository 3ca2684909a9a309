#include "terrain/cube_look.h"

#include <algorithm>

#include "draw/canvas.h"
#include "kit/dev_mode.h"
#include "terrain/plateau_tier.h"

namespace kelbrin::IsoV2Cubes {

namespace {

Vec2 on_screen(Vec3 point) {
  return IsoV2Math::project({point.x, point.y}, point.z);
}

}  // namespace

Look chosen_look() {
  const DevMode* switches = DevMode::find();
  return switches ? switches->land_look() : Look();
}

void set_part(bool Look::* part, bool on) {
  DevMode* switches = DevMode::find();
  if (!switches) return;
  Look look = switches->land_look();
  look.*part = on;
  switches->set_land_look(look);
}

bool hides(const IsoV2PlateauTier& tier, Vec2 screen, double lift) {
  constexpr double SAMPLES = 16;  // a level
  const double top = tier.top();
  if (lift >= top - 0.01) return false;
  const int steps = std::max(1, int((top - lift) * SAMPLES));
  const CellGrid<int8_t>& heights = tier.cubes().heights;
  for (int s = 1; s <= steps; ++s) {
    const double height = lift + (top - lift) * s / steps;
    if (heights[Cell::of(IsoV2Math::unproject(screen, height))] >= height - 0.001) return true;
  }
  return false;
}

std::vector<std::array<Vec3, 2>> slope_lines(const IsoV2PlateauTier& tier) {
  const CubeModel& cubes = tier.cubes();
  std::vector<std::array<Vec3, 2>> lines;
  for (const TierRamp& ramp : tier.ramps()) {
    const RampNoses noses = ramp_noses(tier, ramp, cubes.heights);
    std::ranges::copy(noses.edges, std::back_inserter(lines));
    // The sides, from each stair down to the next.
    for (auto low = noses.ends.begin(), high = low; low != noses.ends.end(); low = high) {
      if (++high == noses.ends.end()) break;
      for (size_t side = 0; side < 2; ++side) {
        const Vec2 from = high->second[side], to = low->second[side];
        lines.push_back(
            {Vec3{from.x, from.y, double(high->first)}, Vec3{to.x, to.y, double(low->first)}});
      }
    }
  }
  const auto corner_height = [&cubes](Cell corner) {
    int highest = 0;
    for (const Cell cell : CORNER) {
      highest = std::max<int>(highest, cubes.heights[corner - cell]);
    }
    return highest;
  };
  cubes.band.each([&](Cell cell, bool) {
    for (int k = 0; k < 4; ++k) {
      const Cell a = cell + CORNER[k], b = cell + CORNER[(k + 1) % 4];
      const int from = corner_height(a), to = corner_height(b);
      if (from == to && (from == 0 || from == int(tier.top()))) continue;
      lines.push_back({Vec3{double(a.x), double(a.y), double(from)},
                       Vec3{double(b.x), double(b.y), double(to)}});
    }
  });
  return lines;
}

void Mesh2D::quad(const std::array<Vec2, 4>& corners, const Color& color) {
  const auto first = uint32_t(triangles_.vertices.size());
  for (const Vec2 corner : corners) {
    triangles_.vertices.push_back({float(corner.x), float(corner.y), NO_PICTURE, 0, color});
  }
  for (const uint32_t index : {0, 1, 2, 0, 2, 3}) triangles_.indices.push_back(first + index);
}

void Mesh2D::face(const std::array<Vec3, 4>& corners, const Color& color) {
  quad({on_screen(corners[0]), on_screen(corners[1]), on_screen(corners[2]), on_screen(corners[3])},
       color);
}

void Mesh2D::line(Vec3 a, Vec3 b, double width, const Color& color) {
  const Vec2 from = on_screen(a), to = on_screen(b), along = to - from;
  if (along.length() < 0.01) return;
  const Vec2 side = Vec2{along.y, -along.x}.normalized() * (width / 2);
  quad({from - side, to - side, to + side, from + side}, color);
}

void Mesh2D::draw(Canvas& canvas) {
  if (!triangles_.empty()) canvas.mesh(std::make_shared<Mesh>(std::move(triangles_)));
}

}  // namespace kelbrin::IsoV2Cubes
