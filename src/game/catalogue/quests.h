// The main quest chain with its endless tail, the daily missions and the activity chests.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "core/messages.h"
#include "game/amounts.h"

namespace kelbrin {

struct QuestGoal {
  enum class Kind : uint8_t {
    SLOT,     // target: plot; its building has at least the level `value`
    TYPE,     // target: building type; the best plot of it counts
    COUNTER,  // target: counter key, over the whole game
    TROOPS,   // units at home
    HERO_LEVEL,
    STAGE,  // conquest stages cleared
    POWER,
    ALLIANCE,  // belonging to one
    SQUAD,     // heroes in the lineup
  };
  Kind kind = Kind::SLOT;
  std::string_view target = {};
  int64_t value = 1;
};

struct Quest {
  Text title;  // finished in the endless tail
  MessageId section;
  std::string_view tip;  // first-time hint shown while the quest is not done
  QuestGoal goal;
  Amounts reward;
};

struct DailyMission {
  std::string_view id;
  MessageId title;
  std::string_view key;  // counter of today
  int64_t value = 1;
  int64_t points = 0;
};

struct DailyChest {
  int64_t points = 0;
  Amounts reward;
};

namespace Quests {

// Quests that are written out; generated ones follow for ever.
inline constexpr int64_t MAIN_COUNT = 38;
extern const std::array<DailyMission, 9> DAILY;
extern const std::array<DailyChest, 5> DAILY_CHESTS;

// Indexes below 0 count as 0.
Quest main_quest(int64_t index);

}  // namespace Quests
}  // namespace kelbrin
