#include "game/rules/bonus.h"

#include <algorithm>

#include "game/catalogue/buildings.h"
#include "game/catalogue/heroes.h"
#include "game/catalogue/research.h"
#include "game/catalogue/shop.h"
#include "game/game_core.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/hero_rules.h"
#include "game/rules/vip_rules.h"

namespace kelbrin::Bonus {

double value(const GameCore& core, BonusId bonus) {
  const std::string_view key = bonus;
  double sum = 0;
  for (auto [id, level] : core.section<ResearchRecord>("research").dict("levels")) {
    const ResearchNode* node = Research::node(id);
    if (node && node->key == key) sum += node->step * static_cast<double>(level.whole());
  }
  if (boost_left(core, key) > 0) sum += core.map<Boost>("boosts")[key].num("pct");
  sum += Shop::vip_perk(VipRules::level(core), key);
  for (auto [id, entry] : core.map<HeroRecord>("heroes")) {
    const Hero* hero = Heroes::def(id);
    if (hero && hero->special.key == key)
      sum += Heroes::special_pct(id, HeroRules::stars(core, id));
  }
  sum += AllianceRules::tech_bonus(core, key);
  if (bonus == "prod_all") sum += Buildings::power_bonus(BaseRules::level(core, "power"));
  if (bonus == "research_speed") sum += 0.01 * static_cast<double>(BaseRules::level(core, "lab"));
  return sum;
}

double duration(const GameCore& core, BonusId bonus, double seconds) {
  return seconds / (1 + std::max(0.0, value(core, bonus)));
}

double boost_left(const GameCore& core, BonusId bonus) {
  const ViewMap<Boost> boosts = core.map<Boost>("boosts");
  return boosts.has(bonus) ? std::max(0.0, boosts[bonus].num("end") - core.now()) : 0;
}

}  // namespace kelbrin::Bonus
