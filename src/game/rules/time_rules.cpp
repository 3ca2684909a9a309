#include "game/rules/time_rules.h"

#include <algorithm>

#include "game/game_core.h"
#include "game/rules/base_rules.h"
#include "game/rules/conquest_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/march_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/shop_rules.h"

namespace kelbrin::TimeRules {

double next_change(const GameCore& core) {
  const double now = core.now();
  double next = now + std::min(GameDays::day_left(core), ShopRules::merchant_left(core));
  const auto mind = [now, &next](double moment) {
    if (moment > now) next = std::min(next, moment);
  };
  for (const auto& [id, boost] : core.map<Boost>("boosts")) mind(boost.num("end"));
  mind(core.section<RecruitRecord>("recruit").num("free_at"));
  for (const View<Job> job : core.list<Job>("builds")) {
    mind(job.num("end") - BaseRules::free_seconds(core));
  }
  mind(ConquestRules::loot_grows_at(core));
  mind(MarchRules::next_site_change(core));
  for (const View<Rally> rally : RallyRules::list(core)) mind(rally.num("launch"));
  return next;
}

}  // namespace kelbrin::TimeRules
