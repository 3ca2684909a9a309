#include "game/rules/march_rules.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "core/message_id.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/tech.h"
#include "game/game_core.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/battle.h"
#include "game/rules/bonus.h"
#include "game/rules/hero_rules.h"
#include "game/rules/mail_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/stats.h"
#include "game/rules/world_map.h"

namespace kelbrin::MarchRules {

namespace {

View<World> world(const GameCore& core) {
  return core.section<World>("world");
}
Edit<World> own_world(GameCore& core) {
  return core.section<World>("world");
}

// "Raider camp Lv. 12".
Message site_title(const GameCore& core, const WorldSite* site) {
  const auto power = static_cast<double>(Stats::power(core));
  return {"%s Lv. %d"_t, {WorldMap::site_name(site, power), site ? site->level : 1}};
}

MarchKind march_kind(WorldSite::Kind kind) {
  if (kind == WorldSite::Kind::FIELD) return "field";
  if (kind == WorldSite::Kind::CAMP) return "camp";
  return "base";
}

std::string eviction_key(std::string_view player, int64_t march) {
  return std::string(player) + ":" + std::to_string(march);
}

void turn_home(GameCore& core, Edit<March> march, double seconds) {
  march.set("phase", MarchPhase("back"));
  march.set("back", core.now() + seconds);
  core.touch(ChangeTopic::MARCHES);
}

// What the squad has gathered by now. At the end of the window it is the planned amount exactly.
int64_t gathered(const GameCore& core, const View<March>& march) {
  const double cap = march.num("cap");
  if (core.now() >= march.num("work_end")) return to_whole(cap);
  const double seconds = std::max(0.0, core.now() - march.num("work_start"));
  return to_whole(std::min(cap, march.num("rate") * seconds / 3600));
}

bool holds(const GameCore& core, const View<FieldHolder>& holder, const View<March>& march) {
  return holder.view("who") == core.who && holder.whole("id") == march.whole("id");
}

// As holders of fields name it.
std::string own_alliance(const GameCore& core) {
  return AllianceRules::joined(core) ? std::to_string(AllianceRules::index(core)) : std::string();
}

void stop_gathering(GameCore& core, Edit<March> march) {
  const std::string id = march.text("site");
  const WorldSite* site = WorldMap::site(id);
  EditMap<FieldHolder> holders = own_world(core).own_map<FieldHolder>("holders");
  if (holders.has(id) && holds(core, holders[id], march)) holders.remove(id);

  const int64_t amount = gathered(core, march);
  if (site && amount > 0) {
    const int64_t left = std::max<int64_t>(0, field_left(core, id) - amount);
    own_world(core).own_dict("fields").set(id, left);
    if (left == 0) own_world(core).own_dict("refill").set(id, core.now() + FIELD_REFILL);
    march.set("loot", Dict{{site->res, amount}});
  }
  march.set("work_end", core.now());
}

// Fights with the squad, which keeps its survivors and its losses. The report names both sides.
Edit<BattleReport> fight(GameCore& core, Edit<March> march, const View<BattleSide>& enemy,
                         const Message& title) {
  const View<> troops = march.dict("troops");
  const Views<> heroes = march.list("heroes");
  Edit<BattleReport> report =
      Battle::fight(Battle::player_side(core, troops, heroes, march.view("tank")), enemy);
  take_casualties(march, report.dict("a_losses"));
  // Whoever was attacked and wins keeps everybody: the next squad meets them all.
  if (!report.flag("win")) report.set("b_losses", Dict());
  report.set("mine", troops);
  report.set("enemy", enemy.dict("troops"));
  report.set("heroes", heroes);
  title.write(report, I18n::TITLE_FIELDS);
  return report;
}

int64_t send_report(GameCore& core, const Message& title, const Message& body,
                    const View<BattleReport>& report) {
  return MailRules::send(core, title, body, {}, "report", report);
}

Value number_of(const View<>& troops) {
  return MessageArg::number(static_cast<double>(ArmyRules::size_of(troops)));
}

Message losses_text(const View<>& hurt) {
  return hurt.empty() ? Message("No losses."_t) : Message("Wounded: %s."_t, {number_of(hurt)});
}

void attack_site(GameCore& core, Edit<March> march, const WorldSite& site) {
  const bool is_base = site.kind == WorldSite::Kind::BASE;
  const Message title = site_title(core, &site);
  const View<BattleReport> report = fight(core, march, WorldMap::site_army(site), title);
  const bool win = report.flag("win");
  march.set("win", win);

  if (!win) {
    constexpr WoundedTexts LETTERS = {
        "The squad retreated without losses."_t,
        "The squad retreated. The wounded wait in the hospital."_t,
        "The squad retreated. There are more wounded than hospital beds: whoever finds none "
        "dies."_t,
        "The squad retreated. Its wounded need a hospital, and there is none."_t};
    constexpr WoundedTexts NEWS = {
        "The squad retreated without losses."_t,
        "The squad retreated. Wounded: %s — they wait in the hospital."_t, "Wounded: %s."_t,
        "Wounded: %s."_t};
    const auto wounded = std::to_underlying(wounded_of(core, march));
    const int64_t letter = send_report(core, "Defeat: "_t + title, LETTERS[wounded], report);
    core.tell("loss", "Defeat: "_t + title, {NEWS[wounded], {number_of(march.dict("hurt"))}},
              MailRules::link(letter));
  } else {
    const RewardBundle loot =
        is_base ? WorldMap::base_loot(site.level) : WorldMap::camp_reward(site.level);
    march.set("loot", loot);
    site_beaten(core, site.id, is_base);
    core.count(is_base ? "raid_win" : "camp_win");
    const int64_t letter =
        is_base
            ? send_report(core, "Raid succeeded: "_t + title,
                          "The general's warehouses are cracked open. Loot travels home with the "
                          "squad; the base is shielded for two hours."_t,
                          report)
            : send_report(core, "Victory: "_t + title,
                          "The camp is destroyed. Loot travels home with the squad."_t, report);
    Edit<NewsItem> extra = MailRules::link(letter);
    extra.set("loot", loot.copy());
    core.tell("win", "Victory! "_t + title,
              "Loot is heading to base. "_t + losses_text(march.dict("hurt")), extra);
  }
  turn_home(core, march, FIGHT_HOLD + march.num("travel"));
}

// Meets whoever holds the field. True when the squad may gather there.
bool contest_field(GameCore& core, Edit<March> march, const WorldSite& site) {
  const View<FieldHolder> holder = other_at(core, site.id);
  if (holder.empty()) return true;

  const Message title = site_title(core, &site);
  if (is_ally(core, holder)) {
    core.tell("home", "An ally holds the field"_t,
              {"An ally is gathering %s — the squad returns."_t, {title}});
    turn_home(core, march, march.num("travel"));
    return false;
  }

  Edit<BattleReport> report = fight(core, march, holder.record<BattleSide>("side"), title);
  march.set("win", report["win"]);
  if (report.flag("win")) {
    own_world(core).own_map<Eviction>("evicted").set(
        eviction_key(holder.view("who"), holder.whole("id")),
        Edit<Eviction>{
            {"losses", report.dict("b_losses")},
            {"by", core.section<Profile>("profile").text("name", I18n::text("General"_t))}});
    own_world(core).own_map<FieldHolder>("holders").remove(site.id);
    const int64_t letter =
        send_report(core, "Field taken: "_t + title,
                    "The squad drove off the rival and started gathering."_t, report);
    core.tell("win", "Field taken: "_t + title, "Rival driven off, gathering started."_t,
              MailRules::link(letter));
    return true;
  }
  constexpr WoundedTexts LETTERS = {
      "The rival held the field. The squad got away without losses."_t,
      "The rival held the field. The wounded wait in the hospital."_t,
      "The rival held the field. There are more wounded than hospital beds: whoever finds none "
      "dies."_t,
      "The rival held the field. The wounded need a hospital, and there is none."_t};
  const int64_t letter = send_report(core, "Field not taken: "_t + title,
                                     LETTERS[std::to_underlying(wounded_of(core, march))], report);
  core.tell("loss", "Field not taken: "_t + title, "The rival held the field; the squad returns."_t,
            MailRules::link(letter));
  turn_home(core, march, FIGHT_HOLD + march.num("travel"));
  return false;
}

void start_gathering(GameCore& core, Edit<March> march, const WorldSite& site) {
  const View<> troops = march.dict("troops");
  const double rate = gather_rate(core, site);
  const double amount =
      std::min(load_of(core, troops), static_cast<double>(field_left(core, site.id)));
  const double seconds = amount / rate * 3600;
  march.set("phase", MarchPhase("work"));
  march.set("work_start", core.now());
  march.set("work_end", core.now() + seconds);
  march.set("res", site.res);
  march.set("rate", rate);
  march.set("cap", amount);

  own_world(core).own_map<FieldHolder>("holders").set(
      site.id, Edit<FieldHolder>{
                   {"who", core.who},
                   {"id", march.whole("id")},
                   {"ally", own_alliance(core)},
                   {"side", Battle::player_side(core, troops.copy(), march.list("heroes").copy(),
                                                march.view("tank"))},
                   {"until", march.num("work_end")}});
  core.tell(
      "gather", {"Gathering started: %s Lv. %d"_t, {WorldMap::site_name(&site), site.level}},
      {"The squad will gather %s %s in %s."_t,
       {MessageArg::number(amount), MessageArg::lower_resource(site.res), minutes_text(seconds)}},
      Edit<NewsItem>{{"icon", Res::icon(site.res)},
                     {"target", "world:m" + std::to_string(march.whole("id"))},
                     {"until", march["work_end"]}});
}

void arrive(GameCore& core, Edit<March> march) {
  const WorldSite* site = WorldMap::site(march.view("site"));
  if (kind(march) == "rally") {
    RallyRules::battle(core, march);
  } else if (!site) {
    turn_home(core, march, march.num("travel"));
  } else if (site->kind != WorldSite::Kind::FIELD) {
    attack_site(core, march, *site);
  } else if (contest_field(core, march, *site)) {
    start_gathering(core, march, *site);
  }
  core.touch(ChangeTopic::MARCHES);
}

void drive_off(GameCore& core, Edit<March> march, const View<Eviction>& eviction) {
  take_casualties(march, eviction.dict("losses"));
  stop_gathering(core, march);
  const WorldSite* site = WorldMap::site(march.view("site"));
  const Message text{"%s drove your squad off %s Lv. %d."_t,
                     {eviction.text("by", I18n::text("Opponent"_t)), WorldMap::site_name(site),
                      site ? site->level : 1}};
  core.tell("loss", "Squad driven off a field"_t,
            {MessageId::from_data("%s %s"), {text, losses_text(eviction.dict("losses"))}});
  turn_home(core, march, FIGHT_HOLD + march.num("travel"));
}

void work(GameCore& core, Edit<March> march) {
  if (!own_world(core).dict("evicted").empty()) {
    const std::string key = eviction_key(core.who, march.whole("id"));
    EditMap<Eviction> evictions = own_world(core).own_map<Eviction>("evicted");
    if (const View<Eviction> eviction = evictions[key]; !eviction.empty()) {
      evictions.remove(key);
      return drive_off(core, march, eviction);
    }
  }
  if (march.num("work_end") > core.now()) return;
  stop_gathering(core, march);
  turn_home(core, march, march.num("travel"));
}

// The letter about a lost fight says so where there is no hospital.
bool knows_of_no_hospital(const GameCore& core, const View<March>& march) {
  return !ArmyRules::has_hospital(core) && march.has("win") && !march.flag("win");
}

// Beds may have been taken since the fight, and whoever was away reads it later.
void tell_dead(GameCore& core, int64_t dead) {
  constexpr MessageId TITLE = "No beds for the wounded"_t;
  const Message text{"%s of the squad's wounded died."_t, {dead}};
  core.tell("loss", TITLE, text, MailRules::link(send_report(core, TITLE, text, {})));
}

// The squad, its wounded and its loot.
void take_in(GameCore& core, const View<March>& march) {
  for (auto [id, count] : march.dict("troops")) ArmyRules::add(core, id, count.whole());
  core.grant(march.dict("loot"), {}, false);
  const View<> hurt = march.dict("hurt");
  if (hurt.empty()) return;
  for (auto [id, count] : hurt) ArmyRules::add(core, id, count.whole());
  const int64_t dead = ArmyRules::take_losses(core, hurt).dead;
  if (dead > 0 && !knows_of_no_hospital(core, march)) tell_dead(core, dead);
}

void come_home(GameCore& core, const View<March>& march) {
  take_in(core, march);
  const Message title = site_title(core, WorldMap::site(march.view("site")));
  const View<> loot = march.dict("loot");
  if (loot.empty()) {
    core.tell("home", "Squad returned"_t, {"From %s, no loot."_t, {title}});
  } else {
    if (kind(march) == "field") core.count("gathered");
    core.tell("home", "Squad returned"_t, {"From %s: loot is in the warehouse."_t, {title}},
              Edit<NewsItem>{{"loot", loot.copy()}});
  }
  core.touch(ChangeTopic::MARCHES);
}

MessageId site_refusal(const GameCore& core, const WorldSite& site) {
  switch (site.kind) {
    case WorldSite::Kind::CAMP:
      if (camp_ready(core, site.id)) return {};
      return "The camp is destroyed; the raiders haven't returned yet"_t;
    case WorldSite::Kind::FIELD:
      return field_left(core, site.id) > 0 ? MessageId() : "The field is depleted"_t;
    case WorldSite::Kind::BASE:
      return shield_left(core, site.id) > 0 ? "The base is shielded"_t : MessageId();
  }
  return {};
}

// The troops asked for, checked against the army; a text when they cannot go.
MessageId pick_troops(const GameCore& core, const View<>& wanted, Dict troops) {
  for (auto [id, value] : wanted) {
    const int64_t count = value.whole();
    if (count < 1) continue;
    if (count > ArmyRules::count(core, id)) return "Not enough troops"_t;
    troops.set(id, count);
  }
  if (troops.empty()) return "The squad is empty"_t;
  if (ArmyRules::size_of(troops) > ArmyRules::march_limit(core)) {
    return "The squad exceeds the Command Post limit"_t;
  }
  return {};
}

List pick_heroes(const GameCore& core, const Views<>& wanted) {
  List heroes;
  if (!Features::on("heroes")) return heroes;
  const Views<> busy = busy_heroes(core);
  for (const Value& hero : wanted) {
    if (hero.is_text() && HeroRules::owned(core, hero.view()) && !busy.contains(hero) &&
        !heroes.contains(hero)) {
      heroes.add(hero);
    }
  }
  return heroes;
}

std::string pick_tank(const GameCore& core, const std::string& wanted) {
  const bool free =
      Features::on("tech") && Tech::known(wanted) && !busy_tanks(core).contains(wanted);
  return free ? wanted : std::string();
}

}  // namespace

Views<March> marches(const GameCore& core) {
  return core.list<March>("marches");
}

int64_t limit(const GameCore& core) {
  return limit(core, std::max<int64_t>(1, BaseRules::level(core, "command")));
}

int64_t limit(const GameCore& core, int64_t command_level) {
  return Buildings::march_queues(command_level) + to_whole(Bonus::value(core, "march_queue"));
}

List busy_tanks(const GameCore& core) {
  List tanks;
  for (const View<March> march : marches(core)) {
    if (const std::string tank = march.text("tank"); !tank.empty()) tanks.add(tank);
  }
  return tanks;
}

List busy_heroes(const GameCore& core) {
  List heroes;
  for (const View<March> march : marches(core)) {
    for (const Value& hero : march.list("heroes")) heroes.add(hero);
  }
  return heroes;
}

bool targeted(const GameCore& core, std::string_view site) {
  for (const View<March> march : marches(core)) {
    if (march.view("site") == site && phase(march) != "back") return true;
  }
  return false;
}

int64_t field_left(const GameCore& core, std::string_view id) {
  const WorldSite* site = WorldMap::site(id);
  const int64_t full = WorldMap::field_amount(site ? site->level : 1);
  const View<> fields = world(core).dict("fields");
  if (!fields.has(id)) return full;
  const int64_t left = fields.whole(id);
  return left <= 0 && world(core).dict("refill").num(id) <= core.now() ? full : left;
}

double gather_rate(const GameCore& core, const WorldSite& field) {
  return WorldMap::gather_rate(field.level) * (1 + Bonus::value(core, "gather_speed"));
}

bool camp_ready(const GameCore& core, std::string_view site) {
  return world(core).dict("camps").num(site) <= core.now();
}

double shield_left(const GameCore& core, std::string_view site) {
  return std::max(0.0, world(core).dict("bases").num(site) - core.now());
}

double next_site_change(const GameCore& core) {
  static constexpr MemberName<World, Record::MAP> TIMES[] = {"camps", "refill", "bases"};
  double next = std::numeric_limits<double>::infinity();
  for (const auto times : TIMES) {
    for (const auto& [site, time] : world(core).dict(times)) {
      if (time.num() > core.now()) next = std::min(next, time.num());
    }
  }
  return next;
}

View<FieldHolder> other_at(const GameCore& core, std::string_view field) {
  const View<FieldHolder> holder = world(core).map<FieldHolder>("holders")[field];
  const bool other = holder.num("until") > core.now() && holder.view("who") != core.who;
  return other ? holder : View<FieldHolder>();
}

bool is_ally(const GameCore& core, const View<FieldHolder>& other) {
  return AllianceRules::joined(core) && other.view("ally") == own_alliance(core);
}

void follow_alliance(GameCore& core) {
  for (const View<March> march : marches(core)) {
    if (phase(march) != "work") continue;
    const std::string field = march.text("site");
    EditMap<FieldHolder> holders = own_world(core).own_map<FieldHolder>("holders");
    if (holds(core, holders[field], march)) holders.own(field).set("ally", own_alliance(core));
  }
}

std::string_view main_troop(const View<March>& march) {
  for (const View<>& part : {march.dict("troops"), march.dict("hurt")}) {
    std::string_view most;
    int64_t count = 0;
    for (const auto& [troop, value] : part) {
      if (value.whole() <= count) continue;
      most = troop;
      count = value.whole();
    }
    if (!most.empty()) return most;
  }
  return {};
}

double load_of(const GameCore& core, const View<>& troops) {
  return static_cast<double>(ArmyRules::size_of(troops)) * WorldMap::LOAD_PER_UNIT *
         (1 + Bonus::value(core, "load"));
}

CommandResult send(GameCore& core, const View<CommandArgs>& args) {
  const int64_t rally_id = args.whole("rally", -1);
  const bool in_rally = rally_id >= 0;
  View<Rally> rally;
  std::string target = args.text("site");
  if (in_rally) {
    if (const MessageId reason = RallyRules::can_join(core, rally_id); !reason.empty()) {
      return CommandResult::refused(reason);
    }
    rally = RallyRules::find(core, rally_id);
    target = rally.text("site");
  }

  const WorldSite* site = WorldMap::site(target);
  if (!site) return CommandResult::refused("No such target"_t);
  if (WorldMap::claimed(core, *site)) {
    return CommandResult::refused(
        "This is a real player's base — player battles will come later"_t);
  }
  if (static_cast<int64_t>(marches(core).size()) >= limit(core)) {
    return CommandResult::refused("All march slots are busy"_t);
  }
  if (targeted(core, target)) return CommandResult::refused("A squad is already heading there"_t);
  if (!in_rally) {
    if (const MessageId reason = site_refusal(core, *site); !reason.empty()) {
      return CommandResult::refused(reason);
    }
  }
  Dict troops;
  if (const MessageId reason = pick_troops(core, args.dict("troops"), troops); !reason.empty()) {
    return CommandResult::refused(reason);
  }
  const Views<> heroes = pick_heroes(core, args.list("heroes"));
  const std::string tank = pick_tank(core, args.text("tank"));

  for (auto [troop, count] : troops) ArmyRules::add(core, troop, -count.whole());
  Edit<SavedGame> game = core.state;
  const int64_t id = game.whole("march_seq") + 1;
  game.set("march_seq", id);
  const double speed = Bonus::value(core, "march_speed") + Tech::bonus(tank, "march_speed");
  const double travel = WorldMap::travel_seconds(core.home_cell, site->cell, speed);
  double arrive = core.now() + travel;
  if (in_rally) arrive = std::max(arrive, rally.num("arrive"));
  Edit<March> march{{"id", id},
                    {"kind", in_rally ? MarchKind("rally") : march_kind(site->kind)},
                    {"site", site->id},
                    {"troops", troops},
                    {"heroes", heroes},
                    {"tank", tank},
                    {"depart", core.now()},
                    {"arrive", arrive},
                    {"travel", travel},
                    {"phase", MarchPhase("go")},
                    {"loot", Dict()}};
  if (in_rally) march.set("rally", rally_id);
  core.list<March>("marches").add(march);
  if (in_rally) RallyRules::on_join(core, rally_id, id);
  core.count("marches");
  core.touch(ChangeTopic::MARCHES);
  return CommandResult::done({{"id", id}});
}

CommandResult recall(GameCore& core, int64_t id) {
  for (Edit<March> march : core.list<March>("marches")) {
    if (march.whole("id") != id) continue;
    if (phase(march) == "work") work(core, march);  // it may have been driven off by now
    const MarchPhase phase = MarchRules::phase(march);
    if (phase == "back") return CommandResult::refused("The squad is already returning"_t);
    double way = march.num("travel");
    if (phase == "work") {
      stop_gathering(core, march);
    } else {
      way = std::min(way, std::max(0.0, core.now() - march.num("depart")));
    }
    turn_home(core, march, way);
    return CommandResult::done();
  }
  return CommandResult::refused("No such march"_t);
}

void tick(GameCore& core) {
  Edits<March> all = core.list<March>("marches");
  for (size_t i = all.size(); i-- > 0;) {
    Edit<March> march = all[i];
    const MarchPhase phase = MarchRules::phase(march);
    if (phase == "work") {
      work(core, march);
    } else if (phase == "go") {
      if (march.num("arrive") <= core.now()) arrive(core, march);
    } else if (march.num("back") <= core.now()) {
      all.remove(i);
      come_home(core, march);
    }
  }
}

bool migrate_world(GameCore& core) {
  if (core.state.whole("world_v", 1) == WorldMap::version()) return false;
  for (Edit<March> march : core.list<March>("marches")) {
    if (phase(march) == "work" && march.has("res"))
      march.set("loot", Dict{{march.text("res"), gathered(core, march)}});
    take_in(core, march);
  }
  core.state.set("marches", List());
  core.state.set("world", Dict());
  core.section<War>("war").set("attacks", List());
  RallyRules::forget(core.section<Guild>("guild"));
  core.section<Membership>("alliance").set("rally_marches", Dict());
  core.state.set("world_v", WorldMap::version());
  core.touch(ChangeTopic::MARCHES);
  core.touch(ChangeTopic::WORLD);
  return true;
}

void take_casualties(Edit<March> march, const View<>& losses) {
  Dict left;
  // Whoever has taken a field by force may be driven off it: the wounded of both fights come home.
  Dict hurt = march.dict("hurt").copy();
  for (auto [id, count] : march.dict("troops")) {
    const int64_t lost = std::min(count.whole(), losses.whole(id));
    left.set(id, count.whole() - lost);
    if (lost > 0) hurt.set(id, hurt.whole(id) + lost);
  }
  march.set("troops", left);
  march.set("hurt", hurt);
}

Wounded wounded_of(const GameCore& core, const View<March>& march) {
  if (march.dict("hurt").empty()) return Wounded::NONE;
  if (!ArmyRules::has_hospital(core)) return Wounded::NO_HOSPITAL;
  return ArmyRules::beds_left(core) < 0 ? Wounded::TOO_MANY : Wounded::FIND_BEDS;
}

void site_beaten(GameCore& core, std::string_view site, bool is_base) {
  if (is_base) {
    own_world(core).own_dict("bases").set(site, core.now() + WorldMap::BASE_SHIELD);
  } else {
    own_world(core).own_dict("camps").set(site, core.now() + CAMP_RESPAWN);
  }
}

Message minutes_text(double seconds) {
  const int64_t minutes = std::max<int64_t>(1, to_whole(std::ceil(seconds / 60)));
  if (minutes >= 60) return {"%d h %d min"_t, {minutes / 60, minutes % 60}};
  return {"%d min"_t, {minutes}};
}

}  // namespace kelbrin::MarchRules
