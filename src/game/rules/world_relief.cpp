#include "game/rules/world_relief.h"

#include <algorithm>
#include <cmath>

#include "core/hashes.h"
#include "core/projection.h"
#include "game/rules/world_map.h"

namespace kelbrin {

namespace {

constexpr int SIZE = WorldMap::SIZE;
constexpr Vec2 HOME{WorldMap::HOME.x, WorldMap::HOME.y};
static_assert(WorldRelief::Grid::SIDE == SIZE + 1);

double to_segment(Vec2 point, Vec2 from, Vec2 to) {
  const Vec2 way = to - from;
  const double part = clamp01((point - from).dot(way) / std::max(way.length_squared(), 1e-9));
  return point.distance(from + way * part);
}

// How far a point lies outside the map; negative inside.
double outside(Vec2 point) {
  return std::max({-point.x, -point.y, point.x - SIZE, point.y - SIZE});
}

// Values all over the map, into which lakes and lines are pressed one by one.
class Stamps {
 public:
  Stamps(int steps, float start)
      : steps_(steps), side_(SIZE * steps + 1), values_(size_t(side_) * side_, start) {}

  template <class Use>
  void press(Vec2 from, Vec2 to, double reach, Use use) {
    const auto limit = [this](double place) { return int(std::clamp(place, 0.0, side_ - 1.0)); };
    const auto first = [&](double place) { return limit(std::floor((place - reach) * steps_)); };
    const auto last = [&](double place) { return limit(std::ceil((place + reach) * steps_)); };
    for (int y = first(std::min(from.y, to.y)); y <= last(std::max(from.y, to.y)); ++y) {
      for (int x = first(std::min(from.x, to.x)); x <= last(std::max(from.x, to.x)); ++x) {
        use(values_[size_t(y) * side_ + x], Vec2{double(x), double(y)} / steps_);
      }
    }
  }
  // Along each piece of the lines.
  template <class Reach, class Use>
  void press(const std::vector<WorldRelief::Course>& courses, Reach reach, Use use) {
    for (const WorldRelief::Course& course : courses) {
      for (size_t i = 1; i < course.points.size(); ++i) {
        const Vec2 from = course.points[i - 1], to = course.points[i];
        press(from, to, reach(course), [&](float& value, Vec2 point) {
          use(value, course, point, to_segment(point, from, to));
        });
      }
    }
  }
  std::vector<float> values() && { return std::move(values_); }

 private:
  int steps_, side_;
  std::vector<float> values_;
};

double hills(double x, double y) {
  const double wave = 0.5 + 0.22 * std::sin(0.071 * x + 1.3) * std::sin(0.063 * y + 0.4) +
                      0.14 * std::sin(0.041 * (x + y) + 2.0) +
                      0.09 * std::sin(0.13 * x - 0.11 * y + 0.7) +
                      0.05 * std::sin(0.29 * x + 0.23 * y + 1.9);
  return 2.6 * std::max(0.0, wave - 0.5);
}

}  // namespace

double WorldRelief::Grid::corner(int x, int y) const {
  if (values_.empty() || x < 0 || y < 0 || x > SIZE || y > SIZE) return elsewhere_;
  return values_[size_t(y) * SIDE + x];
}

double WorldRelief::Grid::at(Vec2 point) const {
  const bool inside = point.x >= 0 && point.y >= 0 && point.x <= SIZE && point.y <= SIZE;
  if (values_.empty() || !inside) return elsewhere_;
  const int x = std::min(int(point.x), SIZE - 1), y = std::min(int(point.y), SIZE - 1);
  const float* above = &values_[size_t(y) * SIDE + x];
  const float* below = above + SIDE;
  const double across = point.x - x;
  return lerp(lerp(above[0], above[1], across), lerp(below[0], below[1], across), point.y - y);
}

WorldRelief::WorldRelief(bool flat) : flat_(flat) {
  if (flat) return;
  plan_lakes();
  plan_rivers();
  plan_roads();
  plan_ridges();
  water_ = Grid(-99, field(Field::WATER, 1));
  roads_near_ = Grid(99, field(Field::ROAD, 1));
  ridge_heights_ = Grid(0, field(Field::RIDGE, 1));
  raise();
}

void WorldRelief::plan_lakes() {
  constexpr int LAKES = 36, ATTEMPTS = 6;
  constexpr double FROM_HOME = 26;
  for (int i = 0; i < LAKES; ++i) {
    for (int attempt = 0; attempt < ATTEMPTS; ++attempt) {
      const Vec2 centre{20 + 88 * world_unit(7 * i + attempt, 101),
                        20 + 88 * world_unit(13 * i + attempt, 103)};
      if (centre.distance(HOME) < FROM_HOME) continue;
      lakes_.push_back({centre, {3 + 6 * world_unit(i, 107), 3 + 6 * world_unit(i, 109)}, i});
      break;
    }
  }
}

// They come in over three edges and bend away from the middle.
void WorldRelief::plan_rivers() {
  constexpr int MOST_STEPS = 200;
  constexpr double STEP = 4, FROM_HOME = 34, PAST_EDGE = 2;
  for (int r = 0; r < 3; ++r) {
    const double along = 40 + 48 * world_unit(r, 211);
    const std::pair<Vec2, double> starts[] = {
        {{along, 0}, TAU / 4}, {{0, along}, 0}, {{along, SIZE}, -TAU / 4}};
    auto [point, heading] = starts[r];
    Course river{.points = {point}, .width = 0.9 + 0.7 * world_unit(r, 217)};
    for (int step = 0; step < MOST_STEPS && outside(point) <= PAST_EDGE; ++step) {
      heading += (world_unit(1000 * r + step, 213) - 0.5) * 0.7;
      if (point.distance(HOME) < FROM_HOME) {
        heading += std::remainder((point - HOME).angle() - heading, TAU) / 2;
      }
      point += Vec2::from_angle(heading) * STEP;
      river.points.push_back(point);
    }
    rivers_.push_back(std::move(river));
  }
}

// They lead from the middle to all sides.
void WorldRelief::plan_roads() {
  constexpr int ROADS = 8, MOST_STEPS = 120;
  constexpr double STEP = 6, FROM_EDGE = 3;
  for (int r = 0; r < ROADS; ++r) {
    Vec2 point = WorldMap::HOME.centre();
    double heading = TAU * r / ROADS + 0.2 * (world_unit(r, 301) - 0.5);
    Course road{.points = {point}};
    for (int step = 0; step < MOST_STEPS; ++step) {
      heading += (world_unit(500 * r + step, 303) - 0.5) * 0.35;
      point += Vec2::from_angle(heading) * STEP;
      if (outside(point) > -FROM_EDGE) break;
      road.points.push_back(point);
    }
    roads_.push_back(std::move(road));
  }
}

void WorldRelief::plan_ridges() {
  constexpr int RIDGES = 14, ATTEMPTS = 8, STEP = 8;
  constexpr double START_FROM_HOME = 30, FROM_HOME = 24;
  constexpr size_t LEAST_POINTS = 3;
  for (int r = 0; r < RIDGES; ++r) {
    for (int attempt = 0; attempt < ATTEMPTS; ++attempt) {
      Vec2 point{24 + 80 * world_unit(11 * r + attempt, 401),
                 24 + 80 * world_unit(17 * r + attempt, 403)};
      if (point.distance(HOME) < START_FROM_HOME) continue;
      double heading = TAU * world_unit(r, 405);
      const double length = 40 + 50 * world_unit(r, 407);
      Course ridge{.points = {point},
                   .width = 5 + 3 * world_unit(r, 413),
                   .top = 2 + 1.2 * world_unit(r, 411)};
      for (int walked = 0; walked < length; walked += STEP) {
        heading += (world_unit(700 * r + walked, 409) - 0.5) * 0.6;
        point += Vec2::from_angle(heading) * STEP;
        if (point.distance(HOME) < FROM_HOME) break;
        ridge.points.push_back(point);
      }
      if (ridge.points.size() < LEAST_POINTS) continue;
      ridges_.push_back(std::move(ridge));
      break;
    }
  }
}

std::vector<float> WorldRelief::field(Field which, int steps) const {
  switch (which) {
    case Field::WATER: {
      Stamps stamps(steps, -99);
      for (const Lake& lake : lakes_) {
        const auto [least, most] = std::minmax(lake.radii.x, lake.radii.y);
        stamps.press(lake.centre, lake.centre, 1.3 * most + 7, [&](float& value, Vec2 point) {
          const Vec2 away = point - lake.centre;
          const double angle = away.angle();
          const double reach = Vec2{away.x / lake.radii.x, away.y / lake.radii.y}.length() +
                               0.07 * std::sin(3 * angle + 1.7 * lake.number) +
                               0.05 * std::sin(5 * angle + 2.9 * lake.number);
          value = std::max(value, float((1 - reach) * least));
        });
      }
      stamps.press(
          rivers_, [](const Course& river) { return river.width + 7; },
          [](float& value, const Course& river, Vec2, double distance) {
            value = std::max(value, float(river.width - distance));
          });
      return std::move(stamps).values();
    }
    case Field::ROAD: {
      Stamps stamps(steps, 99);
      stamps.press(
          roads_, [](const Course&) { return 4; },
          [](float& value, const Course&, Vec2, double distance) {
            value = std::min(value, float(distance));
          });
      return std::move(stamps).values();
    }
    case Field::RIDGE:
      break;
  }
  Stamps stamps(steps, 0);
  stamps.press(
      ridges_, [](const Course& ridge) { return 2.6 * ridge.width; },
      [](float& value, const Course& ridge, Vec2 point, double distance) {
        const double away = distance / ridge.width;
        const double peaks = 0.72 + 0.28 * std::sin(0.23 * point.x + 0.19 * point.y) *
                                        std::sin(0.11 * point.x - 0.17 * point.y + 1.1);
        value = std::max(value, float(ridge.top * peaks * std::exp(-away * away)));
      });
  return std::move(stamps).values();
}

// Hills and ridges sink towards water, roads, the middle and the edges of the map.
void WorldRelief::raise() {
  heights_ = Grid(0, std::vector<float>(size_t(Grid::SIDE) * Grid::SIDE));
  for (int y = 0; y <= SIZE; ++y) {
    for (int x = 0; x <= SIZE; ++x) {
      double height = hills(x, y) + ridge_heights_.corner(x, y);
      const double water = water_.corner(x, y), road = roads_near_.corner(x, y);
      if (water > -4) height *= clamp01((-water - 0.6) / 3.4);
      if (road < 2.5) height *= 0.55 + 0.45 * road / 2.5;
      const double home = WorldMap::HOME.centre().distance({double(x), double(y)});
      if (home < 16) height *= clamp01((home - 10) / 6);
      height *= clamp01(std::min({x, y, SIZE - x, SIZE - y}) / 8.0);
      heights_.set(x, y, height);
    }
  }
}

void WorldRelief::shine() {
  constexpr double STEEPNESS = IsoV2Math::SHADE_LEVEL * 0.5 * 2.5;
  lights_ = Grid(1, std::vector<float>(size_t(Grid::SIDE) * Grid::SIDE));
  for (int y = 0; y <= SIZE; ++y) {
    for (int x = 0; x <= SIZE; ++x) {
      const double right = heights_.corner(x + 1, y) - heights_.corner(x - 1, y);
      const double down = heights_.corner(x, y + 1) - heights_.corner(x, y - 1);
      lights_.set(x, y, IsoV2Math::shade_normal({-right * STEEPNESS, -down * STEEPNESS, 1}));
    }
  }
}

void WorldRelief::settle(const std::vector<WorldSite>& sites) {
  if (flat_) return;
  constexpr double SLOPE = 2.5;  // cells from the level ground to the old one
  for (const WorldSite& site : sites) {
    const Vec2 centre = site.cell.centre();
    const double reach = WorldMap::radius(site.kind) + 0.6, level = height(centre);
    const auto limit = [](double place) { return int(std::clamp(place, 0.0, double(SIZE))); };
    for (int y = limit(std::floor(centre.y - reach - 3));
         y <= limit(std::ceil(centre.y + reach + 3)); ++y) {
      for (int x = limit(std::floor(centre.x - reach - 3));
           x <= limit(std::ceil(centre.x + reach + 3)); ++x) {
        const double away = clamp01((centre.distance({double(x), double(y)}) - reach) / SLOPE);
        heights_.set(x, y, lerp(level, heights_.corner(x, y), soft_step(away)));
      }
    }
  }
  shine();
}

double WorldRelief::forest(Vec2 point) const {
  if (flat_) return 0;
  const auto [x, y] = point;
  const double wave = 0.55 * (0.5 + 0.5 * std::sin(0.121 * x + 1.3) * std::sin(0.097 * y + 0.7)) +
                      0.3 * (0.5 + 0.5 * std::sin(0.27 * x - 0.21 * y + 2.1)) +
                      0.15 * (0.5 + 0.5 * std::sin(0.63 * x + 0.57 * y));
  return wave * (1 - rock(point));
}

double WorldRelief::unevenness(Cell cell, int radius) const {
  double lowest = height(cell.centre()), highest = lowest;
  for (int y = cell.y - radius; y <= cell.y + radius + 1; ++y) {
    for (int x = cell.x - radius; x <= cell.x + radius + 1; ++x) {
      lowest = std::min(lowest, heights_.corner(x, y));
      highest = std::max(highest, heights_.corner(x, y));
    }
  }
  return highest - lowest;
}

}  // namespace kelbrin
