#include "game/rules/stats.h"

#include "core/text_id.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/hero_rules.h"
#include "game/rules/research_rules.h"

namespace kelbrin::Stats {

int64_t power(GameCore& core) {
  return BaseRules::power(core) + ArmyRules::power(core) + HeroRules::power(core) +
         ResearchRules::power(core);
}

Dict parts(GameCore& core) {
  return {{"Buildings"_t, BaseRules::power(core)},
          {"Troops"_t, ArmyRules::power(core)},
          {"Heroes"_t, HeroRules::power(core)},
          {"Research"_t, ResearchRules::power(core)}};
}

}  // namespace kelbrin::Stats
