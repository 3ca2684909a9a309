// Membership, levels and technologies, gifts and the store. Help among members is in
// alliance_help.cpp.
#include "game/rules/alliance_rules.h"

#include <algorithm>
#include <cmath>

#include "core/message_id.h"
#include "core/text.h"
#include "game/catalogue/bots.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/alliance_help.h"
#include "game/rules/base_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/guild_rules.h"
#include "game/rules/mail_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/rally_rules.h"

namespace kelbrin::AllianceRules {

const std::array<Tech, 6> TECH = {{
    {"unity", "Unity"_t, "prod_all"},
    {"arms", "Brotherhood in arms"_t, "all_atk"},
    {"shield", "All-round defense"_t, "all_def"},
    {"builders", "Shared builders"_t, "build_speed"},
    {"science", "Experience exchange"_t, "research_speed"},
    {"logistics", "Shared transport"_t, "gather_speed", 0.02},
}};

const std::array<StoreRow, 10> STORE = {{
    {"speed_5m", 60},
    {"speed_1h", 600},
    {"build_1h", 500},
    {"research_1h", 500},
    {"gold_10k", 250},
    {"steel_10k", 350},
    {"xp_1k", 300},
    {"recruit_token", 700},
    {"shield_8h", 1500},
    {"boost_gather", 400},
}};

namespace {

constexpr size_t GUILD_GIFTS = 50;  // newest ones kept in the alliance's list
constexpr std::string_view COMMON_CHEST = "chest_common";

struct SimulatedGift {
  double percent;
  std::string_view item;
};
constexpr SimulatedGift SIMULATED[] = {
    {50, "chest_common"}, {35, "chest_rare"}, {15, "chest_hero"}};

struct BoughtGift {
  int64_t price;  // least price of the purchase
  std::string_view item;
};
constexpr BoughtGift BOUGHT[] = {{1790, "chest_hero"}, {449, "chest_rare"}, {0, "chest_common"}};

View<Membership> mine(const GameCore& core) {
  return core.section<Membership>("alliance");
}
Edit<Membership> own(GameCore& core) {
  return core.section<Membership>("alliance");
}

std::string_view simulated_gift(double roll) {
  for (const SimulatedGift& gift : SIMULATED) {
    roll -= gift.percent;
    if (roll < 0) return gift.item;
  }
  return COMMON_CHEST;
}

void simulate_gifts(GameCore& core) {
  constexpr double EVERY = GIFT_HOURS * 3600;
  Edit<Membership> alliance = own(core);
  if (!alliance["gift_at"].is_number()) alliance.set("gift_at", core.now());
  double at = alliance.num("gift_at");
  if (core.now() - at < EVERY) return;
  Edits<AllianceGift> held = own(core).own_records<AllianceGift>("gifts");
  while (core.now() - at >= EVERY && held.size() < GIFTS_KEPT) {
    at += EVERY;
    const int64_t moment = to_whole(at);
    const int64_t giver = to_whole(Bots::MEMBERS * Bots::unit(moment, 11));
    held.add(Edit<AllianceGift>{{"id", moment},
                                {"kind", simulated_gift(100 * Bots::unit(moment, 7))},
                                {"from", Bots::member(index(core), giver, 0, {}).name}});
    core.touch(ChangeTopic::ALLIANCE);
  }
  alliance.set("gift_at", at);
}

// Takes the alliance's new gifts over. One that finds no room is passed over for good.
void receive_gifts(GameCore& core) {
  Edit<Membership> alliance = own(core);
  int64_t seen = alliance.whole("gift_seen");
  if (guild(core).whole("gift_n") <= seen) return;
  Edits<AllianceGift> held = own(core).own_records<AllianceGift>("gifts");
  for (const View<GuildGift> gift : guild(core).records<GuildGift>("gifts")) {
    if (gift.whole("n") <= seen) continue;
    seen = gift.whole("n");
    if (gift.view("by") == core.who || held.size() >= GIFTS_KEPT) continue;
    held.add(Edit<AllianceGift>{{"id", seen}, {"kind", gift["kind"]}, {"from", gift["from"]}});
    core.touch(ChangeTopic::ALLIANCE);
  }
  alliance.set("gift_seen", seen);
}

CommandResult not_joined() {
  return CommandResult::refused("Join an alliance first"_t);
}

}  // namespace

const Tech* tech(std::string_view id) {
  for (const Tech& row : TECH) {
    if (row.id == id) return &row;
  }
  return nullptr;
}

bool live(const GameCore& core) {
  return core.shared_world && !core.who.empty();
}
bool joined(const GameCore& core) {
  return mine(core).has("id");
}
View<Guild> guild(const GameCore& core) {
  return core.section<Guild>("guild");
}
int64_t index(const GameCore& core) {
  return mine(core).whole("id", -1);
}
int64_t points(const GameCore& core) {
  return mine(core).whole("points");
}

int64_t applications(const GameCore& core) {
  const View<Guild> record = guild(core);
  const bool answers = joined(core) && GuildRules::rank(record, core.who) >= GuildRules::OFFICER;
  return answers ? static_cast<int64_t>(record.map<GuildApplication>("apps").size()) : 0;
}

std::string alliance_name(const GameCore& core) {
  const std::string name = GuildRules::info(guild(core)).text("name");
  return name.empty() ? std::string(Bots::alliance_name(index(core))) : name;
}

std::string alliance_tag(const GameCore& core) {
  const std::string tag = GuildRules::info(guild(core)).text("tag");
  return tag.empty() ? std::string(Bots::alliance_tag(index(core))) : tag;
}

std::string signature(const GameCore& core) {
  std::string name = core.section<Profile>("profile").text("name", I18n::text("General"_t));
  if (core.state.has("bot")) name += I18n::text(" · bot"_t);
  return name;
}

void migrate(GameCore& core) {
  if (!core.state.has("alliance")) return;
  // Plain ones: they had other members then.
  Dict alliance = core.section<Membership>("alliance").handle();
  Dict shared = core.section<Guild>("guild").handle();
  for (const char* key : {"tech", "rallies", "rally_log", "rally_next", "rally_id"}) {
    if (!alliance.has(key)) continue;
    if (!shared.has(key)) shared.set(key, alliance[key]);
    alliance.remove(key);
  }
  if (!shared["rallies"].is_list()) return;
  List rallies = shared.own_list("rallies");
  for (size_t i = 0; i < rallies.size(); ++i) {
    if (!rallies[static_cast<int64_t>(i)].dict().has("march")) continue;
    Dict rally = rallies.own_dict(i);
    const int64_t march = rally.whole("march", -1);
    rally.remove("march");
    rally.set("in", march >= 0 ? 1 : 0);
    if (march >= 0)
      alliance.own_dict("rally_marches").set(std::to_string(rally.whole("id")), march);
  }
}

CommandResult join(GameCore& core, int64_t alliance) {
  if (joined(core)) return CommandResult::refused("You're already in an alliance"_t);
  if (BaseRules::hq(core) < JOIN_HQ) return I18n::err("Alliances unlock at HQ %d"_t, {JOIN_HQ});
  enter(core, std::clamp<int64_t>(alliance, 0, std::size(Bots::ALLIANCES) - 1));
  return CommandResult::done();
}

void enter(GameCore& core, int64_t id) {
  Edit<Membership> alliance = own(core);
  alliance.set("id", id);
  alliance.set("joined", core.now());
  alliance.set("gift_at", core.now());
  alliance.set("others_at", core.now());
  alliance.set("gift_seen", guild(core).whole("gift_n"));
  if (!alliance.flag("welcomed")) {
    alliance.set("welcomed", true);
    core.grant({{Res::DIAMONDS, 100}}, "Welcome to the alliance"_t);
  }
  MailRules::send(
      core, {"Alliance %s"_t, {alliance_name(core)}},
      "Welcome, General! Ask for building help — allies will speed it up. Check the gifts "
      "and tech."_t);
  MarchRules::follow_alliance(core);
  core.count("alliance_join");
  core.touch(ChangeTopic::ALLIANCE);
}

void leave(GameCore& core, MessageId reason) {
  if (!joined(core)) return;
  const Message title{"Alliance %s"_t, {alliance_name(core)}};
  RallyRules::quit_all(core);
  if (live(core)) AllianceHelp::withdraw(core);
  Edit<Membership> alliance = own(core);
  static constexpr MemberName<Membership> LEFT_BEHIND[] = {"id",      "joined",    "requests",
                                                           "others",  "others_at", "gifts",
                                                           "gift_at", "gift_seen", "rally_seen"};
  for (const MemberName<Membership> name : LEFT_BEHIND) {
    alliance.remove(name);
  }
  // A new record: the old one still belongs to the other members.
  core.state.set("guild", Dict());
  MarchRules::follow_alliance(core);
  if (!reason.empty()) MailRules::send(core, title, reason);
  core.touch(ChangeTopic::ALLIANCE);
}

int64_t level(const GameCore& core) {
  return std::max<int64_t>(1, guild(core).whole("level", 1));
}
int64_t xp(const GameCore& core) {
  return guild(core).whole("xp");
}
int64_t level_need(int64_t level) {
  return 1000 + 500 * (level - 1);
}

void add_xp(GameCore& core, int64_t amount) {
  int64_t now = level(core);
  if (amount <= 0 || now >= LEVEL_MAX) return;
  int64_t total = xp(core) + amount;
  while (now < LEVEL_MAX && total >= level_need(now)) total -= level_need(now++);
  Edit<Guild> shared = core.section<Guild>("guild");
  shared.set("level", now);
  shared.set("xp", now >= LEVEL_MAX ? 0 : total);
}

int64_t tech_level(const GameCore& core, std::string_view tech) {
  return guild(core).map<GuildTech>("tech")[tech].whole("level");
}
int64_t tech_xp(const GameCore& core, std::string_view tech) {
  return guild(core).map<GuildTech>("tech")[tech].whole("xp");
}
int64_t tech_need(int64_t level) {
  return 100 + 80 * level;
}

Dict donate_cost(const GameCore& core, std::string_view tech) {
  const auto level = static_cast<double>(tech_level(core, tech));
  return {{Res::GOLD, Buildings::nice(2000 * std::pow(1.35, level))}};
}

int64_t donates_left(const GameCore& core) {
  const View<Membership> alliance = mine(core);
  if (alliance.whole("donate_day", -1) != GameDays::day(core)) return DONATES_PER_DAY;
  return std::max<int64_t>(0, DONATES_PER_DAY - alliance.whole("donates"));
}

bool is_of_use(const Tech& tech) {
  return tech.key != "research_speed" || Features::on("research");
}

bool tech_can_rise(const GameCore& core) {
  return std::ranges::any_of(TECH, [&core](const Tech& tech) {
    return is_of_use(tech) && tech_level(core, tech.id) < tech.max;
  });
}

CommandResult donate(GameCore& core, std::string_view id) {
  if (!joined(core)) return not_joined();
  const Tech* row = tech(id);
  if (!row) return CommandResult::refused("No such tech"_t);
  int64_t level = tech_level(core, id);
  if (level >= row->max) return CommandResult::refused("Fully researched"_t);
  const int64_t left = donates_left(core);
  if (left <= 0) return CommandResult::refused("No donations left today"_t);
  const ResourceCost cost = donate_cost(core, id);
  if (!core.pay(cost)) {
    return CommandResult::refused("Not enough gold"_t,
                                  {{"code", "lack"}, {"lack", core.lack(cost)}});
  }

  Edit<Membership> alliance = own(core);
  alliance.set("donate_day", GameDays::day(core));
  alliance.set("donates", DONATES_PER_DAY - left + 1);
  int64_t xp = tech_xp(core, id) + XP_PER_DONATE;
  while (level < row->max && xp >= tech_need(level)) {
    xp -= tech_need(level++);
    core.notify(
        I18n::note("Alliance tech \"%s\": Lv. %d"_t, {MessageArg::message(row->name), level}));
  }
  core.section<Guild>("guild").own_map<GuildTech>("tech").set(
      id, Edit<GuildTech>{{"level", level}, {"xp", xp}});
  alliance.set("points", points(core) + POINTS_PER_DONATE);
  add_xp(core, XP_PER_DONATE);
  core.count("donates");
  core.touch(ChangeTopic::ALLIANCE);
  return CommandResult::done();
}

double tech_bonus(const GameCore& core, std::string_view key) {
  if (!joined(core)) return 0;
  double sum = 0;
  for (const Tech& row : TECH) {
    if (row.key == key) sum += row.step * static_cast<double>(tech_level(core, row.id));
  }
  return sum;
}

Views<AllianceGift> gifts(const GameCore& core) {
  return mine(core).records<AllianceGift>("gifts");
}

void gift_purchase(GameCore& core, std::string_view price) {
  if (!live(core) || !joined(core)) return;
  Edit<Guild> shared = core.section<Guild>("guild");
  const int64_t number = shared.whole("gift_n") + 1;
  shared.set("gift_n", number);
  Edits<GuildGift> list = shared.own_records<GuildGift>("gifts");
  list.add(Edit<GuildGift>{
      {"n", number}, {"kind", gift_kind(price)}, {"from", signature(core)}, {"by", core.who}});
  while (list.size() > GUILD_GIFTS) list.remove(0);
  core.touch(ChangeTopic::ALLIANCE);
}

std::string gift_kind(std::string_view price) {
  std::string digits;
  std::copy_if(price.begin(), price.end(), std::back_inserter(digits),
               [](char c) { return c >= '0' && c <= '9'; });
  const int64_t paid = read_whole(digits);
  for (const BoughtGift& gift : BOUGHT) {
    if (paid >= gift.price) return std::string(gift.item);
  }
  return std::string(COMMON_CHEST);
}

CommandResult open_gifts(GameCore& core) {
  Edits<AllianceGift> held = own(core).own_records<AllianceGift>("gifts");
  if (held.empty()) return CommandResult::refused("No gifts"_t);
  Dict got;
  for (const View<AllianceGift> gift : held) {
    const std::string kind = gift.text("kind", COMMON_CHEST);
    got.set(kind, got.whole(kind) + 1);
  }
  held.clear();
  core.grant(got, "Alliance gifts"_t);
  core.touch(ChangeTopic::ALLIANCE);
  return CommandResult::done({{"got", got}});
}

CommandResult store_buy(GameCore& core, int64_t index) {
  if (index < 0 || index >= static_cast<int64_t>(STORE.size())) {
    return CommandResult::refused("No such item"_t);
  }
  const StoreRow& row = STORE[index];
  if (points(core) < row.points) return CommandResult::refused("Not enough alliance points"_t);
  own(core).set("points", points(core) - row.points);
  core.paid = true;
  core.grant({{row.item, 1}}, {}, false);
  core.touch(ChangeTopic::ALLIANCE);
  return CommandResult::done();
}

void tick(GameCore& core) {
  if (!joined(core)) return;
  AllianceHelp::tick(core);
  if (live(core)) {
    receive_gifts(core);
  } else {
    simulate_gifts(core);
  }
}

}  // namespace kelbrin::AllianceRules
