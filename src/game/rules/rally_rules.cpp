#include "game/rules/rally_rules.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/message_id.h"
#include "core/text.h"
#include "game/catalogue/bots.h"
#include "game/game_core.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/battle.h"
#include "game/rules/game_days.h"
#include "game/rules/mail_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/stats.h"
#include "game/rules/war_alerts.h"
#include "game/rules/world_map.h"

namespace kelbrin::RallyRules {

namespace {

constexpr double EVERY[] = {5400, 9000};  // seconds between announcements
constexpr double FIRST = 300;
constexpr int MAX_ACTIVE = 2;       // rallies that gather at the same time
constexpr double MARCH_HOLD = 60;   // seconds that the allies need on top of the way
constexpr double MIN_SHARE = 0.25;  // of the loot
constexpr size_t NEAREST = 6;       // targets to choose from

double real(int64_t number) {
  return static_cast<double>(number);
}

// Rally id → the player's march in it.
View<> links(const GameCore& core) {
  return core.section<Membership>("alliance").dict("rally_marches");
}
Dict own_links(GameCore& core) {
  return core.section<Membership>("alliance").own_dict("rally_marches");
}
Edits<Rally> own_list(GameCore& core) {
  return core.section<Guild>("guild").own_records<Rally>("rallies");
}

int64_t position(const Views<Rally>& rallies, int64_t id) {
  for (size_t i = 0; i < rallies.size(); ++i) {
    if (rallies[i].whole("id") == id) return static_cast<int64_t>(i);
  }
  return -1;
}

// Empty when it is gone.
Edit<Rally> own_rally(GameCore& core, int64_t id) {
  const int64_t place = position(list(core), id);
  return place < 0 ? Edit<Rally>{} : own_list(core)[place];
}

void leave_rally(Edit<Rally> rally) {
  rally.set("in", std::max<int64_t>(0, rally.whole("in") - 1));
}

bool is_base(const WorldSite* site) {
  return site && site->kind == WorldSite::Kind::BASE;
}

void log_outcome(GameCore& core, const View<Rally>& rally, bool win) {
  Edits<RallyLogEntry> log = core.section<Guild>("guild").own_records<RallyLogEntry>("rally_log");
  log.insert(0, Edit<RallyLogEntry>{{"site", rally["site"]},
                                    {"level", rally.whole("level", 1)},
                                    {"leader", rally["leader"]},
                                    {"win", win},
                                    {"with", rally.list("with")},
                                    {"time", core.now()}});
  while (log.size() > LOG_SIZE) log.remove(log.size() - 1);
}

void settle_alone(GameCore& core, const View<Rally>& rally) {
  const bool win = rally.num("power") >= 0.9 * real(WorldMap::army_power(target_army(rally)));
  const std::string site = rally.text("site");
  if (win) MarchRules::site_beaten(core, site, is_base(WorldMap::site(site)));
  log_outcome(core, rally, win);
}

// Players whose march is gone or on its way home are no longer in their rally.
void drop_old_links(GameCore& core) {
  if (links(core).empty()) return;
  for (const std::string& key : links(core).keys()) {
    Edit<Rally> rally = own_rally(core, read_whole(key, -1));
    const int64_t march_id = links(core).whole(key);
    bool marching = false;
    for (const View<March> march : MarchRules::marches(core)) {
      if (march.whole("id") == march_id && MarchRules::phase(march) != "back") marching = true;
    }
    if (!rally.empty() && marching) continue;
    if (!rally.empty()) leave_rally(rally);
    own_links(core).remove(key);
    core.touch(ChangeTopic::ALLIANCE);
  }
}

void settle_due(GameCore& core) {
  Edits<Rally> rallies = own_list(core);
  for (size_t i = rallies.size(); i-- > 0;) {
    const View<Rally> rally = rallies[i];
    if (rally.whole("in") > 0 || rally.num("arrive") > core.now()) continue;
    rallies.remove(i);
    // Who came later has turned back: what the others have fought out stands.
    if (rally.has("win")) {
      log_outcome(core, rally, rally.flag("win"));
    } else {
      settle_alone(core, rally);
    }
    core.touch(ChangeTopic::ALLIANCE);
  }
}

void follow_schedule(GameCore& core) {
  Edit<Guild> guild = core.section<Guild>("guild");
  const double next = guild.num("rally_next");
  if (next == 0) {
    guild.set("rally_next", core.now() + FIRST);
    core.touch(ChangeTopic::ALLIANCE);
    return;
  }
  if (next > core.now()) return;
  guild.set("rally_next",
            core.now() + lerp(EVERY[0], EVERY[1], Bots::unit(guild.whole("rally_id") + 1, 53)));
  int active = 0;
  for (const View<Rally> rally : list(core)) active += gathering(core, rally);
  if (active < MAX_ACTIVE) announce(core);
}

void tell_news(GameCore& core) {
  Edit<Membership> alliance = core.section<Membership>("alliance");
  const int64_t seen = alliance.whole("rally_seen");
  int64_t newest = seen;
  for (const View<Rally> rally : list(core)) {
    const int64_t id = rally.whole("id");
    if (id <= seen) continue;
    newest = std::max(newest, id);
    if (!gathering(core, rally)) continue;
    core.tell("info", "Alliance rally"_t,
              {"%s is rallying on %s. Join in!"_t, {rally["leader"], target_name(core, rally)}},
              Edit<NewsItem>{{"icon", WarAlerts::RALLY_ICON},
                             {"target", "screen.hunt"},
                             {"until", rally["launch"]}});
  }
  if (newest == seen) return;
  alliance.set("rally_seen", newest);
  core.touch(ChangeTopic::ALLIANCE);
}

// Among real players nobody has to call the rallies: they come from the alliance.
std::string caller(const GameCore& core, int64_t number) {
  if (AllianceRules::live(core)) return AllianceRules::alliance_name(core);
  const int64_t member = modulo(wrap_mul(5, number), 10);
  return std::string(Bots::member(AllianceRules::index(core), member, real(Stats::power(core)),
                                  GameDays::for_bots(core))
                         .name);
}

const WorldSite* pick_target(const GameCore& core, int64_t number) {
  const int64_t hq = BaseRules::hq(core);
  std::vector<const WorldSite*> camps;
  for (const WorldSite* site : WorldMap::nearest(core, {WorldSite::Kind::CAMP})) {
    if (MarchRules::camp_ready(core, site->id)) camps.push_back(site);
  }
  std::vector<const WorldSite*> pool;
  // No general lives in the shared world.
  if (hq >= 8 && !AllianceRules::live(core) && Bots::unit(number, 59) < 0.3) {
    for (const WorldSite* site : WorldMap::nearest(core, {WorldSite::Kind::BASE})) {
      if (site->level <= hq + 4 && MarchRules::shield_left(core, site->id) <= 0)
        pool.push_back(site);
    }
  } else {
    std::copy_if(camps.begin(), camps.end(), std::back_inserter(pool), [&](const WorldSite* site) {
      return site->level >= hq - 2 && site->level <= hq + 6;
    });
  }
  if (pool.empty()) pool = camps;
  if (pool.empty()) return nullptr;
  const size_t count = std::min(pool.size(), NEAREST);
  return pool[static_cast<size_t>(Bots::unit(number, 61) * real(count)) % count];
}

// The player's part in the joint losses, by his part of the joint troops.
Dict own_losses(const View<>& joint_losses, const View<>& squad, const View<>& joint) {
  Dict losses;
  for (auto [id, value] : joint_losses) {
    const int64_t mine = squad.whole(id);
    if (mine <= 0) continue;
    const double share = value.num() * real(mine) / std::max(1.0, joint.num(id));
    const int64_t lost = std::min(mine, to_nearest(share));
    if (lost > 0) losses.set(id, lost);
  }
  return losses;
}

Dict joined_troops(const View<>& squad, const View<>& allies) {
  Dict joint = squad.copy();
  for (auto [id, count] : allies) joint.set(id, joint.whole(id) + count.whole());
  return joint;
}

RewardBundle loot_share(const WorldSite* site, int64_t level, double share) {
  Dict loot;
  const RewardBundle whole =
      is_base(site) ? WorldMap::base_loot(level) : WorldMap::camp_reward(level);
  for (auto [id, amount] : whole) {
    const int64_t part = to_whole(std::floor(amount.num() * share));
    if (part > 0) loot.set(id, part);
  }
  return loot;
}

// The player's squad leaves; the last one takes the rally with it.
void finish_part(GameCore& core, Edit<Rally> rally, bool win) {
  const int64_t id = rally.whole("id");
  own_links(core).remove(std::to_string(id));
  leave_rally(rally);
  rally.set("win", win || rally.flag("win"));
  Edits<Rally> rallies = own_list(core);
  const int64_t place = position(rallies, id);
  if (place < 0 || rally.whole("in") > 0) return;
  log_outcome(core, rally, rally.flag("win"));
  rallies.remove(place);
}

}  // namespace

Views<Rally> list(const GameCore& core) {
  return AllianceRules::guild(core).records<Rally>("rallies");
}
Views<RallyLogEntry> log_list(const GameCore& core) {
  return AllianceRules::guild(core).records<RallyLogEntry>("rally_log");
}
double next_at(const GameCore& core) {
  return AllianceRules::guild(core).num("rally_next");
}

View<Rally> find(const GameCore& core, int64_t rally) {
  const Views<Rally> rallies = list(core);
  const int64_t place = position(rallies, rally);
  return place < 0 ? View<Rally>() : rallies[place];
}

bool gathering(const GameCore& core, const View<Rally>& rally) {
  return rally.num("launch") > core.now();
}

bool joined(const GameCore& core, const View<Rally>& rally) {
  return links(core).has(std::to_string(rally.whole("id")));
}

Edit<BattleSide> target_army(const View<Rally>& rally) {
  const int64_t level = rally.whole("level", 1);
  return is_base(WorldMap::site(rally.view("site"))) ? WorldMap::base_army(level)
                                                     : WorldMap::camp_army(level);
}

Message target_name(const GameCore& core, const View<Rally>& rally) {
  return {"%s Lv. %d"_t,
          {WorldMap::site_name(WorldMap::site(rally.view("site")), real(Stats::power(core))),
           rally.whole("level", 1)}};
}

MessageId can_join(const GameCore& core, int64_t id) {
  const View<Rally> rally = find(core, id);
  if (rally.empty()) return "The rally is gone"_t;
  if (!gathering(core, rally)) return "The rally has already marched"_t;
  if (joined(core, rally)) return "Your squad is already in the rally"_t;
  return {};
}

void on_join(GameCore& core, int64_t id, int64_t march) {
  Edit<Rally> rally = own_rally(core, id);
  if (rally.empty()) return;
  own_links(core).set(std::to_string(id), march);
  rally.set("in", rally.whole("in") + 1);
  // Who left and comes back stands there already.
  const std::string name = core.section<Profile>("profile").text("name", I18n::text("General"_t));
  if (!rally.list("with").contains(name)) rally.own_list("with").add(name);
  core.count("rally_join");
  core.touch(ChangeTopic::ALLIANCE);
}

Edit<BattleReport> fight(const GameCore& core, const View<Rally>& rally, const View<>& squad,
                         const Views<>& heroes, std::string_view tank) {
  const WorldSite* site = WorldMap::site(rally.view("site"));
  const double allies = std::max(1.0, rally.num("power"));
  const View<> joint =
      joined_troops(squad, WorldMap::raid_army(allies, site ? site->level : 1).dict("troops"));
  Edit<BattleReport> report =
      Battle::fight(Battle::player_side(core, joint, heroes, tank), target_army(rally));
  report.set("a_losses", own_losses(report.dict("a_losses"), squad, joint));
  return report;
}

void battle(GameCore& core, Edit<March> march) {
  const WorldSite* site = WorldMap::site(march.view("site"));
  const int64_t level = site ? site->level : 1;
  Edit<Rally> rally = own_rally(core, march.whole("rally", -1));
  if (rally.empty()) {
    rally = {{"id", march.whole("rally", -1)},
             {"leader", I18n::text("Alliance"_t)},
             {"site", march["site"]},
             {"level", level},
             {"power", 0}};
  }

  const View<> squad = march.dict("troops");
  const Views<> heroes = march.list("heroes");
  const double allies = rally.num("power");
  Edit<BattleReport> report = fight(core, rally, squad, heroes, march.view("tank"));
  const bool win = report.flag("win");
  const View<> losses = report.dict("a_losses");
  MarchRules::take_casualties(march, losses);

  const double power = real(Battle::army_power(squad));
  const double share = std::max(MIN_SHARE, power / std::max(1.0, power + allies));
  const Message target = target_name(core, rally);
  const Message title = "Alliance rally: "_t + target;
  report.set("mine", squad);
  report.set("enemy", target_army(rally).dict("troops"));
  report.set("heroes", heroes);
  report.set("allies", to_whole(allies));
  title.write(report, I18n::TITLE_FIELDS);
  if (win) {
    march.set("loot", loot_share(site, level, share));
    if (site) MarchRules::site_beaten(core, site->id, is_base(site));
    core.count("rally_win");
  }

  constexpr MarchRules::WoundedTexts RETREAT = {
      "Your squad retreated without losses."_t,
      "The rally retreated. The wounded wait in the hospital."_t,
      "The rally retreated. You have more wounded than hospital beds: whoever finds none dies."_t,
      "The rally retreated. Its wounded need a hospital, and there is none."_t};
  const auto wounded = std::to_underlying(MarchRules::wounded_of(core, march));
  const Message body =
      win ? Message(
                "The rally destroyed the target. Your loot share is %d %% by power contributed."_t,
                {to_nearest(share * 100)})
          : RETREAT[wounded];
  const int64_t letter = MailRules::send(core, (win ? "Victory: "_t : "Defeat: "_t) + title, body,
                                         {}, "report", report);
  finish_part(core, rally, win);
  march.set("win", win);
  march.set("phase", MarchPhase("back"));
  march.set("back", core.now() + march.num("travel"));

  Edit<NewsItem> extra = MailRules::link(letter);
  if (win) {
    extra.set("loot", march.dict("loot").copy());
    core.tell("win", "Rally victory! "_t + target, "Your loot share is heading to base."_t, extra);
  } else {
    constexpr MarchRules::WoundedTexts NEWS = {"No losses."_t,
                                               "Wounded: %s — they wait in the hospital."_t,
                                               "Wounded: %s."_t, "Wounded: %s."_t};
    core.tell("loss", "Rally retreated: "_t + target,
              {NEWS[wounded], {MessageArg::number(real(ArmyRules::size_of(losses)))}}, extra);
  }
  core.touch(ChangeTopic::ALLIANCE);
  core.touch(ChangeTopic::MARCHES);
}

CommandResult announce(GameCore& core) {
  if (!AllianceRules::joined(core)) return CommandResult::refused("Join an alliance first"_t);
  Edit<Guild> guild = core.section<Guild>("guild");
  const int64_t number = guild.whole("rally_id") + 1;
  guild.set("rally_id", number);
  const WorldSite* site = pick_target(core, number);
  if (!site) return CommandResult::refused("No rally targets"_t);

  const double launch = core.now() + GATHER;
  const double travel = WorldMap::travel_seconds(core.home_cell, site->cell) + MARCH_HOLD;
  const double army = real(WorldMap::army_power(WorldMap::site_army(*site)));
  own_list(core).add(Edit<Rally>{{"id", number},
                                 {"leader", caller(core, number)},
                                 {"site", site->id},
                                 {"level", site->level},
                                 {"start", core.now()},
                                 {"launch", launch},
                                 {"arrive", launch + travel},
                                 {"power", to_whole(army * lerp(0.7, 1.1, Bots::unit(number, 57)))},
                                 {"in", 0},
                                 {"with", List()}});
  core.touch(ChangeTopic::ALLIANCE);
  return CommandResult::done({{"id", number}});
}

void quit_all(GameCore& core) {
  const View<> old = links(core).copy();
  own_links(core).clear();
  for (auto [key, march] : old) {
    leave_rally(own_rally(core, read_whole(key, -1)));
    MarchRules::recall(core, march.whole());
  }
  core.touch(ChangeTopic::ALLIANCE);
}

void forget(Edit<Guild> guild) {
  guild.set("rallies", List());
  guild.set("rally_log", List());
}

void tick(GameCore& core) {
  if (!AllianceRules::joined(core)) return;
  drop_old_links(core);
  settle_due(core);
  follow_schedule(core);
  tell_news(core);
}

}  // namespace kelbrin::RallyRules
