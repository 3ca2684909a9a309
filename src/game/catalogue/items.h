// Everything the player keeps in the bag, and the chest tables. Hero tokens ("shard_" and a hero
// id) are items without a row.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/geometry.h"
#include "core/messages.h"
#include "game/amounts.h"

namespace kelbrin {

struct ItemUse {
  enum class Kind : uint8_t {
    NONE,
    RES,      // target: resource; amount of it
    SPEED,    // target: "any", "build", "research", "train" or "heal"; amount in seconds
    BOOST,    // target: boost key; amount as a share; hours
    XP,       // amount of hero experience
    RECRUIT,  // target: "normal" or "elite"; spent by recruiting
    CHEST,    // target: chest table
    VIP,      // amount of points
    BUILDER,  // hours of a second build queue
    RENAME,   // spent by renaming
    SHARDS,   // target: hero
  };
  Kind kind = Kind::NONE;
  std::string_view target = {};
  double amount = 0;
  double hours = 0;
};

struct Item {
  std::string_view id;
  MessageId name;
  std::string_view cat;
  int grade = 0;
  std::string_view tag = {};
  ItemUse use = {};
  MessageId about = {};
};

struct ChestRow {
  double weight = 0;
  Amounts bundle;
};

namespace Items {

// In tab order.
inline constexpr std::array<std::string_view, 5> CATS = {"res", "speed", "boost", "hero", "other"};
// Tile colours by grade.
inline constexpr std::array<Color, 5> GRADE_COLORS = {{{0.36f, 0.40f, 0.45f},
                                                       {0.20f, 0.52f, 0.30f},
                                                       {0.20f, 0.42f, 0.78f},
                                                       {0.50f, 0.30f, 0.75f},
                                                       {0.80f, 0.56f, 0.16f}}};
extern const std::array<Item, 41> DEFS;
inline constexpr std::string_view SHARD = "shard_";

// Empty for an unknown category.
MessageId cat_name(std::string_view cat);
// Null for an id without a row, also for hero tokens.
const Item* def(std::string_view id);
bool exists(std::string_view id);
std::string name_of(std::string_view id);
Text about(std::string_view id);
std::string_view cat_of(std::string_view id);
int grade_of(std::string_view id);
// Its size: "10K", "+25%", "8h"; the units of times are translated.
std::string tag_of(std::string_view id);
// For hero tokens the target points into the given id.
ItemUse use_of(std::string_view id);
std::string icon_path(std::string_view id);

// Empty for an unknown table. Rolls walk the rows in order.
std::span<const ChestRow> chest(std::string_view table);
// Each bundle with its chance in percent.
std::vector<std::pair<RewardBundle, double>> chest_odds(std::string_view table);

}  // namespace Items
}  // namespace kelbrin
