// Three classes of troops in ten tiers each. A troop id is "inf_1" … "inf_10", "tank_1" …, "art_1"
// ….
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "core/message_id.h"
#include "game/amounts.h"

namespace kelbrin::Troops {

inline constexpr int64_t MAX_TIER = 10;
inline constexpr std::array<std::string_view, 3> CLASSES = {"inf", "tank", "art"};
// The order of the classes in the battle line.
inline constexpr std::array<std::string_view, 3> FRONT_ORDER = {"inf", "tank", "art"};
// Extra damage against the class that one beats.
inline constexpr double COUNTER_BONUS = 0.5;

struct Stats {
  double atk = 0;
  double def = 0;
  double hp = 0;
};

// The class that this one beats; empty for an unknown class.
std::string_view beats(std::string_view troop_class);
// The plot that trains the class; empty for an unknown class.
std::string_view building(std::string_view troop_class);

std::string_view roman(int64_t tier);
std::string id_of(std::string_view troop_class, int64_t tier);
std::string_view class_of(std::string_view troop);
int64_t tier_of(std::string_view troop);
const std::array<std::string_view, 30>& all_ids();
bool known(std::string_view troop);

std::string name_of(std::string_view troop);
// A message id, translated where it is shown.
MessageId class_name_of(std::string_view troop_class);

Stats stats(std::string_view troop);
int64_t power(std::string_view troop);
// Of one unit, with fractions.
ResourceCost cost(std::string_view troop);
double seconds(std::string_view troop);
ResourceCost batch_cost(std::string_view troop, int64_t count);
ResourceCost heal_cost(std::string_view troop, int64_t count);
double heal_seconds(std::string_view troop, int64_t count);
std::string icon_path(std::string_view troop);

}  // namespace kelbrin::Troops
