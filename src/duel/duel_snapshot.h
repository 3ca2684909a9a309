// A fight's state as it travels: `DuelSim::snapshot` writes it, this reads it. Rows that are too
// short are filled up or left out; nothing in a message can break the reader.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "duel/duel_state.h"
#include "game/wire.h"

namespace kelbrin {

struct DuelSnapshot {
  struct Tank {
    Vec2 pos;
    double heading = 0, turret = 0;
    int hp = 0;
    double reload = 0;
    int star = 1;
    std::vector<RunningEffect> effects;
    double charge = 0, charge_dir = 0, burn = 0;
    bool burn_hit = false;
    std::vector<double> loads;  // only of a weapon with several charges

    // Writes into a tank what only the host knows: hit points, star, effects, charge and flame.
    void apply_condition(DuelTankState& tank) const;
    void apply_pose(DuelTankState& tank) const;
  };
  struct Shell {
    Vec2 pos, dir;
    int side = 0, star = 1;
  };
  struct Item {
    std::string_view kind;  // one of DuelSim::ITEM_KINDS
    Vec2 pos;
  };

  std::array<Tank, 2> tanks;
  std::vector<Shell> shells;
  std::vector<Item> items;
  std::vector<DuelEvent> events;
  int64_t first_event =
      -1;  // number of the first event within the match; -1: the numbers are unknown
  int winner = -1;
  double start_in = 0;
  std::optional<double> time;  // for how long the fight has run, seconds
  std::vector<int> stages;     // object, stage, object, stage, …
  std::vector<int> burning;    // objects on fire
  std::array<Vec2, 2> shoved;
  // Only in snapshots of the match host.
  std::optional<std::array<int64_t, 2>> ack;
  std::array<int, 2> ping = {-1, -1};
  int64_t n = 0;

  // Nothing when it lacks two tanks.
  static std::optional<DuelSnapshot> read(const View<Wire::DuelSnapshot>& record,
                                          const DuelTables& tables);
  // An event row; `to`, `zone` and `stage` are there when the row is long enough.
  static std::optional<DuelEvent> read_event(const Value& row, const DuelTables& tables);
  static List event_row(const DuelEvent& event, const DuelTables& tables);
};

// Every snapshot repeats the events of the last steps, as snapshots get lost. This gives out each
// one once.
class DuelEventsSeen {
 public:
  // The last ones of the snapshot's events; all of them when they carry no numbers.
  std::span<const DuelEvent> take_new(const DuelSnapshot& state);

 private:
  int64_t next_ = 0;  // number of the first event not seen yet
};

// Nearest thousandth, halves upward: what host and client both compute with.
double snap_milli(double value);

}  // namespace kelbrin
