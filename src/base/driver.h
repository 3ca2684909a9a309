// How a vehicle gets along: it turns on the spot until it faces the next point of its way, drives,
// and gives way to the others of its base.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "base/traffic.h"

namespace kelbrin {

struct Gait {
  double speed;      // cells a second
  double turn_rate;  // radians a second
  double cone;       // drives only when it faces the way within that angle
  double arrive;     // cells; nearer is there
};

class IsoV2Driver : public TrafficUnit {
 public:
  // Joins the traffic, and leaves it with its own end.
  IsoV2Driver(std::shared_ptr<IsoV2Traffic> traffic, const Gait& gait, int rank, Vec2 at,
              double heading);
  ~IsoV2Driver() override { traffic_->leave(*this); }
  IsoV2Driver(const IsoV2Driver&) = delete;

  const IsoV2Nav& ways() const { return traffic_->ways(); }
  Vec2 position() const { return position_; }
  double heading() const { return heading_; }  // from 0 to below 2π
  bool moving() const { return !path_.empty(); }
  Vec2 goal() const { return moving() ? path_.back() : position_; }

  // Stands there at once, without a way; keeps its heading unless told another.
  void put(Vec2 place, std::optional<double> heading = {});
  // Gives it a way of its own; an empty one stops it.
  void follow(std::vector<Vec2> path);
  // Finds the way there itself; false, and nothing changes, when there is none. `near` goes as near
  // as one can get.
  bool drive_to(Vec2 goal, bool near = false);
  // Time goes on. False once it stands still and has nothing left to do.
  bool step(double seconds);
  // Moves along the path without looking at others.
  void advance(double seconds);

  Vec2 traffic_at() const override { return position_; }
  Vec2 traffic_next() const override { return moving() ? path_.front() : position_; }
  double traffic_heading() const override { return heading_; }
  bool traffic_moving() const override { return moving(); }
  int traffic_rank() const override { return rank_; }

 private:
  std::shared_ptr<IsoV2Traffic> traffic_;  // that of its base
  Gait gait_;
  int rank_;
  Vec2 position_;
  double heading_;
  std::vector<Vec2> path_;      // still to drive through, the next first
  std::optional<Vec2> resume_;  // the goal, while it steps aside for somebody
  double waited_ = 0;           // since it last thought about it
  double held_up_ = 0;          // since it last moved
};

}  // namespace kelbrin
