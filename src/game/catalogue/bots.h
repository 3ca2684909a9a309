// The simulated people of the offline world: ten alliances with their members, and the generals
// whose bases stand on the map. Nobody is stored: a hash of the numbers gives the same people
// again.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

namespace kelbrin {

struct BotAlliance {
  std::string_view tag;
  std::string_view name;
  double factor = 1;  // of its members' power
};

struct BotMember {
  std::string_view name;
  std::string_view rank;  // "R5" … "R1"
  int64_t power = 0;
  bool online = false;
};

struct BotGeneral {
  std::string_view name;
  std::string_view tag;
  int64_t alliance = 0;
  int64_t power = 0;
  int64_t level = 0;
};

// Who is online changes from day to day of the calendar; how strong people have become goes by the
// days for which the player's own game has lasted.
struct BotDays {
  int64_t today = 0;
  int64_t played = 0;
};

namespace Bots {

inline constexpr int64_t MY_ALLIANCE = 0;
inline constexpr int64_t MEMBERS = 32;
extern const std::array<std::string_view, 50> CALLSIGNS;
extern const std::array<BotAlliance, 10> ALLIANCES;

// Noise in [0, 1): the source of every simulated actor's choices.
double unit(int64_t a, int64_t b);
int64_t hash(int64_t a, int64_t b);

// Indexes wrap around.
std::string_view alliance_tag(int64_t index);
std::string_view alliance_name(int64_t index);

BotMember member(int64_t alliance, int64_t index, double player_power, BotDays days);
std::vector<BotMember> members(int64_t alliance, double player_power, BotDays days);
int64_t alliance_power(int64_t alliance, double player_power, BotDays days);
BotGeneral general(int64_t index, double player_power);

}  // namespace Bots
}  // namespace kelbrin
