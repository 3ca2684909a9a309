// A player's own tank between two snapshots: it drives at once, tells the host where it stands, and
// takes back only what the host changed about the poses it was sent.
#pragma once

#include <map>
#include <optional>

#include "duel/duel_sim.h"

namespace kelbrin {

struct SentPose {
  Vec2 pos;
  double heading = 0, turret = 0;
};

class DuelPrediction {
 public:
  static constexpr int64_t MOST_SENT = 100;  // poses remembered
  static constexpr double FIX = 0.01;        // differences up to this are nobody's business

  explicit DuelPrediction(DuelTankState start) : tank(std::move(start)) {}

  DuelTankState tank;

  // Puts the tank on the shared grid of positions and remembers the pose under the next input
  // number.
  struct Input {
    int64_t n;
    SentPose pose;
  };
  Input send(const DuelSim& sim);

  // With the input number that the host has seen and the host's pose of this tank in the same
  // snapshot. Answers whether the tank was corrected.
  bool reconcile(const DuelSim& sim, int64_t n, Vec2 pos, double heading, double turret);
  // With the host's sum of all contact pushes on this tank. Answers how far the tank was moved.
  Vec2 take_shove(Vec2 total);
  // The sum that was taken last; inputs carry it.
  const std::optional<Vec2>& shove_seen() const { return shove_seen_; }
  int64_t last_input() const { return next_ - 1; }

 private:
  std::map<int64_t, SentPose> sent_;
  int64_t next_ = 1;
  int64_t fixed_ = 0;  // inputs up to here are covered by the last correction
  std::optional<Vec2> shove_seen_;
};

}  // namespace kelbrin
