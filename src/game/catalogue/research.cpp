#include "game/catalogue/research.h"

#include <algorithm>
#include <cmath>

#include "core/format.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/resources.h"
#include "game/i18n.h"

namespace kelbrin {

constinit const std::array<ResearchNode, 28> Research::NODES = {{
    {"build_speed", "Construction crews"_t, "growth", 0, 1, 10, "build_speed", 0.02},
    {"research_speed", "Research methods"_t, "growth", 1, 0, 10, "research_speed", 0.02},
    {"train_speed", "Training standards"_t, "growth", 1, 2, 10, "train_speed", 0.02},
    {"march_size", "Large squads"_t, "growth", 2, 0, 10, "march_size", 100, ""},
    {"heal_speed", "Field medicine"_t, "growth", 2, 2, 10, "heal_speed", 0.03},
    {"march_queue", "Second march"_t, "growth", 3, 0, 1, "march_queue", 1, ""},
    {"hospital_cap", "Expanded hospital"_t, "growth", 3, 2, 5, "hospital_cap", 0.1},
    {"march_speed", "Logistics"_t, "growth", 4, 1, 10, "march_speed", 0.03},

    {"prod_gold", "Gold veins"_t, "economy", 0, 1, 10, "prod_gold", 0.03},
    {"prod_steel", "Open-hearth process"_t, "economy", 1, 0, 10, "prod_steel", 0.03},
    {"prod_oil", "Deep drilling"_t, "economy", 1, 2, 10, "prod_oil", 0.03},
    {"store_hours", "Large tanks"_t, "economy", 2, 0, 4, "store_hours", 1, "h"},
    {"protect", "Hidden warehouses"_t, "economy", 2, 2, 10, "protect", 0.05},
    {"gather_speed", "Resource gathering"_t, "economy", 3, 0, 10, "gather_speed", 0.05},
    {"load", "Load capacity"_t, "economy", 3, 2, 10, "load", 0.05},
    {"prod_all", "Industrialization"_t, "economy", 4, 1, 10, "prod_all", 0.02},

    {"inf_atk", "Bayonet combat"_t, "war", 0, 0, 10, "inf_atk", 0.02},
    {"tank_atk", "Armor-piercing shells"_t, "war", 0, 1, 10, "tank_atk", 0.02},
    {"art_atk", "Ballistics"_t, "war", 0, 2, 10, "art_atk", 0.02},
    {"inf_def", "Trench warfare"_t, "war", 1, 0, 10, "inf_def", 0.02},
    {"tank_def", "Add-on armor"_t, "war", 1, 1, 10, "tank_def", 0.02},
    {"art_def", "Battery camouflage"_t, "war", 1, 2, 10, "art_def", 0.02},
    {"inf_hp", "Field medkits"_t, "war", 2, 0, 10, "inf_hp", 0.02},
    {"tank_hp", "Crew survivability"_t, "war", 2, 1, 10, "tank_hp", 0.02},
    {"art_hp", "Covered positions"_t, "war", 2, 2, 10, "art_hp", 0.02},
    {"all_atk", "Tactics"_t, "war", 3, 0, 10, "all_atk", 0.015},
    {"all_def", "Defense"_t, "war", 3, 2, 10, "all_def", 0.015},
    {"tesla_tech", "Storm tech"_t, "war", 4, 1, 5, "all_atk", 0.05},
}};

namespace Research {
namespace {

int row_of(std::string_view id) {
  const ResearchNode* found = node(id);
  return found ? found->row : 0;
}

double scaled(double base, double growth, std::string_view id, int64_t level) {
  return base * (row_of(id) + 1) * std::pow(growth, static_cast<double>(level - 1));
}

}  // namespace

MessageId branch_name(std::string_view branch) {
  if (branch == "growth") return "Growth"_t;
  if (branch == "economy") return "Economy"_t;
  if (branch == "war") return "Warfare"_t;
  return {};
}

const ResearchNode* node(std::string_view id) {
  for (const ResearchNode& one : NODES) {
    if (one.id == id) return &one;
  }
  return nullptr;
}

std::span<const ResearchNode> in_branch(std::string_view branch) {
  const auto belongs = [branch](const ResearchNode& one) { return one.branch == branch; };
  const auto first = std::find_if(NODES.begin(), NODES.end(), belongs);
  return {first, std::find_if_not(first, NODES.end(), belongs)};
}

ResourceCost cost(std::string_view id, int64_t level) {
  const double gold = scaled(500, 1.6, id, level);
  Dict cost{{Res::GOLD, Buildings::nice(gold)}};
  if (row_of(id) >= 1) cost.set(Res::STEEL, Buildings::nice(gold * 0.5));
  if (row_of(id) >= 2) cost.set(Res::OIL, Buildings::nice(gold * 0.3));
  return cost;
}

int64_t seconds(std::string_view id, int64_t level) {
  return to_nearest(scaled(45, 1.55, id, level));
}

std::string value_text(std::string_view id, int64_t level) {
  const ResearchNode* found = node(id);
  if (!found) return {};
  const bool percent = found->unit == "%";
  std::string number =
      I18n::fmt("%.1f"_t, {found->step * static_cast<double>(level) * (percent ? 100 : 1)});
  if (number.ends_with('0')) number.resize(number.size() - 2);
  return "+" + number + std::string(found->unit);
}

int64_t power(int64_t level) {
  return wrap_mul(30, level);
}

}  // namespace Research
}  // namespace kelbrin
