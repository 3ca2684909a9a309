// Whole fights between two bots: how tanks, weapons and bots stand against each other.
#pragma once

#include <array>
#include <memory>

#include "duel/duel_map.h"
#include "duel/duel_tables.h"

namespace kelbrin {

struct BotSide {
  int kind = 0;        // position in the tables
  int star = 1;        // it begins with
  double rating = -1;  // of the bot; negative: the strongest
};

struct BotFight {
  int winner = -1;  // -1: none within the time
  double seconds = 0;
};

// The same seed gives the same fight.
BotFight fight_bots(const std::shared_ptr<const DuelMap>& map,
                    const std::shared_ptr<const DuelTables>& tables,
                    const std::array<BotSide, 2>& sides, uint64_t seed, double longest = 400);

}  // namespace kelbrin
