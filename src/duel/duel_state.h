// The records of one fight. Tank kinds, weapons and effects are positions in its `DuelTables`.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/geometry.h"
#include "core/name.h"
#include "duel/duel_tables.h"

namespace kelbrin {

// What one side does in a step. Sticks give `move`: where to go and how fast. Keys give `turn` and
// `ahead`.
struct DuelInput {
  Vec2 move;
  double turn = 0, ahead = 0;  // -1 to 1; turning right and driving forward are positive
  Vec2 aim;                    // only its direction counts, and only when it is longer than 0.3
  bool fire = false;

  static DuelInput stick(Vec2 move, Vec2 aim, bool fire);
  static DuelInput keys(double turn, double ahead, Vec2 aim, bool fire);
};

struct RunningEffect {
  double left = 0;    // seconds; 0 = not running
  int level = 0;      // 0 = without a level
  double damage = 0;  // fraction carried to the next step
};

// Where a tank stands: all that driving and hit tests need to know of the other one.
struct DuelBody {
  Vec2 pos;
  double heading = 0;
  int kind = 0;
  bool alive = true;
};

struct DuelTankState {
  int kind = 0;
  Vec2 pos;
  double heading = 0, turret = 0;
  int hp = 0;
  int star = 1;
  std::vector<RunningEffect> effects;  // one for each effect there is

  // Weapon.
  double reload = 0;                                        // until it can fire
  std::array<double, DuelWeapon::MOST_CHARGES> loads = {};  // the same for each charge
  double charge = 0, charge_dir = 0;                        // a beam about to leave, and where to
  double burn = 0;                                          // seconds of flame left
  bool burn_hit = false;                                    // it touches the foe in this step
  bool burn_counted = false;                                // it has been counted as a hit
  double burn_acc = 0;              // fraction of its damage carried to the next step
  double jet_in = 0, jet_hold = 0;  // to the next puff; how long the last touch still counts
  int volley = 0;                   // shells still to leave
  double volley_in = 0;
  int volley_weapon = -1, volley_star = 1;

  double zone_acc = 0;  // fraction of the burning ground's damage

  // Driving and contact.
  bool back = false;                // reversing under the stick
  std::optional<Vec2> was;          // where it stood after the last contact pass
  Vec2 shoved;                      // sum of all pushes it got
  std::optional<double> push_left;  // how far it can still push, cells

  DuelBody body() const { return {pos, heading, kind, hp > 0}; }
};

struct DuelShell {
  Vec2 pos, dir;
  double flown = 0;
  int side = 0, dmg = 0, star = 1, weapon = 0;
  double lag = 0;  // how late its shooter saw the foe
};

struct DuelBeam {
  Vec2 from, dir;
  double stop = 0;  // distance to where it ends
  double speed = 0, length = 0, half = 0;
  double flown = 0, head = 0, tail = 0, swept = 0;
  int side = 0, dmg = 0, star = 1, weapon = 0;
  double lag = 0;
  struct Through {
    double distance;
    int object;
  };
  std::vector<Through> through;  // buildings it passes
  int stop_object = -1;
};

// A cloud of burning fuel or acid on its way.
struct DuelPuff {
  Vec2 pos, dir, drift;
  double flown = 0;
  int side = 0, star = 1, weapon = 0;
  double lag = 0;
};

struct DuelBuilding {
  double full = 0, hp = 0;  // full 0: cannot be destroyed
  int stage = 0;
  // Its fire, if it burns.
  double fire_end = 0, fire_acc = 0;
  int fire_side = 0, fire_element = 0, fire_level = 1;
  bool destructible() const { return full > 0; }
};

struct DuelPickup {
  int kind = 0;  // position in DuelTables::items
  Vec2 pos;
};

inline constexpr std::string_view DUEL_EVENTS[] = {"shot", "hit", "blast", "fade", "beam",
                                                   "beam_hit", "zone", "stage", "pick_star",
                                                   "pick_boost", "pick_heal", "pick_curtain",
                                                   // Bursts of weapons.
                                                   "frag", "nuke", "acid"};
using DuelEventName = Name<DUEL_EVENTS>;

// What a view hears and shows.
struct DuelEvent {
  DuelEventName kind;
  Vec2 at;
  int side = -1, star = 0;
  std::optional<Vec2> to;  // "beam": its end; "zone": where the stroke began
  struct Zone {
    double radius;
    int element, level;
  };
  std::optional<Zone> zone;
  struct Stage {
    int object, stage;
  };
  std::optional<Stage> stage;
};

struct DuelFightStats {
  static constexpr int SHOTS = 0, SHELLS = 1, HITS = 2, DMG = 3;
  int64_t shots = 0, shells = 0, hits = 0, dmg = 0, taken = 0, healed = 0;
  std::array<std::array<int64_t, 4>, 5> by = {};  // by star: shots, shells, hits, damage
  std::array<int64_t, 4> picked = {};             // by item, in the order of DuelTables::items

  std::array<int64_t, 4>& star(int star) { return by[std::clamp(star, 1, 5) - 1]; }
  Dict record(const DuelTables& tables) const;
};

}  // namespace kelbrin
