// The twelve heroes, and what their levels and stars are worth.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "core/geometry.h"
#include "core/message_id.h"

namespace kelbrin {

enum class HeroSkill : uint8_t {
  EXTRA_HIT,  // the class strikes the front again
  BACKLINE,   // a separate hit on the back rows
  SHIELD,     // the class takes less damage
};

struct Hero {
  std::string_view id;
  MessageId name;
  MessageId title;
  std::string_view cls;  // troop class the hero leads
  std::string_view rarity;
  MessageId bio;

  struct Battle {
    MessageId name;
    HeroSkill kind = HeroSkill::EXTRA_HIT;
    std::array<uint8_t, 3> rounds{};  // battle rounds in which it fires; 0 fills the rest
    double mult = 0.3;
    constexpr bool fires(int64_t round) const {
      for (uint8_t one : rounds) {
        if (one != 0 && one == round) return true;
      }
      return false;
    }
  } battle;
  struct Command {
    MessageId name;
    std::string_view stat;  // "atk", "def" or "hp" of the hero's class
  } command;
  struct Special {
    MessageId name;
    std::string_view key;  // bonus key
  } special;
};

namespace Heroes {

inline constexpr std::array<std::string_view, 3> RARITIES = {"rare", "epic", "legendary"};
inline constexpr int64_t MAX_STARS = 5;
// Tokens from each star to the next.
inline constexpr std::array<int64_t, 4> STAR_SHARDS = {10, 20, 40, 80};
// Tokens for a hero that is already owned.
inline constexpr int64_t DUPLICATE_SHARDS = 10;
// In display order, legendary first. Recruiting picks from this order.
extern const std::array<Hero, 12> DEFS;

// Unknown rarities read as the lowest one, other unknown keys as empty.
MessageId rarity_name(std::string_view rarity);
MessageId stat_name(std::string_view stat);
MessageId special_name(std::string_view key);
Color rarity_color(std::string_view rarity);

// Null for an unknown id.
const Hero* def(std::string_view id);
std::string name_of(std::string_view id);
std::string_view rarity_of(std::string_view id);
std::string_view cls_of(std::string_view id);
int64_t level_cap(int64_t stars);
int64_t xp_to_next(int64_t level);
// Tokens for the next star; 0 when there is none.
int64_t star_cost(int64_t stars);
double star_k(int64_t stars);
double command_pct(std::string_view id, int64_t level, int64_t stars);
double battle_mult(std::string_view id, int64_t stars);
double special_pct(std::string_view id, int64_t stars);
int64_t power(std::string_view id, int64_t level, int64_t stars);
std::string portrait_path(std::string_view id);

}  // namespace Heroes
}  // namespace kelbrin
