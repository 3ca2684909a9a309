/*
 * Turns the courses of roads into closely spaced points, finds where they cross water, and makes
 * meshes, a distance map and deck heights from them. The constructor shapes the roads first, then
 * bridges as ranges of their points, then the grids painted from both. After that earth() and
 * bridges() build a new mesh at each call, while away() and deck_over() only look values up.
 * Lengths along a road are counted as points times STEP, though their true spacing varies a
 * little.
 */
#include "world/relief_roads.h"

#include <algorithm>
#include <array>

#include "game/rules/world_relief.h"
#include "world/ground_mesh.h"
#include "world/relief_land.h"

namespace kelbrin {

namespace {

constexpr double STEP = 0.5;     // cells from point to point
constexpr double MOST_AWAY = 2;  // cells from a road that the map tells
constexpr double DECK_RISE = 0.62, DECK_THICK = 0.26, RAMP = 1.5;

// Bends softly through all points of a course.
std::vector<Vec2> bent_way(const std::vector<Vec2>& course) {
  std::vector<Vec2> way;
  const auto at = [&course](int i) {
    return course[size_t(std::clamp(i, 0, int(course.size()) - 1))];
  };
  for (int i = 0; i + 1 < int(course.size()); ++i) {
    // A Catmull-Rom curve from b to c, with the outer point repeated at the ends of the course.
    // Point c is left to the next piece: 3.2 cells make 6 parts of about 0.53.
    const Vec2 a = at(i - 1), b = at(i), c = at(i + 1), d = at(i + 2);
    const int parts = std::max(1, int(std::lround(b.distance(c) / STEP)));
    for (int k = 0; k < parts; ++k) {
      const double t = double(k) / parts;
      way.push_back((b * 2 + (c - a) * t + (a * 2 - b * 5 + c * 4 - d) * (t * t) +
                     (b * 3 - a - c * 3 + d) * (t * t * t)) *
                    0.5);
    }
  }
  way.push_back(course.back());
  return way;
}

// Nobody builds a bridge for the last few steps of a road.
void end_before_water(std::vector<Vec2>& way, const ReliefLand& land) {
  constexpr size_t WORTH_IT = 10;  // points
  // Each round drops a short dry end and the water before it, back to a point 0.9 cells inland,
  // then looks again, as that bank may be just as short. At least one point goes each time, so it
  // ends, perhaps with an empty way.
  while (!way.empty()) {
    size_t dry = 0;  // points in a row at the end
    while (dry < way.size() && land.shore(way[way.size() - 1 - dry]) < -0.3) ++dry;
    if (dry >= WORTH_IT || dry == way.size()) return;
    way.resize(way.size() - dry);
    while (!way.empty() && land.shore(way.back()) > -0.9) way.pop_back();
  }
}

bool is_dry(Vec2 from, Vec2 to, const ReliefLand& land) {
  const int steps = int(from.distance(to) / STEP);
  for (int i = 0; i <= steps; ++i) {
    // Under half a cell there are no steps: only the start is tested, and the divisor must not be
    // 0.
    if (land.shore(from.lerp(to, double(i) / std::max(steps, 1))) > -0.5) return false;
  }
  return true;
}

// It leads somewhere: to a site nearby, or straight on over the edge of the map.
void lead_on(std::vector<Vec2>& way, const ReliefLand& land) {
  constexpr double FARTHEST = 14, PAST_EDGE = 3;  // cells
  constexpr Rect MAP{0, 0, WorldMap::SIZE, WorldMap::SIZE};
  // The direction needs a way of at least two points.
  const Vec2 end = way.back(), along = (end - way[way.size() - 2]).normalized();
  double least = FARTHEST;
  Vec2 target = end;
  // A place wins if it is ahead, nearer than the best so far and reached over dry land. If none
  // is, the target stays the old end.
  const auto offer = [&](Vec2 place) {
    const Vec2 there = place - end;
    const bool ahead = there.dot(along) > 0;
    if (!ahead || there.length() >= least || !is_dry(end, place, land)) return;
    least = there.length();
    target = place;
  };
  for (const WorldSite& site : WorldMap::sites()) offer(site.cell.centre());
  Vec2 edge = end;
  while (MAP.contains(edge)) edge += along * STEP;
  offer(edge);
  // A site is met exactly, the edge is passed. A way that already ends off the map gets here too,
  // since its edge is its end.
  if (target == edge) target += along * PAST_EDGE;
  // It turns off softly, and never beyond its old end.
  constexpr size_t TURN = 8;  // points
  // One point at least stays to start from: 20 points become 12, 5 become 1. A quadratic curve
  // leads from there to the target, with the old end as its control point.
  way.resize(std::max(way.size() - std::min(way.size(), TURN), size_t(1)));
  const Vec2 from = way.back();
  const int parts = int(std::lround((from.distance(end) + end.distance(target)) / STEP));
  for (int i = 1; i <= parts; ++i) {
    const double t = double(i) / parts;
    way.push_back(from.lerp(end, t).lerp(end.lerp(target, t), t));
  }
}

}  // namespace

Vec2 ReliefRoads::Road::side(size_t i) const {
  // Measured between both neighbours, so that edges bend evenly; an end uses the one it has. A way
  // along (1, 0) gives (0, 1).
  const Vec2 way = points[std::min(i + 1, points.size() - 1)] - points[i > 0 ? i - 1 : 0];
  return Vec2{-way.y, way.x}.normalized();
}

double ReliefRoads::Bridge::rise(size_t i) const {
  // The point has to lie from first to last, as unsigned differences wrap. The ramp is done 3
  // points from an end: 3 * 0.5 / 1.5 = 1.
  const double from_end = double(std::min(i - first, last - i)) * STEP;
  return 0.04 + DECK_RISE * soft_step(clamp01(from_end / RAMP));
}

ReliefRoads::ReliefRoads(const WorldRelief& relief, const ReliefLand& land) {
  for (const WorldRelief::Course& course : relief.roads()) {
    if (course.points.size() < 2) continue;
    std::vector<Vec2> way = bent_way(course.points);
    end_before_water(way, land);
    if (way.size() < 2) continue;
    lead_on(way, land);
    roads_.push_back({std::move(way)});
  }
  constexpr size_t ONE_BRIDGE = 7;  // points of dry land that a bridge crosses, too
  constexpr size_t ASHORE = 2;      // points at each end
  // This waits until roads_ is complete: bridges keep pointers into it, which its growth would
  // leave dangling.
  for (const Road& road : roads_) {
    const size_t first_of_road = bridges_.size();
    for (size_t i = 0; i < road.points.size(); ++i) {
      if (land.shore(road.points[i]) < -0.35) continue;
      // Wet points 10 and 16 share a bridge, 10 and 17 do not. Bridges of earlier roads are left
      // out, as their indices count along another road.
      if (bridges_.size() > first_of_road && i - bridges_.back().last < ONE_BRIDGE) {
        bridges_.back().last = i;
      } else {
        bridges_.push_back({.road = &road, .first = i, .last = i});
      }
    }
    // Points 10 to 20 become 8 to 22, held within the road. ONE_BRIDGE is more than twice ASHORE,
    // so neighbours on a road stay apart.
    for (size_t b = first_of_road; b < bridges_.size(); ++b) {
      Bridge& bridge = bridges_[b];
      bridge.first -= std::min(bridge.first, ASHORE);
      bridge.last = std::min(bridge.last + ASHORE, road.points.size() - 1);
    }
  }
  raise_decks();
  paint_map();
}

MeshRef ReliefRoads::earth() const {
  constexpr std::array ACROSS{-1.3, -0.45, 0.45, 1.3};
  Triangles mesh;
  for (const Road& road : roads_) {
    const size_t count = road.points.size();
    for (size_t i = 0; i < count; ++i) {
      // It ends under bridges, too.
      double to_end = double(count - 1 - i) * STEP;
      // For a bridge from 8 to 22 this takes in points 10 to 20; the outer ones keep their
      // distance, so the earth still reaches under the deck's ends.
      for (const Bridge& bridge : bridges_) {
        if (bridge.road == &road && i > bridge.first + 1 && i + 1 < bridge.last) to_end = 0;
      }
      for (const double across : ACROSS) {
        const Vec2 point = road.points[i] + road.side(i) * across;
        mesh.vertices.push_back(ground_vertex(point, {double(i) * STEP, across},
                                              {float(point.x), float(point.y), float(to_end), 1}));
      }
      if (i == 0) continue;
      const auto here = uint32_t(mesh.vertices.size() - ACROSS.size()),
                 before = here - uint32_t(ACROSS.size());
      for (uint32_t k = 0; k + 1 < ACROSS.size(); ++k) {
        for (const uint32_t v :
             {before + k, here + k, here + k + 1, before + k, here + k + 1, before + k + 1}) {
          mesh.indices.push_back(v);
        }
      }
    }
  }
  return std::make_shared<Mesh>(std::move(mesh));
}

// Parts go in from the bottom up, as triangles of a mesh are drawn in the order of their indices.
void ReliefRoads::add_bridge(Triangles& mesh, const Bridge& bridge) {
  const Road& road = *bridge.road;
  const auto to_end = [&bridge](size_t i) {
    return Color{float(double(std::min(i - bridge.first, bridge.last - i)) * STEP), 0, 0};
  };
  const auto edge = [&road](size_t i, double across) {
    return road.points[i] + road.side(i) * (across * BRIDGE_HALF);
  };
  // Along the bridge, from `point(i, 0)` to `point(i, 1)`.
  const auto strip = [&](double first, double second, auto vertex_at) {
    for (size_t i = bridge.first; i < bridge.last; ++i) {
      const double a = double(i - bridge.first) * STEP, b = a + STEP;
      add_quad(mesh, {vertex_at(i, 0, Vec2{a, first}), vertex_at(i + 1, 0, Vec2{b, first}),
                      vertex_at(i + 1, 1, Vec2{b, second}), vertex_at(i, 1, Vec2{a, second})});
    }
  };
  // The shadow falls to the right.
  strip(6, 8, [&](size_t i, int k, Vec2 uv) {
    // It points away from the light as HillLight's ray points towards it, and grows with the rise,
    // so that the shadow stays close to the deck at its low ends.
    const Vec2 away = Vec2{0.93, -0.36} * (bridge.rise(i) * 0.9);
    return ground_vertex(edge(i, k == 0 ? -1 : 1) + away, uv, to_end(i));
  });
  // Piers stand under the near edge; the deck hides the others.
  for (size_t i = bridge.first + 3; i + 3 <= bridge.last; i += 5) {
    const Vec2 side = road.side(i), near = side.x + side.y > 0 ? side : -side;
    const Vec2 half = Vec2{side.y, -side.x} * 0.20,
               foot = road.points[i] + near * (BRIDGE_HALF * 0.8);
    const double top = bridge.rise(i);
    add_quad(mesh, {ground_vertex(foot - half, {0, 4}, {}, top),
                    ground_vertex(foot + half, {1, 4}, {}, top),
                    ground_vertex(foot + half, {1, 5}, {}, -0.12),
                    ground_vertex(foot - half, {0, 5}, {}, -0.12)});
  }
  for (const double s : {-1.0, 1.0}) {
    strip(2, 3, [&](size_t i, int k, Vec2 uv) {
      return ground_vertex(edge(i, s), uv, to_end(i), bridge.rise(i) - (k == 0 ? 0 : DECK_THICK));
    });
  }
  strip(-1, 1, [&](size_t i, int k, Vec2 uv) {
    return ground_vertex(edge(i, k == 0 ? -1 : 1), uv, to_end(i), bridge.rise(i));
  });
}

MeshRef ReliefRoads::bridges() const {
  Triangles mesh;
  for (const Bridge& bridge : bridges_) add_bridge(mesh, bridge);
  return std::make_shared<Mesh>(std::move(mesh));
}

double ReliefRoads::away(Vec2 point) const {
  // The half picks the nearest texel: 3.2 becomes texel 13, at 3.25. Nothing clamps the point
  // here, so it has to lie on the map.
  const Cell at = Cell::of(point * LandGrid::STEPS + Vec2{0.5, 0.5});
  return map_.at(at.x, at.y).r / 255.0 * MOST_AWAY;
}

void ReliefRoads::paint_map() {
  map_ = Pixels(LandGrid::SIDE, LandGrid::SIDE, {255, 255, 255, 255});
  // Each point can only lower the texels in a square of 18 around it, so the order of roads does
  // not matter. They run past the edge, hence the clipping.
  const auto stamp = [this](const Road& road, size_t first, size_t last, uint8_t Texel::* channel) {
    for (size_t i = first; i <= last; ++i) {
      const Cell from = Cell::of((road.points[i] - Vec2{MOST_AWAY, MOST_AWAY}) * LandGrid::STEPS);
      const int side = int(2 * MOST_AWAY * LandGrid::STEPS) + 2;
      CellRect{from.x, from.y, side, side}
          .clipped({0, 0, map_.width(), map_.height()})
          .each([&](Cell at) {
            Texel texel = map_.at(at.x, at.y);
            const double away = road.points[i].distance(LandGrid::point(at.x, at.y));
            // Capped before it becomes a byte, as the square's corners lie more than 2 cells away;
            // 1 cell gives 127.
            texel.*channel =
                std::min(texel.*channel, uint8_t(std::min(away / MOST_AWAY, 1.0) * 255));
            map_.set(at.x, at.y, texel);
          });
    }
  };
  for (const Road& road : roads_) stamp(road, 0, road.points.size() - 1, &Texel::r);
  for (const Bridge& bridge : bridges_) stamp(*bridge.road, bridge.first, bridge.last, &Texel::g);
}

void ReliefRoads::raise_decks() {
  constexpr double CLIMB = 0.35;  // cells beside the deck on which a vehicle gets up there
  constexpr double REACH = BRIDGE_HALF + CLIMB;
  for (const Bridge& bridge : bridges_) {
    for (size_t i = bridge.first; i <= bridge.last; ++i) {
      const Vec2 middle = bridge.road->points[i];
      const Cell from = Cell::of((middle - Vec2{REACH, REACH}) * LandGrid::STEPS);
      const int side = int(2 * REACH * LandGrid::STEPS) + 2;
      CellRect{from.x, from.y, side, side}
          .clipped({0, 0, LandGrid::SIDE, LandGrid::SIDE})
          .each([&](Cell at) {
            // Negative over the deck, where the clamp keeps the full rise. Beside it the height
            // falls to 0 over CLIMB: 0.895 cells from the middle, half is left.
            const double beside = middle.distance(LandGrid::point(at.x, at.y)) - BRIDGE_HALF;
            const double deck = bridge.rise(i) * clamp01(1 - beside / CLIMB);
            // Circles of neighbouring points overlap; without the maximum a later one would lower
            // the deck again.
            decks_(at.x, at.y) = std::max(decks_(at.x, at.y), float(deck));
          });
    }
  }
}

}  // namespace kelbrin
