#include "terrain/cube_audit.h"

#include "core/format.h"
#include "terrain/cube_look.h"
#include "terrain/grid_plateau.h"

namespace kelbrin::IsoV2Cubes {

namespace {

bool whole(double number) {
  return std::abs(number - std::round(number)) <= 0.001;
}

// A ramp in places along and across it, see `TierRamp`.
class RampPlan {
 public:
  RampPlan(const TierRamp& ramp, const CubeModel& cubes) : ramp_(ramp), cubes_(cubes) {}

  std::string line() const {
    const int length = int(std::lround(ramp_.u1 - ramp_.u0)),
              width = int(std::lround(ramp_.v1 - ramp_.v0));
    int beside = 0, inside = 0, way = 0;
    for (int u = 0; u < length; ++u) {
      for (const int v : {-2, -1, width, width + 1}) beside += closed(u, v);
      for (const int v : {0, 1, width - 2, width - 1}) inside += closed(u, v);
    }
    for (int v = 0; v < width; ++v) way += !closed(length / 2, v);
    return fill("%s %s: %d × %d, stairs %s, closed beside %d, inside %d, way %d",
                {std::string(1, ramp_.letter), ramp_.internal ? "inner" : "outer", length, width,
                 stairs(length, width / 2), beside, inside, way});
  }

 private:
  Cell cell(int u, int v) const {
    return Cell::of(ramp_.dir * (ramp_.u0 + u + 0.5) + ramp_.perp * (ramp_.v0 + v + 0.5));
  }
  bool closed(int u, int v) const { return cubes_.zones[cell(u, v)].closes(); }

  // How long each of them is, from the top.
  std::string stairs(int length, int middle) const {
    std::string runs;
    int run = 0;
    for (int u = 0; u < length; ++u) {
      ++run;
      const bool last =
          u + 1 == length || cubes_.heights[cell(u + 1, middle)] != cubes_.heights[cell(u, middle)];
      if (!last) continue;
      runs += (runs.empty() ? "" : ",") + std::to_string(run);
      run = 0;
    }
    return runs;
  }

  const TierRamp& ramp_;
  const CubeModel& cubes_;
};

}  // namespace

Audit audit(const IsoV2GridPlateau& plateau) {
  Audit result;
  const auto check = [&result](Vec3 point) {
    ++result.points;
    if (whole(point.x) && whole(point.y) && whole(point.z)) return;
    if (result.bad++ == 0) {
      result.first_bad = fill("%.3f, %.3f at %.3f", {point.x, point.y, point.z});
    }
  };
  for (const IsoV2PlateauTier& tier : plateau.tiers()) {
    tier.cubes().heights.each([&](Cell cell, int8_t height) {
      for (const Cell corner : CORNER) {
        check({double(cell.x + corner.x), double(cell.y + corner.y), double(height)});
      }
    });
    for (const auto& line : slope_lines(tier)) {
      for (const Vec3 end : line) check(end);
    }
  }
  return result;
}

std::vector<std::string> ramp_report(const IsoV2GridPlateau& plateau) {
  std::vector<std::string> lines;
  for (const IsoV2PlateauTier& tier : plateau.tiers()) {
    for (const TierRamp& ramp : tier.ramps()) {
      if (!ramp.bounded()) continue;
      lines.push_back(std::to_string(tier.level()) + RampPlan(ramp, tier.cubes()).line());
    }
  }
  return lines;
}

}  // namespace kelbrin::IsoV2Cubes
