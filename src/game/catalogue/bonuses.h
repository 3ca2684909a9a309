// What research, running boosts, VIP levels, heroes, vehicles, buildings and alliance technology
// add to. game/rules/bonus.h sums it up.
#pragma once

#include <string_view>

#include "core/name.h"

namespace kelbrin {

inline constexpr std::string_view BONUSES[] = {
    // Work.
    "build_speed", "research_speed", "train_speed", "heal_speed", "builder",
    // The economy.
    "prod_gold", "prod_steel", "prod_oil", "prod_all", "store_hours", "protect", "hospital_cap",
    // Marches.
    "march_speed", "march_size", "march_queue", "gather_speed", "load", "conquest_loot",
    // Fights.
    "inf_atk", "tank_atk", "art_atk", "all_atk", "atk_all", "inf_def", "tank_def", "art_def",
    "all_def", "inf_hp", "tank_hp", "art_hp", "all_hp", "shield"};
using BonusName = Name<BONUSES>;
using BonusId = Id<BONUSES>;

}  // namespace kelbrin
