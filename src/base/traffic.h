// Vehicles of one base give way to each other: before each step a vehicle asks what to do.
#pragma once

#include <span>
#include <vector>

#include "base/nav.h"

namespace kelbrin {

// What a vehicle tells the others. All points lie on the map.
class TrafficUnit {
 public:
  virtual ~TrafficUnit() = default;
  virtual Vec2 traffic_at() const = 0;
  virtual Vec2 traffic_next() const = 0;  // where it drives next; where it stands, if nowhere
  virtual double traffic_heading() const = 0;
  virtual bool traffic_moving() const = 0;
  virtual int traffic_rank() const = 0;  // where two meet head-on the lower one gives way
};

class IsoV2Traffic {
 public:
  explicit IsoV2Traffic(IsoV2Nav ways) : ways_(std::move(ways)) {}
  // Where they drive.
  IsoV2Nav& ways() { return ways_; }
  const IsoV2Nav& ways() const { return ways_; }

  void join(TrafficUnit& unit);
  void leave(TrafficUnit& unit);
  std::span<TrafficUnit* const> units() const { return units_; }

  struct Advice {
    enum class Do : uint8_t {
      GO,
      WAIT,
      ARRIVE,  // near enough: somebody else stands there
      DETOUR,  // drive `path` instead
      ASIDE,   // drive to the point in `path`, then on to the goal
      RETRY,   // no way out at the moment
    };
    Do what = Do::GO;
    std::vector<Vec2> path = {};
  };
  // For a vehicle that wants to drive from `at` to `next` on its way to the goal and has been
  // blocked for that many seconds. One that is in a hurry needs less room than 1.
  Advice step(const TrafficUnit& unit, Vec2 at, Vec2 next, Vec2 goal, double waited,
              double room = 1);
  // Who stands in the way; null when nobody does.
  const TrafficUnit* blocker(const TrafficUnit& unit, Vec2 from, Vec2 to, double room = 1) const;

 private:
  bool blocks(const TrafficUnit& unit, const TrafficUnit& other) const;
  Advice::Do decide(const TrafficUnit& unit, Vec2 at, const TrafficUnit& other, Vec2 goal,
                    double waited) const;
  std::vector<Vec2> detour(const TrafficUnit& unit, Vec2 at, Vec2 goal);
  std::vector<Vec2> step_aside(Vec2 at, Vec2 other) const;

  IsoV2Nav ways_;
  std::vector<TrafficUnit*> units_;  // in the order of joining
};

}  // namespace kelbrin
