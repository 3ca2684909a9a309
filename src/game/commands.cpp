// The command table and the rules step.
#include "game/commands.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/build_facts.h"
#include "core/names.h"
#include "core/text.h"
#include "game/catalogue/bots.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/tech.h"
#include "game/catalogue/tips.h"
#include "game/command_names.h"
#include "game/dev_states.h"
#include "game/i18n.h"
#include "game/player_names.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/arena_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/conquest_rules.h"
#include "game/rules/event_rules.h"
#include "game/rules/hero_rules.h"
#include "game/rules/item_rules.h"
#include "game/rules/mail_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/quest_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/research_rules.h"
#include "game/rules/shop_rules.h"
#include "game/rules/vip_rules.h"
#include "game/rules/war_rules.h"

namespace kelbrin {
namespace {

using Kind = Value::Kind;
using Args = View<CommandArgs>;

constexpr CommandArgument text(MemberName<CommandArgs, Record::TEXT> name) {
  return {name.text, Kind::TEXT};
}
constexpr CommandArgument number(MemberName<CommandArgs, Record::NUMBER> name) {
  return {name.text, Kind::REAL};
}
constexpr CommandArgument flag(MemberName<CommandArgs, Record::FLAG> name) {
  return {name.text, Kind::FLAG};
}
constexpr CommandArgument list(MemberName<CommandArgs, Record::LIST> name) {
  return {name.text, Kind::LIST};
}
constexpr CommandArgument map(MemberName<CommandArgs, Record::MAP> name) {
  return {name.text, Kind::DICT};
}
constexpr CommandArgument optional(CommandArgument argument) {
  argument.required = false;
  return argument;
}

bool fits(const Value& value, Kind kind) {
  if (kind == Kind::REAL) return value.is_number() && std::isfinite(value.num());
  return value.kind() == kind;
}

bool args_fit(const Command& command, const View<>& args) {
  return std::ranges::all_of(command.args(), [&args](const CommandArgument& argument) {
    return args.has(argument.name) ? fits(args[argument.name], argument.kind) : !argument.required;
  });
}

CommandResult done_after(void (*operation)(GameCore&), GameCore& core) {
  operation(core);
  return CommandResult::done();
}

CommandResult online_only(GameCore&, const Args&) {
  return CommandResult::refused("Only available online"_t);
}

CommandResult collect(GameCore& core, const Args& args) {
  const int64_t amount = BaseRules::collect(core, args.view("slot"));
  return CommandResult(Dict{{"ok", amount > 0}, {"amount", amount}});
}

CommandResult leave_alliance(GameCore& core, const Args&) {
  if (!AllianceRules::joined(core)) return CommandResult::refused("You're not in an alliance"_t);
  AllianceRules::leave(core);
  return CommandResult::done();
}

CommandResult set_avatar(GameCore& core, const Args& args) {
  core.section<Profile>("profile").set("avatar", args.whole("index"));
  core.touch(ChangeTopic::PROFILE);
  return CommandResult::done();
}

CommandResult dev_mail(GameCore& core, const Args&) {
  MailRules::send(core, "Supply drop"_t, "Headquarters sent supplies for the front."_t,
                  {{"diamonds", 100}, {"speed_5m", 2}});
  return CommandResult::done();
}

CommandResult dev_arena(GameCore& core, const Args& args) {
  Edit<Arena> arena = core.section<Arena>("arena");
  arena.set("open", args.flag("open"));
  arena.set("bot", std::clamp<int64_t>(args.whole("bot", 1), 1, ArenaRules::BOT_COUNT));
  arena.set("tries_used", 0);
  core.touch(ChangeTopic::ARENA);
  return CommandResult::done();
}

// Another game under the same name.
CommandResult dev_preset(GameCore& core, const Args& args) {
  const std::string name = core.section<Profile>("profile").text("name");
  if (args.view("preset") == "mid") {
    core.state = DevStates::mid_game();
    MarchRules::migrate_world(core);
    AllianceRules::migrate(core);
  } else {
    GameCommands::start_new(core);
  }
  if (!name.empty()) core.section<Profile>("profile").set("name", name);
  core.touch(ChangeTopic::ALL);
  return CommandResult::done();
}

constexpr Command COMMANDS[] = {
    // Base
    {"build",
     [](GameCore& c, const Args& a) { return BaseRules::start(c, a.view("slot")); },
     {text("slot")}},
    {"build_free",
     [](GameCore& c, const Args& a) { return BaseRules::finish_free(c, a.view("slot")); },
     {text("slot")}},
    {"build_diamonds",
     [](GameCore& c, const Args& a) { return BaseRules::finish_diamonds(c, a.view("slot")); },
     {text("slot")}},
    {"build_instant",
     [](GameCore& c, const Args& a) { return BaseRules::instant(c, a.view("slot")); },
     {text("slot")}},
    {"collect", collect, {text("slot")}},
    {"collect_all",
     [](GameCore& c, const Args&) {
       return CommandResult::done({{"got", BaseRules::collect_all(c)}});
     }},

    // Troops, research, heroes
    {"train",
     [](GameCore& c, const Args& a) {
       return ArmyRules::train(c, a.view("troop"), a.whole("count", 1));
     },
     {text("troop"), optional(number("count"))}},
    {"heal", [](GameCore& c, const Args&) { return ArmyRules::heal(c); }},
    {"research",
     [](GameCore& c, const Args& a) { return ResearchRules::start(c, a.view("node")); },
     {text("node")}},
    {"recruit",
     [](GameCore& c, const Args& a) {
       return HeroRules::recruit(c, a.view("mode"), a.whole("times", 1));
     },
     {text("mode"), optional(number("times"))}},
    {"hero_xp",
     [](GameCore& c, const Args& a) {
       return ItemRules::use(c, a.view("item"), a.whole("count", 1), a.view("hero"));
     },
     {text("item"), text("hero"), optional(number("count"))}},
    {"hero_star",
     [](GameCore& c, const Args& a) { return HeroRules::star_up(c, a.view("hero")); },
     {text("hero")}},
    {"hero_unlock",
     [](GameCore& c, const Args& a) { return HeroRules::unlock(c, a.view("hero")); },
     {text("hero")}},
    {"squad",
     [](GameCore& c, const Args& a) { return HeroRules::set_squad(c, a.list("heroes")); },
     {optional(list("heroes"))}},
    {"arena_tank",
     [](GameCore& c, const Args& a) { return GameCommands::set_arena_tank(c, a.view("tank")); },
     {optional(text("tank"))}},

    // Items
    {"use_item",
     [](GameCore& c, const Args& a) {
       return ItemRules::use(c, a.view("item"), a.whole("count", 1), a.view("target"));
     },
     {text("item"), optional(number("count")), optional(text("target"))}},
    {"speed_item",
     [](GameCore& c, const Args& a) {
       return ItemRules::use(c, a.view("item"), a.whole("count", 1), a.view("timer"));
     },
     {text("item"), text("timer"), optional(number("count"))}},
    {"finish_diamonds",
     [](GameCore& c, const Args& a) { return ItemRules::finish_diamonds(c, a.view("timer")); },
     {text("timer")}},
    {"buy_lack",
     [](GameCore& c, const Args& a) { return ItemRules::buy_lack(c, a.dict("lack")); },
     {optional(map("lack"))}},

    // Conquest, quests
    {"conquest_fight", [](GameCore& c, const Args&) { return ConquestRules::fight(c); }},
    {"conquest_collect", [](GameCore& c, const Args&) { return ConquestRules::collect(c); }},
    {"quest_claim", [](GameCore& c, const Args&) { return QuestRules::claim_main(c); }},
    {"daily_claim",
     [](GameCore& c, const Args& a) { return QuestRules::claim_daily(c, a.view("id")); },
     {text("id")}},
    {"daily_chest",
     [](GameCore& c, const Args& a) { return QuestRules::claim_chest(c, a.whole("index")); },
     {number("index")}},

    // Alliance
    {"alliance_join",
     [](GameCore& c, const Args& a) {
       return AllianceRules::join(c, a.whole("index", Bots::MY_ALLIANCE));
     },
     {optional(number("index"))},
     GuildRules::apply},
    {"alliance_leave", leave_alliance, {}, GuildRules::leave},
    {"alliance_create", online_only, {}, GuildRules::create},
    {"alliance_accept", online_only, {}, GuildRules::accept},
    {"alliance_reject", online_only, {}, GuildRules::reject},
    {"alliance_kick", online_only, {}, GuildRules::kick},
    {"alliance_rank", online_only, {}, GuildRules::set_rank},
    {"alliance_transfer", online_only, {}, GuildRules::transfer},
    {"alliance_open", online_only, {}, GuildRules::set_open},
    {"alliance_cancel", online_only, {}, GuildRules::cancel},
    {"alliance_help_request",
     [](GameCore& c, const Args& a) { return AllianceRules::request_help(c, a.view("timer")); },
     {text("timer")}},
    {"alliance_help_all", [](GameCore& c, const Args&) { return AllianceRules::help_all(c); }},
    {"alliance_donate",
     [](GameCore& c, const Args& a) { return AllianceRules::donate(c, a.view("tech")); },
     {text("tech")}},
    {"alliance_gifts", [](GameCore& c, const Args&) { return AllianceRules::open_gifts(c); }},
    {"alliance_store",
     [](GameCore& c, const Args& a) { return AllianceRules::store_buy(c, a.whole("index")); },
     {number("index")}},

    // Store, events, hints
    {"purchase",
     [](GameCore& c, const Args& a) { return ShopRules::purchase(c, a.view("product")); },
     {text("product")}},
    {"supply_buy",
     [](GameCore& c, const Args& a) {
       return ShopRules::supply_buy(c, a.whole("index"), a.whole("count", 1));
     },
     {number("index"), optional(number("count"))}},
    {"merchant_buy",
     [](GameCore& c, const Args& a) {
       return ShopRules::merchant_buy(c, a.whole("index"), a.view("item"),
                                      a.whole("price", ShopRules::ANY_PRICE));
     },
     {number("index"), optional(text("item")), optional(number("price"))}},
    {"merchant_refresh",
     [](GameCore& c, const Args& a) {
       return ShopRules::merchant_refresh(c, a.whole("price", ShopRules::ANY_PRICE));
     },
     {optional(number("price"))}},
    {"vip_chest", [](GameCore& c, const Args&) { return VipRules::claim_chest(c); }},
    {"event_claim",
     [](GameCore& c, const Args& a) {
       return EventRules::claim(c, a.view("event"), a.whole("index"));
     },
     {text("event"), number("index")}},
    {"login_claim", [](GameCore& c, const Args&) { return EventRules::claim_login(c); }},
    {"tip_seen",
     [](GameCore& c, const Args& a) {
       Tips::mark(c, a.view("id"));
       return CommandResult::done();
     },
     {optional(text("id"))}},

    // Mail, marches, profile
    {"mail_read",
     [](GameCore& c, const Args& a) { return MailRules::read(c, a.whole("id")); },
     {number("id")}},
    {"mail_claim",
     [](GameCore& c, const Args& a) { return MailRules::claim(c, a.whole("id")); },
     {number("id")}},
    {"mail_claim_all", [](GameCore& c, const Args&) { return MailRules::claim_all(c); }},
    {"mail_delete",
     [](GameCore& c, const Args& a) { return MailRules::remove(c, a.whole("id")); },
     {number("id")}},
    {"mail_delete_all",
     [](GameCore& c, const Args& a) { return MailRules::remove_all(c, a.flag("archive")); },
     {optional(flag("archive"))}},
    {"march",
     [](GameCore& c, const Args& a) { return MarchRules::send(c, a); },
     {optional(text("site")), optional(number("rally")), optional(map("troops")),
      optional(list("heroes")), optional(text("tank"))}},
    {"march_recall",
     [](GameCore& c, const Args& a) { return MarchRules::recall(c, a.whole("id")); },
     {number("id")}},
    {"rename",
     [](GameCore& c, const Args& a) { return GameCommands::rename(c, a.view("name")); },
     {text("name")}},
    {"avatar", set_avatar, {number("index")}},

    // Developers
    {"dev_grant",
     [](GameCore& c, const Args& a) {
       c.grant(a.dict("items"), {}, false);
       return CommandResult::done();
     },
     {optional(map("items"))}},
    {"dev_finish",
     [](GameCore& c, const Args&) { return done_after(GameCommands::dev_finish_all, c); }},
    {"dev_attack",
     [](GameCore& c, const Args& a) { return WarRules::launch(c, a.num("travel", 60)); },
     {optional(number("travel"))}},
    {"dev_mail", dev_mail},
    {"dev_rally", [](GameCore& c, const Args&) { return RallyRules::announce(c); }},
    {"dev_arena", dev_arena, {optional(flag("open")), optional(number("bot"))}},
    {"dev_preset", dev_preset, {optional(text("preset"))}},
    // The numbers of all duels, which are the server's.
    {"dev_balance", online_only},
};
static_assert(std::ranges::equal(COMMANDS, COMMAND_NAMES, {}, &Command::name));

const Command* find(std::string_view name) {
  for (const Command& command : COMMANDS) {
    if (command.name == name) return &command;
  }
  return nullptr;
}

}  // namespace

std::span<const CommandArgument> Command::args() const {
  const auto end = std::ranges::find(slots, std::string_view(), &CommandArgument::name);
  return {slots.begin(), end};
}

std::span<const Command> GameCommands::list() {
  return COMMANDS;
}

CommandResult GameCommands::run(GameCore& core, std::string_view name, const View<>& args) {
  const Command* command = find(name);
  if (!command) return I18n::err("Unknown command: %s"_t, {name});
  if (command->for_developers()) {
    if (!DEBUG_BUILD) return CommandResult::refused("Debug build only"_t);
    if (core.shared_world && !core.admin) return {};
  }
  if (!args_fit(*command, args)) return {};
  core.paid = false;
  const CommandResult result = command->run(core, args);
  // Nobody shall pay it twice by a double tap. Gold counts for nothing here: it comes by itself.
  return core.paid && result ? result.with({{"paid", true}}) : result;
}

GuildOperation GameCommands::guild_operation(std::string_view name) {
  const Command* command = find(name);
  return command ? command->manage : nullptr;
}

bool GameCommands::exclude(const GivenCommand& one, const GivenCommand& other) {
  struct Choice {
    CommandName one, other;
    MemberName<CommandArgs> about;
  };
  constexpr Choice CHOICES[] = {
      {"build", "build_instant", "slot"},
      {"recruit", "recruit", "mode"},
      {"use_item", "use_item", "item"},
      {"speed_item", "speed_item", "timer"},
      {"speed_item", "finish_diamonds", "timer"},
      {"alliance_help_request", "finish_diamonds", "timer"},
      {"alliance_accept", "alliance_reject", "id"},
      {"alliance_rank", "alliance_rank", "id"},
  };
  return std::ranges::any_of(CHOICES, [&](const Choice& choice) {
    const bool fits = (choice.one == one.name && choice.other == other.name) ||
                      (choice.one == other.name && choice.other == one.name);
    return fits && one.args[choice.about] == other.args[choice.about];
  });
}

void GameCommands::tick(GameCore& core) {
  QuestRules::own_daily(core);  // a new day begins
  BaseRules::tick(core);
  ArmyRules::tick(core);
  ResearchRules::tick(core);
  AllianceRules::tick(core);
  RallyRules::tick(core);
  MarchRules::tick(core);
  WarRules::tick(core);
}

CommandResult GameCommands::rename(GameCore& core, std::string_view name) {
  const std::string wanted = shown_name(name);
  if (!PlayerNames::fits(wanted))
    return CommandResult::refused("Name must be 3 to 16 characters"_t);
  Edit<Profile> profile = core.section<Profile>("profile");
  if (profile.view("name") == wanted) return CommandResult::done();  // costs nothing
  if (profile.flag("renamed")) {                                     // the first change is free
    if (core.item_count("rename") < 1)
      return CommandResult::refused("Requires the \"Name change\" item"_t);
    core.add_item("rename", -1);
  }
  profile.set("name", wanted);
  profile.set("renamed", true);
  core.touch(ChangeTopic::PROFILE);
  return CommandResult::done();
}

CommandResult GameCommands::set_arena_tank(GameCore& core, std::string_view kind) {
  if (!Tech::known(kind)) return CommandResult::refused("No such tank"_t);
  core.section<Profile>("profile").set("arena_tank", kind);
  core.touch(ChangeTopic::PROFILE);
  return CommandResult::done();
}

void GameCommands::dev_finish_all(GameCore& core) {
  const double now = core.now();
  const auto end_now = [now](Edit<Job> job) {
    if (!job.empty()) job.set("end", now);
  };
  for (Edit<Job> job : core.list<Job>("builds")) end_now(job);
  for (auto [building, job] : core.map<Job>("training")) end_now(job);
  end_now(core.section<Job>("healing"));
  if (!ResearchRules::active(core).empty())
    end_now(core.section<ResearchRecord>("research").own_record<Job>("active"));
  for (Edit<March> march : core.list<March>("marches")) {
    march.set("arrive", std::min(march.num("arrive", now), now));
    march.set("back", std::min(march.num("back", now), now));
  }
  tick(core);
}

}  // namespace kelbrin
