// Where the foe's tank is between two snapshots.
#pragma once

#include "duel/duel_prediction.h"
#include "duel/duel_snapshot.h"

namespace kelbrin {

// Goes by the clock of whoever drives the tank. A player's inputs do not keep step with the host:
// none, one or two lie between two snapshots, and by the host's clock a steady tank would jerk.
class DuelTrack {
 public:
  // A tank that was faster than `most_speed` (cells a second) has not driven: it was put elsewhere.
  void take(const DuelSnapshot& state, int side, double most_speed);
  void frame(double seconds) { now_ += seconds; }
  // Half a step of the host ago, so that on average the tank is where the snapshots say.
  SentPose pose() const;

 private:
  struct Report {
    double at = 0;  // seconds
    SentPose pose;
  };
  Report before_, last_;
  double now_ = -1000;  // by the same clock; the first report sets it
};

}  // namespace kelbrin
