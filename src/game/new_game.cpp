// How a game begins.
#include "core/clock.h"
#include "core/format.h"
#include "game/commands.h"
#include "game/i18n.h"
#include "game/rules/mail_rules.h"
#include "game/rules/world_map.h"

namespace kelbrin {

namespace {

int64_t seed_of(double created) {
  return modulo(to_whole(created), 2147483647);
}

// In the language of now. Filled as it is: the digits of a name are not grouped.
std::string newcomer_name(double created) {
  return fill(I18n::text("General-%04d"_t), {seed_of(created) % 10000});
}

}  // namespace

Dict GameCommands::new_state() {
  const double now = clock().unix_time();
  Edit<SavedGame> state{
      {"v", GameCore::VERSION},
      {"clock", now},
      {"rng", seed_of(now)},
      {"world_v", WorldMap::version()},
      {"profile",
       Edit<Profile>{
           {"name", newcomer_name(now)}, {"avatar", 0}, {"created", now}, {"vip_points", 0}}},
      {"res", Dict{{"gold", 3000}, {"steel", 600}, {"oil", 0}, {"diamonds", 300}}},
      {"slots", Dict{{"hq", Edit<Plot>{{"level", 1}, {"since", now}}}}},
      {"troops", Dict{{"inf_1", 60}}},
      {"heroes", Dict{{"grach", Edit<HeroRecord>{{"level", 1}, {"xp", 0}, {"stars", 1}}}}},
      {"squad", List{"grach"}},
      {"items", Dict{{"speed_5m", 5},
                     {"speed_1m", 10},
                     {"gold_1k", 5},
                     {"xp_100", 10},
                     {"recruit_token", 1},
                     {"chest_common", 1}}},
      {"conquest", Dict{{"stage", 1}}},
      {"quests", Edit<QuestRecord>{{"main", 0}}},
      {"mail", List{}},
  };
  return state.handle();
}

void GameCommands::start_new(GameCore& core) {
  core.state = new_state();
  MailRules::send(
      core, "Northern Union HQ"_t,
      "General, the base is yours. Build, train troops, gather heroes. Quests at the bottom of "
      "the screen will guide your first steps."_t,
      {{"diamonds", 200}, {"speed_5m", 3}});
}

void GameCommands::translate_name(GameCore& core) {
  Edit<Profile> profile = core.section<Profile>("profile");
  // Later on the name is known, and so is the face that comes with it.
  const bool known = core.section<QuestRecord>("quests").whole("main") > 0;
  if (known || profile.flag("renamed")) return;
  profile.set("name", newcomer_name(profile.num("created")));
  core.touch(ChangeTopic::PROFILE);
}

}  // namespace kelbrin
