#include "game/rules/vip_rules.h"

#include "core/message_id.h"
#include "game/catalogue/shop.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/game_days.h"

namespace kelbrin::VipRules {

int64_t points(const GameCore& core) {
  return core.section<Profile>("profile").whole("vip_points");
}

int64_t level(const GameCore& core) {
  const int64_t held = points(core);
  int64_t level = Shop::MAX_VIP;
  while (level > 0 && held < Shop::VIP_POINTS[level]) --level;
  return level;
}

int64_t next_points(const GameCore& core) {
  return Shop::VIP_POINTS[std::min(level(core) + 1, Shop::MAX_VIP)];
}

bool has_builder(const GameCore& core) {
  return level(core) >= 2;
}

void add_points(GameCore& core, int64_t amount) {
  if (amount <= 0) return;
  const int64_t before = level(core);
  core.section<Profile>("profile").set("vip_points", capped_add(points(core), amount));
  if (const int64_t now = level(core); now > before) {
    core.notify(I18n::note("VIP %d!"_t, {now}));
    core.touch(ChangeTopic::BUILDS);  // the second builder comes with a VIP level
  }
  core.touch(ChangeTopic::PROFILE);
}

bool chest_ready(const GameCore& core) {
  return level(core) > 0 &&
         core.section<Profile>("profile").whole("vip_day", -1) != GameDays::day(core);
}

CommandResult claim_chest(GameCore& core) {
  if (!chest_ready(core)) return CommandResult::refused("VIP chest already claimed today"_t);
  core.section<Profile>("profile").set("vip_day", GameDays::day(core));
  core.grant(Shop::vip_chest(level(core)), {"VIP chest %d"_t, {level(core)}});
  core.touch(ChangeTopic::PROFILE);
  return CommandResult::done();
}

}  // namespace kelbrin::VipRules
