#include "duel/duel_track.h"

#include <algorithm>
#include <cmath>

#include "duel/duel_host.h"

namespace kelbrin {

namespace {

constexpr double FAR = 0.25;         // seconds; a clock that is further off is set anew
constexpr double CORRECTION = 0.08;  // share of a smaller difference that each snapshot takes away
constexpr double MOST_AHEAD = 0.13;  // seconds that a tank is taken to drive on without a report

// When the tank stood where it is reported, in seconds. Bots send no inputs and drive with the
// host; a fight on this device does not number its snapshots.
double driven_at(const DuelSnapshot& state, int side) {
  const int64_t input = state.ack ? (*state.ack)[side] : 0;
  if (input > 0) return double(input) * DuelPrediction::SEND_EVERY;
  return state.n > 0 ? double(state.n) / DuelHost::TICK : state.time.value_or(0);
}

}  // namespace

void DuelTrack::take(const DuelSnapshot& state, int side, double most_speed) {
  const DuelSnapshot::Tank& tank = state.tanks[side];
  const double at = driven_at(state, side), off = at - now_;
  if (at > last_.at) before_ = last_;
  last_ = {at, {tank.pos, tank.heading, tank.turret}};
  const bool anew = std::abs(off) > FAR;
  now_ = anew ? at : now_ + off * CORRECTION;
  const double way = last_.pose.pos.distance(before_.pose.pos);
  if (anew || way > most_speed * (at - before_.at)) before_ = last_;
}

SentPose DuelTrack::pose() const {
  constexpr double HALF = 0.5 / DuelHost::TICK;
  if (last_.at <= before_.at) return last_.pose;
  const double when = std::clamp(now_ - HALF, before_.at, last_.at + MOST_AHEAD);
  return before_.pose.towards(last_.pose, (when - before_.at) / (last_.at - before_.at));
}

}  // namespace kelbrin
