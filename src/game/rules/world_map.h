// The shared world map: 128 × 128 cells with the bases of generals, raider camps and resource
// fields, and what belongs to a site of each level. The sites are placed by fixed hashes, so every
// client and the server have the same ones; what became of them lies in the "world" section of the
// game state. There are two worlds: players see the flat one.
#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/message_id.h"
#include "core/value.h"
#include "game/amounts.h"
#include "game/i18n.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;
struct WorldBake;
class WorldRelief;

struct WorldSite {
  enum class Kind : uint8_t {
    BASE,   // of a general
    FIELD,  // of a resource
    CAMP,   // of raiders
  };
  std::string id;  // "s" and the number of the site
  Cell cell;       // its centre
  Kind kind = Kind::BASE;
  int64_t level = 1;
  std::string_view res = {};  // fields only
  int64_t general = -1;       // bases only: number for Bots::general
};

namespace WorldMap {

inline constexpr int SIZE = 128;  // cells a side
inline constexpr Cell HOME{64, 64};
// Marches take this long for a cell, before bonuses.
inline constexpr double SECONDS_PER_CELL = 2.5;
// Resources that one soldier carries.
inline constexpr double LOAD_PER_UNIT = 12;
// Seconds for which a beaten general's base is shielded.
inline constexpr double BASE_SHIELD = 7200;

// Is the world the flat one? It is unless somebody asks for the other before the world is made.
bool flat();
// Forgets the other world. Only while no game, view or server runs, like the next one.
void set_flat(bool on);
// Forgets sites and land, and with them all that is PerWorld: the next call makes them again.
void reset_cache();
// Makes the world anew and keeps it, also as a record for the package; the field of the world map
// adds its pictures.
Edit<WorldBake> bake_fresh();
// Is a packaged record ignored from now on?
void force_fresh(bool on);
// A picture of the ground, as a PNG file: from the packaged record, empty without one.
std::string_view baked_picture(std::string_view name);
// Grows with each world that is forgotten.
int edition();
// States made for another version start the map afresh. Each world has its own.
int64_t version();

// Half the side of the square that a site occupies, in cells.
int radius(WorldSite::Kind kind);

// In placement order. Sites and land are made at the first call.
const std::vector<WorldSite>& sites();
const WorldRelief& relief();
// Null when there is none.
const WorldSite* site(std::string_view id);
std::vector<const WorldSite*> sites_in(const CellRect& cells);
// Sites whose centre lies within the distance.
std::vector<const WorldSite*> sites_near(Vec2 point, double distance);
// Is the site not shown, because a player lives there or free bases are hidden?
bool hidden(const GameCore& core, const WorldSite& site);
// Does a real player's base stand there?
bool claimed(const GameCore& core, const WorldSite& site);
// The unclaimed sites of these kinds, the nearest to the player's base first.
std::vector<const WorldSite*> nearest(const GameCore& core,
                                      std::initializer_list<WorldSite::Kind> kinds);

int64_t field_amount(int64_t level);
// Resources an hour.
double gather_rate(int64_t level);
// Armies are sides of a battle, with bonuses and without heroes.
Edit<BattleSide> camp_army(int64_t level);
Edit<BattleSide> base_army(int64_t level);
Edit<BattleSide> site_army(const WorldSite& site);
Edit<BattleSide> raid_army(double power, int64_t level);
int64_t army_power(const View<BattleSide>& army);
RewardBundle camp_reward(int64_t level);
RewardBundle base_loot(int64_t level);

MessageId camp_name(int64_t level);
// One sentence about a kind of field.
MessageId field_about(std::string_view resource);
// For translated texts like "%s Lv. %d". No site is a "Target".
Message site_name(const WorldSite* site, double player_power = 0);
// One way, never below 5 seconds.
double travel_seconds(Cell from, Cell to, double speed_bonus = 0);

}  // namespace WorldMap

// Something that is made of the world at the first call, and anew for another world: for one
// thread.
//
//   static PerWorld<TextureRef> made;
//   return made.get(paint_overview);
template <class T>
class PerWorld {
 public:
  template <class Make>
  const T& get(Make make) {
    if (!value_ || edition_ != WorldMap::edition()) {
      value_.reset();
      value_ = make();
      edition_ = WorldMap::edition();
    }
    return *value_;
  }

 private:
  std::optional<T> value_;
  int edition_ = 0;
};

}  // namespace kelbrin
