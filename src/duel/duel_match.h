// One running match; only the host's own files look inside.
#pragma once

#include <deque>

#include "duel/duel_host.h"

namespace kelbrin {

struct DuelHost::Match {
  Key key = 0;
  DuelSim sim;
  std::array<std::string, 2> ids;  // by side
  std::array<std::unique_ptr<DuelBot>, 2> bots;
  bool ranked = false;
  bool rematch = false;  // both have asked for it
  bool idle = false;     // its bots stand still
  Dict numbers;          // the change set it plays with

  std::array<DuelInput, 2> inputs;
  double acc = 0;  // time not yet stepped
  double born = 0;
  std::array<bool, 2> ready = {}, live = {};  // live: has sent an input while the fight ran
  std::array<double, 2> heard = {};
  std::array<std::optional<MoveBudget>, 2> budget;
  std::array<int64_t, 2> ack = {}, ping = {-1, -1}, fire_count = {};
  int64_t states = 0;  // snapshots sent

  std::vector<int> away;  // in the order they went
  std::array<double, 2> left = {AWAY_WAIT, AWAY_WAIT};
  int64_t told = -1;  // seconds last announced

  // Rows of recent steps; every snapshot repeats them, as snapshots get lost.
  struct LoggedEvent {
    int64_t tick;
    Value row;
  };
  std::deque<LoggedEvent> events;
  int64_t tick = 0, event_count = 0;

  bool is_away(int side) const { return std::find(away.begin(), away.end(), side) != away.end(); }
};

}  // namespace kelbrin
