#include "game/rules/stats.h"

#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/hero_rules.h"
#include "game/rules/research_rules.h"

namespace kelbrin::Stats {

int64_t power(const GameCore& core) {
  return BaseRules::power(core) + ArmyRules::power(core) + HeroRules::power(core) +
         ResearchRules::power(core);
}

Dict parts(const GameCore& core) {
  return {{"Buildings", BaseRules::power(core)},
          {"Troops", ArmyRules::power(core)},
          {"Heroes", HeroRules::power(core)},
          {"Research", ResearchRules::power(core)}};
}

}  // namespace kelbrin::Stats
