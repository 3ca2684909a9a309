#include "game/catalogue/bots.h"

#include <algorithm>

#include "core/hashes.h"

namespace kelbrin {

constinit const std::array<std::string_view, 50> Bots::CALLSIGNS = {
    "Eagle",     "Swift",   "Thunder",  "Caspian", "Smith",   "Frost",   "Wind",      "Dune",
    "Sedge",     "Poplar",  "Blizzard", "Falcon",  "Boar",    "Flint",   "Serpent",   "Owl",
    "Hawk",      "Granite", "Storm",    "Fox",     "Leopard", "Chill",   "Frontier",  "Maple",
    "Hammer",    "Zenith",  "Whirl",    "Pine",    "Sentry",  "Feather", "Flame",     "Pike",
    "Cliff",     "Bayonet", "Ash",      "Flash",   "Thistle", "Bugle",   "Cordon",    "Rook",
    "Avalanche", "Rostov",  "Taiga",    "Pool",    "Alder",   "Surf",    "Peregrine", "Fog",
    "Squall",    "Amber"};

constinit const std::array<BotAlliance, 10> Bots::ALLIANCES = {{
    {"NST", "Northern Storm", 1.0},
    {"STL", "Steel Legion", 1.6},
    {"WLF", "Wolf Pack", 1.3},
    {"HWK", "Hawks", 0.9},
    {"ARM", "Armor", 1.1},
    {"RDN", "Red Dawn", 0.8},
    {"TGA", "Taiga", 0.7},
    {"SRF", "Surf", 0.6},
    {"ZNT", "Zenith", 0.5},
    {"FRT", "Frontier", 0.45},
}};

namespace Bots {
namespace {

constexpr std::string_view RANKS[] = {"R5", "R4", "R4", "R4", "R3", "R3", "R3", "R3", "R3", "R3"};
constexpr int64_t SOLDIERS_FROM = std::size(RANKS);
constexpr int64_t RECRUITS_FROM = 22;

std::string_view rank_of(int64_t index) {
  if (index < SOLDIERS_FROM) return RANKS[std::max<int64_t>(0, index)];
  return index < RECRUITS_FROM ? "R2" : "R1";
}

const BotAlliance& row(int64_t index) {
  return ALLIANCES[modulo(index, ALLIANCES.size())];
}

std::string_view callsign(int64_t number) {
  return CALLSIGNS[modulo(number, CALLSIGNS.size())];
}

}  // namespace

int64_t hash(int64_t a, int64_t b) {
  return actor_hash(a, b);
}

double unit(int64_t a, int64_t b) {
  return actor_unit(a, b);
}

std::string_view alliance_tag(int64_t index) {
  return row(index).tag;
}

std::string_view alliance_name(int64_t index) {
  return row(index).name;
}

BotMember member(int64_t alliance, int64_t index, double player_power, BotDays days) {
  // The leader is always far ahead.
  const double spread =
      index == 0 ? 3.0 : 0.3 + 2.2 * unit(wrap_add(wrap_mul(100, alliance), index), 5);
  const double base = std::max(20000.0, player_power) * spread * row(alliance).factor;
  const double growth = 1 + 0.01 * static_cast<double>(days.played) * unit(index, 9);
  return {callsign(wrap_add(wrap_mul(7, index), wrap_mul(13, alliance))), rank_of(index),
          to_whole(base * growth), unit(index, days.today) < 0.35};
}

std::vector<BotMember> members(int64_t alliance, double player_power, BotDays days) {
  std::vector<BotMember> all;
  for (int64_t i = 0; i < MEMBERS; ++i) all.push_back(member(alliance, i, player_power, days));
  return all;
}

int64_t alliance_power(int64_t alliance, double player_power, BotDays days) {
  int64_t sum = 0;
  for (int64_t i = 0; i < MEMBERS; ++i)
    sum = wrap_add(sum, member(alliance, i, player_power, days).power);
  return sum;
}

BotGeneral general(int64_t index, double player_power) {
  const int64_t alliance = 1 + hash(index, 21) % 9;  // never the one that players are offered first
  const double power = std::max(15000.0, player_power) * (0.4 + 2.0 * unit(index, 17));
  const int64_t level = std::clamp<int64_t>(to_whole(4 + 22 * unit(index, 29)), 3, 30);
  return {callsign(wrap_add(wrap_mul(11, index), 5)), alliance_tag(alliance), alliance,
          to_whole(power), level};
}

}  // namespace Bots
}  // namespace kelbrin
