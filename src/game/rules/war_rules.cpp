#include "game/rules/war_rules.h"

#include <algorithm>
#include <cmath>

#include "core/message_id.h"
#include "game/catalogue/bots.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/battle.h"
#include "game/rules/bonus.h"
#include "game/rules/hero_rules.h"
#include "game/rules/mail_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/stats.h"
#include "game/rules/war_alerts.h"
#include "game/rules/world_map.h"

namespace kelbrin::WarRules {

namespace {

// All in seconds.
constexpr double FIRST_DELAY[] = {1200, 2400};  // after beginner protection ends
constexpr double EVERY[] = {3 * 3600, 7 * 3600};
constexpr double AFTER_SHIELD = 600;
constexpr double TRAVEL_BASE = 240;
constexpr double TRAVEL_PER_CELL = 8;

constexpr double LOOT_SHARE = 0.25;  // of what the warehouse does not protect
constexpr double TESLA_MAX = 0.5;    // most of a raid that the towers stop
// The raider is one of the nearest generals, if possible of about the player's level.
constexpr size_t NEAREST = 9;
constexpr size_t NEAREST_ANY = 4;
constexpr int64_t LEVEL_REACH = 5;

double real(int64_t number) {
  return static_cast<double>(number);
}

Edit<War> own_war(GameCore& core) {
  return core.section<War>("war");
}

void schedule(GameCore& core, double at) {
  own_war(core).set("next", at);
  core.touch(ChangeTopic::WAR);
}

double next_delay(int64_t seq, const double (&span)[2]) {
  return lerp(span[0], span[1], Bots::unit(seq + 1, 43));
}

const WorldSite* pick_general(const GameCore& core, int64_t seq) {
  std::vector<const WorldSite*> near = WorldMap::nearest(core, {WorldSite::Kind::BASE});
  if (near.size() > NEAREST) near.resize(NEAREST);
  std::vector<const WorldSite*> pool;
  const int64_t hq = BaseRules::hq(core);
  std::copy_if(near.begin(), near.end(), std::back_inserter(pool),
               [&](const WorldSite* site) { return std::abs(site->level - hq) <= LEVEL_REACH; });
  if (pool.empty()) pool.assign(near.begin(), near.begin() + std::min(near.size(), NEAREST_ANY));
  if (pool.empty()) return nullptr;
  return pool[static_cast<size_t>(Bots::unit(seq, 47) * real(pool.size())) % pool.size()];
}

Value number(int64_t count) {
  return MessageArg::number(real(count));
}

// What the storm towers knock out before the fight; the raid shrinks by it.
Dict zap(const GameCore& core, Dict troops) {
  const double towers = real(tesla_power(core));
  const double raid = real(Battle::army_power(troops));
  const double cut = std::clamp(towers / std::max(1.0, raid + towers), 0.0, TESLA_MAX);
  Dict zapped;
  if (cut <= 0) return zapped;
  for (auto [id, count] : troops) {
    const int64_t lost = to_nearest(count.num() * cut);
    if (lost <= 0) continue;
    zapped.set(id, lost);
    count = count.whole() - lost;
  }
  return zapped;
}

List free_heroes(const GameCore& core) {
  List heroes;
  if (!Features::on("heroes")) return heroes;
  const Views<> busy = MarchRules::busy_heroes(core);
  for (const Value& hero : HeroRules::squad(core)) {
    if (!busy.contains(hero)) heroes.add(hero);
  }
  return heroes;
}

// Takes a share of each resource above the protected amount, as far as the raiders can carry it.
Dict plunder(GameCore& core, double capacity) {
  const double safe = real(Buildings::protected_amount(BaseRules::level(core, "depot")));
  Dict wanted;
  double sum = 0;
  for (const std::string_view resource : Res::MINED) {
    const double want = std::floor(std::max(0.0, core.res(resource) - safe) * LOOT_SHARE);
    if (want <= 0) continue;
    wanted.set(resource, want);
    sum += want;
  }
  const double k = sum <= capacity ? 1 : capacity / sum;
  Dict taken;
  for (auto [resource, want] : wanted) {
    const double amount = std::floor(want.num() * k);
    if (amount <= 0) continue;
    core.add_res(resource, -amount);
    taken.set(resource, to_whole(amount));
  }
  return taken;
}

Value taken_text(const View<>& taken) {
  if (taken.empty()) return MessageArg::message("nothing — the warehouse protected everything"_t);
  return MessageArg::amounts(taken);
}

int64_t send_letter(GameCore& core, const Message& title, const Message& body,
                    const View<BattleReport>& report = {}) {
  return MailRules::send(core, title, body, {}, "report", report);
}

// A shield that was up when the raid came has held, even if nobody looked before it ran out.
bool meets_shield(const GameCore& core, const View<Raid>& raid) {
  return core.map<Boost>("boosts")["shield"].num("end") > raid.num("arrive");
}

// The raid, were it to arrive now. Its report names all who take part.
Edit<BattleReport> fight(const GameCore& core, const View<Raid>& raid) {
  Dict troops = raid.dict("troops").copy();
  const View<> zapped = zap(core, troops);
  const View<> home = defenders(core);
  const Views<> heroes = free_heroes(core);
  const Edit<BattleSide> raiders{{"troops", troops}, {"heroes", List()}, {"bonus", raid["bonus"]}};
  Edit<BattleReport> report = Battle::fight(Battle::player_side(core, home, heroes), raiders);
  report.set("mine", home);
  report.set("enemy", troops);
  report.set("heroes", heroes);
  report.set("zapped", zapped);
  return report;
}

void resolve(GameCore& core, const View<Raid>& raid) {
  const Message who = attacker_name(core, raid);
  const Message title{"%s Lv. %d"_t, {who, raid.whole("level", 1)}};
  if (meets_shield(core, raid)) {
    send_letter(core, "Shield repelled a raid: "_t + title,
                "The general's squad reached your base, but the camo net hid the "
                "warehouses. The raid left empty-handed."_t);
    core.tell("win", "The shield held"_t, {"%s left empty-handed."_t, {who}});
    return;
  }

  Edit<BattleReport> report = fight(core, raid);
  const View<> troops = report.dict("enemy"), zapped = report.dict("zapped");
  ("Base defense: "_t + title).write(report, I18n::TITLE_FIELDS);

  ArmyRules::Casualties casualties;
  if (const View<> losses = report.dict("a_losses"); !losses.empty()) {
    casualties = ArmyRules::take_losses(core, losses);
  }
  // Letters have the exact numbers: they stand nowhere else.
  const Value wounded = casualties.wounded, dead = casualties.dead;
  const Message towers = zapped.empty()
                             ? Message()
                             : Message("Storm towers knocked out %s soldiers on approach. "_t,
                                       {ArmyRules::size_of(zapped)});

  if (report.flag("win")) {
    core.count("defense_win");
    const int64_t letter = send_letter(
        core, "Defense held: "_t + title,
        {"%sRaid repelled. Wounded: %s, killed: %s."_t, {towers, wounded, dead}}, report);
    const Message text =
        casualties.dead == 0
            ? Message("%s repelled. Wounded: %s."_t, {who, number(casualties.wounded)})
            : Message("%s repelled. Wounded: %s, killed: %s."_t,
                      {who, number(casualties.wounded), number(casualties.dead)});
    core.tell("win", "Defense held!"_t, text, MailRules::link(letter));
    return;
  }

  const View<> raiders_lost = report.dict("b_losses");
  double carry = 0;
  for (auto [id, count] : troops) {
    carry += WorldMap::LOAD_PER_UNIT *
             real(std::max<int64_t>(0, count.whole() - raiders_lost.whole(id)));
  }
  const View<> taken = plunder(core, carry);
  report.set("plunder", taken);
  const int64_t letter = send_letter(
      core, "Base plundered: "_t + title,
      {"%sThe defense fell. Taken: %s. Wounded: %s, killed: %s. The warehouse protects part of "
       "your resources — upgrade it; the \"Camo net\" shield blocks raids."_t,
       {towers, taken_text(taken), wounded, dead}},
      report);
  core.tell("loss", "Raid on base"_t, {"%s took: %s."_t, {who, taken_text(taken)}},
            MailRules::link(letter));
}

}  // namespace

bool newbie(const GameCore& core) {
  return BaseRules::hq(core) < NEWBIE_HQ;
}
bool peaceful(const GameCore& core) {
  return core.shared_world && attacks(core).empty();
}
double shield_left(const GameCore& core) {
  return Bonus::boost_left(core, "shield");
}
double next_attack(const GameCore& core) {
  return core.section<War>("war").num("next");
}
Views<Raid> attacks(const GameCore& core) {
  return core.section<War>("war").records<Raid>("attacks");
}

int64_t tesla_power(const GameCore& core) {
  int64_t power = 0;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    if (slot.type == "tesla") power += Buildings::tesla_defense(BaseRules::level(core, slot.id));
  }
  return power;
}

Dict defenders(const GameCore& core) {
  return core.map("troops").copy();
}

bool holds(const GameCore& core, const View<Raid>& raid) {
  return meets_shield(core, raid) || fight(core, raid).flag("win");
}

int64_t defense_power(const GameCore& core, const View<Raid>& raid) {
  return Battle::army_power(core.map("troops")) +
         Battle::army_power(zap(core, raid.dict("troops").copy()));
}

Message attacker_name(const GameCore& core, const View<Raid>& raid) {
  const WorldSite* site = WorldMap::site(raid.view("site"));
  return site ? WorldMap::site_name(site, real(Stats::power(core))) : "General"_t;
}

void tick(GameCore& core) {
  Edits<Raid> raids = own_war(core).own_records<Raid>("attacks");
  for (size_t i = raids.size(); i-- > 0;) {
    const View<Raid> raid = raids[i];
    if (raid.num("arrive") > core.now()) continue;
    raids.remove(i);
    resolve(core, raid);
    core.touch(ChangeTopic::WAR);
  }

  Edit<War> war = own_war(core);
  if (core.shared_world || newbie(core)) {
    if (war.remove("next")) core.touch(ChangeTopic::WAR);
    return;
  }
  if (!war["next"].is_number()) {
    const int64_t seq = war.whole("seq");
    schedule(core, core.now() + next_delay(seq, seq == 0 ? FIRST_DELAY : EVERY));
    return;
  }
  if (!raids.empty() || war.num("next") > core.now()) return;
  if (const double shield = shield_left(core); shield > 0) {
    schedule(core, core.now() + shield + AFTER_SHIELD);
    return;
  }
  launch(core);
}

CommandResult launch(GameCore& core, double travel) {
  Edit<War> war = own_war(core);
  const int64_t seq = war.whole("seq") + 1;
  war.set("seq", seq);
  war.set("next", core.now() + next_delay(seq, EVERY));
  const WorldSite* site = pick_general(core, seq);
  if (!site) return CommandResult::refused("No generals nearby"_t);

  const double home = real(Battle::army_power(core.map("troops")));
  const double power =
      std::max(2500 + 400 * real(site->level), home * lerp(0.55, 1.15, Bots::unit(seq, 41)));
  const View<BattleSide> army = WorldMap::raid_army(power, site->level);
  if (travel <= 0) {
    const Cell way = site->cell - core.home_cell;
    travel = TRAVEL_BASE + TRAVEL_PER_CELL * std::hypot(way.x, way.y);
  }
  const Edit<Raid> raid{{"id", seq},
                        {"site", site->id},
                        {"level", site->level},
                        {"troops", army["troops"]},
                        {"bonus", army["bonus"]},
                        {"depart", core.now()},
                        {"arrive", core.now() + travel}};
  war.own_records<Raid>("attacks").add(raid);
  core.tell(
      "attack", "A squad is marching on your base!"_t,
      {"%s Lv. %d reaches your base in %s."_t,
       {attacker_name(core, raid), site->level, MarchRules::minutes_text(travel)}},
      Edit<NewsItem>{
          {"icon", WarAlerts::ATTACK_ICON}, {"target", "screen.hunt"}, {"until", raid["arrive"]}});
  core.touch(ChangeTopic::WAR);
  return CommandResult::done({{"id", seq}});
}

}  // namespace kelbrin::WarRules
