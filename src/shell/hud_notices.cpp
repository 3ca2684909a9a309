#include "shell/hud_notices.h"

#include <algorithm>

#include "game/catalogue/heroes.h"
#include "game/game_core.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/conquest_rules.h"
#include "game/rules/event_rules.h"
#include "game/rules/hero_rules.h"
#include "game/rules/mail_rules.h"
#include "game/rules/vip_rules.h"

namespace kelbrin {

namespace {

constexpr double TROPHY_HOURS = 2;  // worth a visit

bool gifts_wait(const GameCore& core) {
  return AllianceRules::joined(core) && !AllianceRules::gifts(core).empty();
}

bool rewards_wait(const GameCore& core) {
  if (EventRules::login_state(core).ready || VipRules::chest_ready(core)) return true;
  return gifts_wait(core) ||
         std::ranges::any_of(core.list<Letter>("mail"), [](const View<Letter>& letter) {
           return !letter.flag("claimed", true);
         });
}

bool heroes_wait(const GameCore& core) {
  return HeroRules::free_ready(core) || std::ranges::any_of(Heroes::DEFS, [&](const Hero& hero) {
           return !HeroRules::owned(core, hero.id) &&
                  HeroRules::shards(core, hero.id) >= HeroRules::UNLOCK_SHARDS;
         });
}

constexpr HudNotice NOTICES[] = {
    {"screen.events", false,
     [](const GameCore& core) -> int64_t { return EventRules::has_claimable(core); }},
    {"screen.rewards", false, [](const GameCore& core) -> int64_t { return rewards_wait(core); }},
    {"screen.conquest", false,
     [](const GameCore& core) -> int64_t {
       return ConquestRules::cleared(core) > 0 && ConquestRules::loot_hours(core) >= TROPHY_HOURS;
     }},
    {"screen.heroes", false, [](const GameCore& core) -> int64_t { return heroes_wait(core); }},
    {"screen.alliance", false,
     [](const GameCore& core) -> int64_t {
       return !AllianceRules::joined(core) || gifts_wait(core) || AllianceRules::others(core) > 0 ||
              AllianceRules::applications(core) > 0;
     }},
    {"screen.troops", false,
     [](const GameCore& core) -> int64_t {
       return ArmyRules::wounded_total(core) > 0 && core.section<Job>("healing").empty();
     }},
    {"screen.mail", true, [](const GameCore& core) { return MailRules::unread(core); }},
};

}  // namespace

std::span<const HudNotice> hud_notices() {
  return NOTICES;
}

}  // namespace kelbrin
