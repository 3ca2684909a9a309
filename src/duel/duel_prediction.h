// A player's own tank between two snapshots: it drives at once, tells the host where it stands, and
// takes back only what the host changed about the poses it was sent.
#pragma once

#include <algorithm>
#include <map>
#include <optional>

#include "duel/duel_sim.h"
#include "duel/duel_snapshot.h"

namespace kelbrin {

struct SentPose {
  Vec2 pos;
  double heading = 0, turret = 0;
  // A share of the way there; above 1 beyond it.
  SentPose towards(const SentPose& to, double share) const;
};

class DuelPrediction {
 public:
  // Seconds from one input to the next.
  static constexpr double SEND_EVERY = 0.05;
  static constexpr int64_t MOST_SENT = 100;  // poses remembered
  static constexpr double FIX = 0.01;        // differences up to this are nobody's business
  // How far the own tank may differ from a snapshot that does not say which input it knows.
  static constexpr double SNAP = 2;  // cells
  static constexpr double SNAP_ANGLE = 0.6;
  // Seconds without a snapshot after which the own tank stands still. The host believes one and a
  // half of driving that it has not heard of; whoever drives on is thrown back afterwards. A
  // snapshot that has just come left the host half a round trip (ms) ago.
  static double longest_quiet(double ping) { return std::max(0.5, 1.4 - ping / 2000); }

  explicit DuelPrediction(DuelTankState start) : tank(std::move(start)) {}

  DuelTankState tank;

  // Puts the tank on the shared grid of positions and remembers the pose under the next input
  // number. With a shot the reload begins.
  struct Input {
    int64_t n;
    SentPose pose;
  };
  Input send(const DuelSim& sim, bool fire = false);

  // Takes over the own tank's part of a snapshot.
  enum class Source : uint8_t {
    HOST,   // the pose is foreseen here and only corrected
    LOCAL,  // the snapshot is of a fight on this device, which this tank was driven in
  };
  struct Change {
    Vec2 shove;                // moved by the foe's pushing; a view lets the tank glide there
    double jump = 0;           // moved by a correction, cells
    bool more_stars = false;   // it has a new weapon
    std::vector<int> started;  // effects that began or were renewed, by position in the tables
  };
  Change take(const DuelSim& sim, const DuelSnapshot& state, int side, Source source);

  // With the input number that the host has seen and the host's pose of this tank in the same
  // snapshot. Answers whether the tank was corrected.
  bool reconcile(const DuelSim& sim, int64_t n, Vec2 pos, double heading, double turret);
  // With the host's sum of all contact pushes on this tank. Answers how far the tank was moved.
  Vec2 take_shove(Vec2 total);
  // The sum that was taken last; inputs carry it.
  const std::optional<Vec2>& shove_seen() const { return shove_seen_; }
  int64_t last_input() const { return next_ - 1; }
  // The input that carried the last shot; -1 before the first one.
  int64_t fired_input() const { return fired_; }

 private:
  void snap(const DuelSnapshot::Tank& host);

  std::map<int64_t, SentPose> sent_;
  int64_t next_ = 1;
  int64_t fired_ = -1;
  int64_t fixed_ = 0;  // inputs up to here are covered by the last correction
  std::optional<Vec2> shove_seen_;
};

}  // namespace kelbrin
