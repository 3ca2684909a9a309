#include "base/traffic.h"

#include <algorithm>

namespace kelbrin {

namespace {

constexpr double GAP = IsoV2Nav::VEHICLE;       // cells ahead that must be free
constexpr double SIDE = IsoV2Nav::VEHICLE / 2;  // cells to either side of one that drives along
constexpr double ACROSS = 0.45;                 // so much more of one that stands across
constexpr double NEAR_GOAL = 1.6;               // cells
constexpr double REACT = 0.3, STUCK = 2;        // seconds

}  // namespace

void IsoV2Traffic::join(TrafficUnit& unit) {
  if (std::ranges::find(units_, &unit) == units_.end()) units_.push_back(&unit);
}

void IsoV2Traffic::leave(TrafficUnit& unit) {
  std::erase(units_, &unit);
}

const TrafficUnit* IsoV2Traffic::blocker(const TrafficUnit& unit, Vec2 from, Vec2 to,
                                         double room) const {
  const Vec2 way = to - from;
  if (way.length() < 0.001) return nullptr;
  const Vec2 direction = way.normalized();
  const TrafficUnit* nearest = nullptr;
  double least = GAP * room;
  for (const TrafficUnit* other : units_) {
    if (other == &unit) continue;
    const Vec2 there = other->traffic_at() - from;
    const double ahead = there.dot(direction), aside = std::abs(there.cross(direction));
    const double across = std::abs(Vec2::from_angle(other->traffic_heading()).cross(direction));
    if (ahead <= 0 || aside > (SIDE + ACROSS * across) * room) continue;
    if (ahead > least || (nearest && ahead == least)) continue;
    nearest = other;
    least = ahead;
  }
  return nearest;
}

// Is the vehicle in the other one's way?
bool IsoV2Traffic::blocks(const TrafficUnit& unit, const TrafficUnit& other) const {
  return other.traffic_moving() &&
         blocker(other, other.traffic_at(), other.traffic_next()) == &unit;
}

IsoV2Traffic::Advice::Do IsoV2Traffic::decide(const TrafficUnit& unit, Vec2 at,
                                              const TrafficUnit& other, Vec2 goal,
                                              double waited) const {
  using Do = Advice::Do;
  if (at.distance(goal) <= NEAR_GOAL && other.traffic_at().distance(goal) <= NEAR_GOAL) {
    return Do::ARRIVE;
  }
  if (waited >= STUCK) return Do::DETOUR;
  if (waited < REACT) return Do::WAIT;
  if (!other.traffic_moving()) return Do::DETOUR;
  const bool gives_way = unit.traffic_rank() < other.traffic_rank();
  return gives_way && blocks(unit, other) ? Do::DETOUR : Do::WAIT;
}

IsoV2Traffic::Advice IsoV2Traffic::step(const TrafficUnit& unit, Vec2 at, Vec2 next, Vec2 goal,
                                        double waited, double room) {
  using Do = Advice::Do;
  const TrafficUnit* other = blocker(unit, at, next, room);
  if (!other) return {Do::GO};
  const Do decision = decide(unit, at, *other, goal, waited);
  if (decision != Do::DETOUR) return {decision};
  if (std::vector<Vec2> path = detour(unit, at, goal); !path.empty()) {
    return {Do::DETOUR, std::move(path)};
  }
  // Whoever stands on the goal itself leaves no way to it: near is then near enough.
  const Vec2 there = other->traffic_at();
  if (!other->traffic_moving() && there.distance(goal) <= NEAR_GOAL &&
      at.distance(there) <= GAP + SIDE) {
    return {Do::ARRIVE};
  }
  if (std::vector<Vec2> path = step_aside(at, there); !path.empty()) {
    return {Do::ASIDE, std::move(path)};
  }
  return {Do::RETRY};
}

std::vector<Vec2> IsoV2Traffic::detour(const TrafficUnit& unit, Vec2 at, Vec2 goal) {
  std::vector<Vec2> others;
  for (const TrafficUnit* other : units_) {
    if (other != &unit) others.push_back(other->traffic_at());
  }
  return ways_.route_avoiding(at, goal, others);
}

// The best place beside the other one, rather away from it than towards it.
std::vector<Vec2> IsoV2Traffic::step_aside(Vec2 at, Vec2 other) const {
  const IsoV2Nav& nav = ways_;
  const Vec2 towards = (other - at).normalized();
  const Cell middle = IsoV2Nav::seat_at(at);
  double best = -1;
  std::vector<Vec2> path;
  for (int y = -2; y <= 2; ++y) {
    for (int x = -2; x <= 2; ++x) {
      const Cell seat = middle + Cell{x, y};
      if ((x == 0 && y == 0) || !nav.seat_open(seat)) continue;
      const Vec2 place = IsoV2Nav::place_of(seat), way = (place - at).normalized();
      const double score = std::abs(way.cross(towards)) - 0.5 * way.dot(towards);
      if (score <= best || !nav.clear_line(at, place)) continue;
      best = score;
      path = {place};
    }
  }
  return path;
}

}  // namespace kelbrin
