#include "game/rules/guild_rules.h"

#include <algorithm>

#include "core/message_id.h"
#include "core/names.h"
#include "core/text.h"
#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/base_rules.h"
#include "game/rules/stats.h"

namespace kelbrin::GuildRules {

const std::array<MessageId, 6> RANK_NAMES = {MessageId(), "Recruit"_t, "Soldier"_t,
                                             "Veteran"_t, "Officer"_t, "Leader"_t};

namespace {

constexpr int64_t RECORD_VERSION = 2;
constexpr int64_t NEWCOMER = 1;

// One command: who acts, on which guilds.
struct Call {
  Dict guilds;
  std::string_view player;
  GameCore& core;
  const Dict& args;

  std::string key() const { return find(guilds, player); }
  Dict own() const { return guilds.dict(key()); }
  std::string target() const { return args.text("id"); }
  // Commands name a guild by its key as a number.
  std::string named_guild() const {
    return args.has("index") ? std::to_string(args.whole("index")) : std::string("-1");
  }
};

Dict people(const Dict& guild) {
  return guild.dict("people");
}
Dict apps(Dict guild) {
  return guild.own_dict("apps");
}

void drop_applications(const Dict& guilds, std::string_view player) {
  for (auto [key, guild] : guilds) apps(guild.dict()).remove(player);
}

void add_member(const Call& call, const Dict& guild, std::string_view player) {
  people(guild).set(player, Dict{{"rank", NEWCOMER}});
  drop_applications(call.guilds, player);
}

CommandResult no_alliance() {
  return CommandResult::refused("You're not in an alliance"_t);
}
CommandResult no_application() {
  return CommandResult::refused("No application"_t);
}
CommandResult not_member() {
  return CommandResult::refused("The player is not in the alliance"_t);
}

// Done when the actor holds at least that rank.
CommandResult check_rank(const Call& call, int64_t least) {
  if (call.key().empty()) return no_alliance();
  if (rank(call.own(), call.player) < least) return I18n::err("Requires rank R%d"_t, {least});
  return CommandResult::done();
}

// Done when an officer acts on another member of a lower rank.
CommandResult check_target(const Call& call) {
  if (CommandResult allowed = check_rank(call, OFFICER); !allowed) return allowed;
  const Dict guild = call.own();
  const std::string target = call.target();
  if (target == call.player || rank(guild, target) == 0) return not_member();
  if (rank(guild, target) >= rank(guild, call.player)) {
    return CommandResult::refused("Only for lower ranks"_t);
  }
  return CommandResult::done();
}

bool good_tag(std::string_view tag) {
  const std::u32string characters = to_characters(tag);
  return characters.size() == TAG_LEN &&
         std::all_of(characters.begin(), characters.end(),
                     [](char32_t c) { return is_letter(c) || is_digit(c); });
}

std::string free_key(const Dict& guilds) {
  int64_t key = FIRST_KEY;
  for (auto [taken, guild] : guilds) key = std::max(key, read_whole(taken) + 1);
  return std::to_string(key);
}

CommandResult create(const Call& call) {
  const std::string name = shown_name(call.args.view("name"));
  const std::string tag = to_upper(trimmed(call.args.text("tag")));
  if (!call.key().empty()) return CommandResult::refused("You're already in an alliance"_t);
  if (BaseRules::hq(call.core) < CREATE_HQ) {
    return I18n::err("You can create an alliance from HQ %d"_t, {CREATE_HQ});
  }
  if (const size_t length = character_count(name); length < NAME_LEAST || length > NAME_MOST) {
    return I18n::err("Name must be %d to %d characters"_t, {NAME_LEAST, NAME_MOST});
  }
  if (!good_tag(tag)) return I18n::err("Tag must be %d letters or digits"_t, {TAG_LEN});
  for (auto [key, guild] : call.guilds) {
    const Dict other = info(guild.dict());
    if (same_name(other.view("name"), name)) return CommandResult::refused("This name is taken"_t);
    if (other.view("tag") == tag) return CommandResult::refused("This tag is taken"_t);
  }
  if (!call.core.pay({{Res::DIAMONDS, CREATE_COST}})) {
    return I18n::err("Requires %d diamonds"_t, {CREATE_COST});
  }

  const std::string key = free_key(call.guilds);
  const Dict about{{"name", name},
                   {"tag", tag},
                   {"open", true},
                   {"leader", call.player},
                   {"created", call.core.now()}};
  Dict guilds = call.guilds;
  guilds.set(key, Dict{{"v", RECORD_VERSION},
                       {"info", about},
                       {"people", Dict{{call.player, Dict{{"rank", LEADER}}}}},
                       {"apps", Dict()}});
  drop_applications(guilds, call.player);
  return CommandResult::done({{"key", key}});
}

CommandResult apply(const Call& call) {
  if (!call.key().empty()) return CommandResult::refused("You're already in an alliance"_t);
  if (BaseRules::hq(call.core) < CREATE_HQ)
    return I18n::err("Alliances unlock at HQ %d"_t, {CREATE_HQ});
  const Dict guild = call.guilds.dict(call.named_guild());
  if (info(guild).empty()) return CommandResult::refused("No such alliance"_t);
  if (people(guild).size() >= MAX_PEOPLE) return CommandResult::refused("The alliance is full"_t);
  if (info(guild).flag("open", true)) {
    add_member(call, guild, call.player);
    return CommandResult::done({{"joined", true}});
  }
  apps(guild).set(call.player,
                  Dict{{"name", call.core.section("profile").text("name", I18n::text("General"_t))},
                       {"power", Stats::power(call.core)},
                       {"hq", BaseRules::hq(call.core)},
                       {"at", call.core.now()}});
  return CommandResult::done({{"applied", true}});
}

CommandResult cancel(const Call& call) {
  const Value* guild = call.guilds.find(call.named_guild());
  if (!guild || !apps(guild->dict()).remove(call.player)) return no_application();
  return CommandResult::done();
}

CommandResult accept(const Call& call) {
  if (CommandResult allowed = check_rank(call, OFFICER); !allowed) return allowed;
  const Dict guild = call.own();
  const std::string target = call.target();
  // The application is used up whatever follows.
  if (!apps(guild).remove(target)) return no_application();
  if (!find(call.guilds, target).empty()) {
    return CommandResult::refused("The player is already in another alliance"_t);
  }
  if (people(guild).size() >= MAX_PEOPLE) return CommandResult::refused("The alliance is full"_t);
  add_member(call, guild, target);
  return CommandResult::done();
}

CommandResult reject(const Call& call) {
  if (CommandResult allowed = check_rank(call, OFFICER); !allowed) return allowed;
  return apps(call.own()).remove(call.target()) ? CommandResult::done() : no_application();
}

CommandResult kick(const Call& call) {
  if (CommandResult allowed = check_target(call); !allowed) return allowed;
  people(call.own()).remove(call.target());
  return CommandResult::done();
}

CommandResult set_rank(const Call& call) {
  if (CommandResult allowed = check_target(call); !allowed) return allowed;
  const Dict guild = call.own();
  const int64_t wanted = call.args.whole("rank");
  if (wanted < NEWCOMER || wanted >= rank(guild, call.player)) {
    return CommandResult::refused("Rank must be below yours"_t);
  }
  people(guild).own_dict(call.target()).set("rank", wanted);
  return CommandResult::done();
}

CommandResult transfer(const Call& call) {
  if (CommandResult allowed = check_rank(call, LEADER); !allowed) return allowed;
  const Dict guild = call.own();
  const std::string target = call.target();
  if (target == call.player || rank(guild, target) == 0) return not_member();
  people(guild).own_dict(target).set("rank", LEADER);
  people(guild).own_dict(call.player).set("rank", OFFICER);
  info(guild).set("leader", target);
  return CommandResult::done();
}

CommandResult set_open(const Call& call) {
  if (CommandResult allowed = check_rank(call, OFFICER); !allowed) return allowed;
  info(call.own()).set("open", call.args.flag("open", true));
  return CommandResult::done();
}

CommandResult leave(const Call& call) {
  const std::string key = call.key();
  if (key.empty()) return no_alliance();
  Dict members = people(call.own());
  if (rank(call.own(), call.player) >= LEADER && members.size() > 1) {
    return CommandResult::refused("Hand over leadership first"_t);
  }
  members.remove(call.player);
  if (members.empty()) Dict(call.guilds).remove(key);
  return CommandResult::done();
}

using Operation = CommandResult (*)(const Call&);
constexpr Operation OPERATIONS[] = {apply,    create,   accept,   reject, kick,
                                    set_rank, transfer, set_open, leave,  cancel};

}  // namespace

const std::array<std::string_view, 10> COMMANDS = {
    "alliance_join", "alliance_create",   "alliance_accept", "alliance_reject", "alliance_kick",
    "alliance_rank", "alliance_transfer", "alliance_open",   "alliance_leave",  "alliance_cancel"};

bool manages(std::string_view command) {
  return std::find(COMMANDS.begin(), COMMANDS.end(), command) != COMMANDS.end();
}

CommandResult run(Dict guilds, std::string_view player, GameCore& core, std::string_view command,
                  const Dict& args) {
  for (size_t i = 0; i < COMMANDS.size(); ++i) {
    if (COMMANDS[i] == command) return OPERATIONS[i]({guilds, player, core, args});
  }
  return CommandResult::refused("Unknown command"_t);
}

Dict summary(const Dict& guilds) {
  Dict rows;
  for (auto [key, value] : guilds) {
    const Dict guild = value.dict();
    const Dict about = info(guild), members = people(guild);
    if (about.empty() || members.empty()) continue;
    int64_t power = 0;
    std::string leader = I18n::text("General"_t);
    for (auto [id, member] : members) {
      power += member.dict().whole("power");
      if (member.dict().whole("rank") == LEADER)
        leader = member.dict().text("name", I18n::text("General"_t));
    }
    List applicants;
    for (const std::string& id : guild.dict("apps").keys()) applicants.add(id);
    rows.set(key, Dict{{"name", about["name"]},
                       {"tag", about["tag"]},
                       {"open", about.flag("open", true)},
                       {"people", members.size()},
                       {"power", power},
                       {"leader", leader},
                       {"apps", applicants}});
  }
  return rows;
}

std::string find(const Dict& guilds, std::string_view player) {
  for (auto [key, guild] : guilds) {
    if (people(guild.dict()).has(player)) return std::string(key);
  }
  return {};
}

int64_t rank(const Dict& guild, std::string_view player) {
  const Dict members = people(guild);
  return members.has(player) ? members[player].dict().whole("rank", 1) : 0;
}

Dict info(const Dict& guild) {
  return guild.dict("info");
}

}  // namespace kelbrin::GuildRules
