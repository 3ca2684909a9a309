// The building types, the fixed plots of the base, what the headquarters asks for, and every
// formula that depends on a building's level.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/messages.h"
#include "core/name.h"
#include "game/amounts.h"
#include "game/catalogue/pages.h"

namespace kelbrin {

// What can be done with a building. Every one has its button on the base.
inline constexpr std::string_view BUILDING_ACTIONS[] = {
    "info",    "upgrade", "build",    "speed", "train",   "research",
    "recruit", "heal",    "alliance", "march", "collect", "quests"};
using ActionName = Name<BUILDING_ACTIONS>;

// Everything that tells one kind of building from another. Its pictures carry its id.
struct BuildingType {
  std::string_view id;
  MessageId name;
  int width = 2;  // in cells
  int height = 2;
  double time_k = 0.6;
  double cost_k = 0.5;
  double power_k = 1.0;
  std::string_view produces = {};  // resource id
  double rate = 0;                 // per hour at level 1
  std::string_view trains = {};    // troop class
  ActionName action = {};          // what a finished one offers besides upgrades
  PageName page = {};              // that the action needs
  double box_height = 1.4;         // in levels; stands for a missing picture
  MessageId about = {};
};

struct BuildingSlot {
  std::string_view id;
  std::string_view type;
  int unlock = 1;  // headquarters level that opens the plot

  constexpr operator std::string_view() const { return id; }
};

namespace Buildings {

inline constexpr int64_t MAX_LEVEL = 30;
// Hours of production that a producer stores.
inline constexpr double STORE_HOURS = 8.0;
// Levels from which each art tier is shown.
inline constexpr std::array<int64_t, 3> TIER_FROM = {1, 10, 20};

extern const std::array<BuildingType, 16> TYPES;
inline constexpr std::array<BuildingSlot, 19> SLOTS = {{
    {"hq", "hq", 1},
    {"refinery_1", "refinery", 1},
    {"barracks", "barracks", 1},
    {"steel_1", "steel", 2},
    {"hospital", "hospital", 2},
    {"factory", "factory", 3},
    {"recruit", "recruit", 3},
    {"artillery", "artillery", 4},
    {"comms", "comms", 4},
    {"lab", "lab", 5},
    {"derrick_1", "derrick", 5},
    {"command", "command", 6},
    {"depot", "depot", 6},
    {"power", "power", 7},
    {"radar", "radar", 7},
    {"derrick_2", "derrick", 8},
    {"tesla_1", "tesla", 8},
    {"derrick_3", "derrick", 12},
    {"tesla_2", "tesla", 12},
}};

using PlotId = Id<SLOTS>;

struct Need {
  std::string_view slot;
  int64_t level = 0;
};

// Null for an unknown id.
const BuildingSlot* slot(PlotId slot_id);
const BuildingType* def(std::string_view type);
// Empty for an unknown plot.
std::string_view type_of(PlotId slot_id);
std::string name_of(std::string_view type);
std::pair<int, int> size_of(std::string_view type);
int tier(int64_t level);

// Rounds to two significant digits: the costs and amounts of the catalogue.
int64_t nice(double value);

ResourceCost cost(std::string_view type, int64_t level);
double build_seconds(std::string_view type, int64_t level);
int64_t power(std::string_view type, int64_t level);
// What must stand before the plot can be built up to the level.
std::vector<Need> needs(PlotId slot_id, int64_t level);
// Base production an hour.
int64_t rate(std::string_view type, int64_t level);
std::string_view produces(std::string_view type);
std::string_view trains(std::string_view type);

int64_t batch(int64_t level);
int64_t troop_tier(int64_t level);
int64_t hospital_capacity(int64_t level);
// Helps that one request can receive.
int64_t help_limit(int64_t level);
int64_t march_queues(int64_t level);
int64_t march_size(int64_t level);
// Amount of each resource that a raid cannot take.
int64_t protected_amount(int64_t level);
double power_bonus(int64_t level);
int64_t tesla_defense(int64_t level);
// Hours between free recruits.
int64_t recruit_hours(int64_t level);

}  // namespace Buildings
}  // namespace kelbrin
