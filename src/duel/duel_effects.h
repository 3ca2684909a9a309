// How tanks, weapons, effects and items look, for everything that shows them. The answers hold
// until the next content refresh.
#pragma once

#include <string_view>
#include <vector>

#include "content/modules.h"
#include "core/message_id.h"
#include "duel/duel_state.h"

namespace kelbrin::DuelEffects {

// An unknown kind looks like the first one; without any tank the look is empty.
const TankLook& tank(std::string_view kind);
// Empty for what is not there.
const WeaponLook& weapon_look(std::string_view weapon);
const EffectLook& look(std::string_view effect);

// What lies on the field to be picked up.
struct ItemLook {
  std::string_view kind;
  MessageId stat_label;  // of its line in the statistics
  Color color;
};
inline constexpr ItemLook ITEMS[] = {{"star", "Stars"_t, {1, 0.85f, 0.2f}},
                                     {"heal", "Medkits"_t, {0.4f, 1, 0.5f}},
                                     {"boost", "Boosts"_t, {0.4f, 0.8f, 1}},
                                     {"curtain", "Curtains"_t, {1, 0.3f, 0.25f}}};
// White for anything else.
Color item_color(std::string_view kind);

// The timed effects that a tank has running, in the order of its tables; they own the ids.
struct Active {
  std::string_view id;
  double left = 0;  // seconds
  int level = 0;    // 0 = without a level
};
std::vector<Active> active(const DuelTables& tables, const DuelTankState& tank);
// The tank pulses in the colour of the first effect that has one.
Color tint(const std::vector<Active>& effects, double time);

}  // namespace kelbrin::DuelEffects
