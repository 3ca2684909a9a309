#include "online/demonstration.h"

#include "core/format.h"
#include "core/json.h"
#include "core/log.h"
#include "game/game.h"
#include "game/game_link.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/world_map.h"

namespace kelbrin::Demonstration {

Task<> march(GameLink& link, Game& game, FrameWaits& waits) {
  const auto preset = co_await link.request("dev_preset", {{"preset", "mid"}});
  log_info("net", "пробный прогресс: " + to_json(preset.record()));
  const GameCore& core = game.core;
  const WorldSite* camp = nullptr;
  for (const WorldSite& site : WorldMap::sites()) {
    const Vec2 away = (site.cell - core.home_cell).centre() - Cell{}.centre();
    if (site.kind == WorldSite::Kind::CAMP && site.level <= 10 && away.length() <= 30 &&
        !WorldMap::claimed(core, site)) {
      camp = &site;
      break;
    }
  }
  if (!camp) co_return;
  const View<> troops = ArmyRules::best_army(core, ArmyRules::march_limit(core));
  const auto march = co_await link.request("march", {{"site", camp->id}, {"troops", troops}});
  log_info("net", fill("пробный марш на лагерь %s ур. %d: %s, штаб %d",
                       {camp->id, camp->level, to_json(march.record()), BaseRules::hq(core)}));
  co_await waits.seconds(1);
  const auto finish = co_await link.request("dev_finish", {});
  log_info("net", "пробный бой: " + to_json(finish.record()));
}

void log_world(Game& game) {
  log_info("net", fill("общий мир: разбито лагерей %d",
                       {game.core.section<World>("world").dict("camps").size()}));
}

}  // namespace kelbrin::Demonstration
