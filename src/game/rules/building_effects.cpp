#include "game/rules/building_effects.h"

#include "core/format.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/troops.h"
#include "game/i18n.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/march_rules.h"

namespace kelbrin {

std::vector<BuildingEffect> building_effects(const GameCore& core, std::string_view type,
                                             int64_t level) {
  if (level <= 0) return {};
  const auto percent = [](int64_t amount) { return fill("+%d%%", {amount}); };
  const auto brief = [](int64_t amount) { return Res::short_text(static_cast<double>(amount)); };

  if (const std::string_view resource = Buildings::produces(type); !resource.empty()) {
    const double hourly = BaseRules::rate(core, type, level);
    return {{I18n::fmt("%s per hour"_t, {Res::name_of(resource)}), Res::short_text(hourly)},
            {"Storage before collect"_t, Res::short_text(hourly * BaseRules::stored_hours(core))}};
  }
  if (!Buildings::trains(type).empty()) {
    return {{"Training batch"_t, std::to_string(Buildings::batch(level))},
            {"Top tier"_t, std::string(Troops::roman(Buildings::troop_tier(level)))}};
  }
  if (type == "hq") return {{"Building level cap"_t, std::to_string(level)}};
  if (type == "hospital")
    return {{"Wounded capacity"_t, brief(ArmyRules::hospital_capacity(core, level))}};
  if (type == "recruit")
    return {{"Free recruit"_t, I18n::fmt("every %d h"_t, {Buildings::recruit_hours(level)})}};
  if (type == "comms")
    return {{"Ally help"_t, I18n::fmt("up to %d times"_t, {Buildings::help_limit(level)})}};
  if (type == "lab") return {{"Research speed"_t, percent(level)}};
  if (type == "command") {
    return {{"March slots"_t, std::to_string(MarchRules::limit(core, level))},
            {"Squad size"_t, brief(ArmyRules::march_limit(core, level))}};
  }
  if (type == "depot")
    return {{"Protected per resource"_t, brief(Buildings::protected_amount(level))}};
  if (type == "power") return {{"Production bonus"_t, percent(level)}};
  if (type == "tesla") return {{"Defense power"_t, brief(Buildings::tesla_defense(level))}};
  return {};
}

}  // namespace kelbrin
