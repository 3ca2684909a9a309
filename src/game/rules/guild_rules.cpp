/*
 * Runs the player-made alliances by editing one shared map of guilds in place. A management
 * command finds the actor's guild by searching the member lists, checks ranks, then edits that
 * guild's members, applications or info. Applying and cancelling name the guild by number instead.
 * Rank and membership are read from the "people" map alone, so somebody missing there has rank 0.
 * Founding or joining a guild also clears the player's applications everywhere, which keeps a
 * player in one guild at a time.
 */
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

// Slot 0 is blank so that a rank can be used as the index directly; 0 is what rank() gives a
// non-member.
const std::array<MessageId, 6> RANK_NAMES = {MessageId(), "Recruit"_t, "Soldier"_t,
                                             "Veteran"_t, "Officer"_t, "Leader"_t};

namespace {

constexpr int64_t RECORD_VERSION = 2;
constexpr int64_t NEWCOMER = 1;

// Searches the member lists on each call and is empty when the player is in no guild.
std::string own_key(const GuildCall& call) {
  return find(call.guilds, call.player);
}
View<Guild> guild_of(const GuildCall& call) {
  return call.guilds[own_key(call)];
}
// Needs an actor who is in a guild; the commands that use it pass check_rank() first.
Edit<Guild> own_guild(GuildCall& call) {
  return call.guilds.own(own_key(call));
}
std::string target_of(const GuildCall& call) {
  return call.args.text("id");
}
// Commands name a guild by its key as a number.
std::string named_guild(const GuildCall& call) {
  // Without an index the key becomes "-1". free_key() starts at 100 and never gives that one out,
  // so the lookup finds no guild.
  return call.args.has("index") ? std::to_string(call.args.whole("index")) : std::string("-1");
}

ViewMap<GuildMember> people(const View<Guild>& guild) {
  return guild.map<GuildMember>("people");
}
EditMap<GuildMember> own_people(Edit<Guild> guild) {
  return guild.own_map<GuildMember>("people");
}
EditMap<GuildApplication> own_apps(Edit<Guild> guild) {
  return guild.own_map<GuildApplication>("apps");
}

// Goes through all guilds because a player may have applications waiting in several at once.
void drop_applications(EditMap<Guild> guilds, std::string_view player) {
  for (auto [key, guild] : guilds) own_apps(guild).remove(player);
}

// The new entry holds the rank alone; the name and power that summary() reads from it are not set
// here.
void add_member(GuildCall& call, Edit<Guild> guild, std::string_view player) {
  own_people(guild).set(player, Edit<GuildMember>{{"rank", NEWCOMER}});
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
CommandResult check_rank(const GuildCall& call, int64_t least) {
  // Tested before the rank so that a player without a guild gets that answer and not a demand for
  // a higher rank.
  if (own_key(call).empty()) return no_alliance();
  if (rank(guild_of(call), call.player) < least) return I18n::err("Requires rank R%d"_t, {least});
  return CommandResult::done();
}

// Done when an officer acts on another member of a lower rank.
CommandResult check_target(const GuildCall& call) {
  if (CommandResult allowed = check_rank(call, OFFICER); !allowed) return allowed;
  const View<Guild> guild = guild_of(call);
  const std::string target = target_of(call);
  if (target == call.player || rank(guild, target) == 0) return not_member();
  // Equal ranks cannot act on each other: an officer (4) reaches ranks 1 to 3, the leader (5)
  // reaches 1 to 4.
  if (rank(guild, target) >= rank(guild, call.player)) {
    return CommandResult::refused("Only for lower ranks"_t);
  }
  return CommandResult::done();
}

// Counts decoded characters and not bytes, so a letter that takes two bytes in UTF-8 still counts
// as one.
bool good_tag(std::string_view tag) {
  const std::u32string characters = to_characters(tag);
  return characters.size() == TAG_LEN &&
         std::all_of(characters.begin(), characters.end(),
                     [](char32_t c) { return is_letter(c) || is_digit(c); });
}

// One above the highest key in use: with 100 and 104 taken it gives 105, with no guilds 100. Gaps
// stay unused, but the number of a removed guild comes back if it was the highest.
std::string free_key(const ViewMap<Guild>& guilds) {
  int64_t key = FIRST_KEY;
  for (auto [taken, guild] : guilds) key = std::max(key, read_whole(taken) + 1);
  return std::to_string(key);
}

}  // namespace

CommandResult create(GuildCall call) {
  const std::string name = shown_name(call.args.view("name"));
  // Tags are stored in upper case, so the plain comparison below finds that "abc" and "ABC" are
  // the same tag.
  const std::string tag = to_upper(trimmed(call.args.text("tag")));
  if (!own_key(call).empty()) return CommandResult::refused("You're already in an alliance"_t);
  if (BaseRules::hq(call.core) < CREATE_HQ) {
    return I18n::err("You can create an alliance from HQ %d"_t, {CREATE_HQ});
  }
  if (const size_t length = character_count(name); length < NAME_LEAST || length > NAME_MOST) {
    return I18n::err("Name must be %d to %d characters"_t, {NAME_LEAST, NAME_MOST});
  }
  if (!good_tag(tag)) return I18n::err("Tag must be %d letters or digits"_t, {TAG_LEN});
  for (auto [key, guild] : call.guilds) {
    const View<GuildInfo> other = info(guild);
    if (same_name(other.view("name"), name)) return CommandResult::refused("This name is taken"_t);
    if (other.view("tag") == tag) return CommandResult::refused("This tag is taken"_t);
  }
  // Payment comes after all other checks, as a later refusal would have to give the diamonds back.
  if (!call.core.pay({{Res::DIAMONDS, CREATE_COST}})) {
    return I18n::err("Requires %d diamonds"_t, {CREATE_COST});
  }

  const std::string key = free_key(call.guilds);
  const Edit<GuildInfo> about{{"name", name},
                              {"tag", tag},
                              {"open", true},
                              {"leader", call.player},
                              {"created", call.core.now()}};
  // The founder is entered as leader in the same step, so the guild has a member from the start;
  // summary() leaves out guilds without any.
  call.guilds.set(key,
                  Edit<Guild>{{"v", RECORD_VERSION},
                              {"info", about},
                              {"people", Dict{{call.player, Edit<GuildMember>{{"rank", LEADER}}}}},
                              {"apps", Dict()}});
  // Otherwise the founder would still be listed as an applicant in other guilds.
  drop_applications(call.guilds, call.player);
  return CommandResult::done({{"key", key}});
}

CommandResult apply(GuildCall call) {
  if (!own_key(call).empty()) return CommandResult::refused("You're already in an alliance"_t);
  if (BaseRules::hq(call.core) < CREATE_HQ)
    return I18n::err("Alliances unlock at HQ %d"_t, {CREATE_HQ});
  const std::string key = named_guild(call);
  const View<Guild> guild = call.guilds[key];
  // An unknown key shows up as an empty info record. It must be caught before the open flag is
  // read, whose default of true would let the player join a guild that does not exist.
  if (info(guild).empty()) return CommandResult::refused("No such alliance"_t);
  if (people(guild).size() >= MAX_PEOPLE) return CommandResult::refused("The alliance is full"_t);
  if (info(guild).flag("open", true)) {
    add_member(call, call.guilds.own(key), call.player);
    return CommandResult::done({{"joined", true}});
  }
  // A snapshot from the moment of asking. It is stored under the player's key, so applying again
  // to the same guild replaces it.
  own_apps(call.guilds.own(key))
      .set(call.player, Edit<GuildApplication>{{"name", call.core.section<Profile>("profile").text(
                                                            "name", I18n::text("General"_t))},
                                               {"power", Stats::power(call.core)},
                                               {"hq", BaseRules::hq(call.core)},
                                               {"at", call.core.now()}});
  return CommandResult::done({{"applied", true}});
}

CommandResult cancel(GuildCall call) {
  const std::string key = named_guild(call);
  // has() comes first so that own() is reached only for a guild that exists.
  if (!call.guilds.has(key) || !own_apps(call.guilds.own(key)).remove(call.player)) {
    return no_application();
  }
  return CommandResult::done();
}

CommandResult accept(GuildCall call) {
  if (CommandResult allowed = check_rank(call, OFFICER); !allowed) return allowed;
  Edit<Guild> guild = own_guild(call);
  const std::string target = target_of(call);
  // The application is used up whatever follows.
  if (!own_apps(guild).remove(target)) return no_application();
  // Keeps a player out of two member lists at once; find() would return just the first of them.
  if (!find(call.guilds, target).empty()) {
    return CommandResult::refused("The player is already in another alliance"_t);
  }
  if (people(guild).size() >= MAX_PEOPLE) return CommandResult::refused("The alliance is full"_t);
  add_member(call, guild, target);
  return CommandResult::done();
}

CommandResult reject(GuildCall call) {
  if (CommandResult allowed = check_rank(call, OFFICER); !allowed) return allowed;
  const bool found = own_apps(own_guild(call)).remove(target_of(call));
  return found ? CommandResult::done() : no_application();
}

CommandResult kick(GuildCall call) {
  if (CommandResult allowed = check_target(call); !allowed) return allowed;
  // check_target() has ruled out the actor and everyone of the same or a higher rank, so the guild
  // cannot lose its leader or become empty here.
  own_people(own_guild(call)).remove(target_of(call));
  return CommandResult::done();
}

CommandResult set_rank(GuildCall call) {
  if (CommandResult allowed = check_target(call); !allowed) return allowed;
  Edit<Guild> guild = own_guild(call);
  const int64_t wanted = call.args.whole("rank");
  // A leader can give ranks 1 to 4, an officer 1 to 3. Rank 5 passes on through transfer() alone,
  // so there is no second leader.
  if (wanted < NEWCOMER || wanted >= rank(guild, call.player)) {
    return CommandResult::refused("Rank must be below yours"_t);
  }
  own_people(guild).own(target_of(call)).set("rank", wanted);
  return CommandResult::done();
}

CommandResult transfer(GuildCall call) {
  if (CommandResult allowed = check_rank(call, LEADER); !allowed) return allowed;
  Edit<Guild> guild = own_guild(call);
  const std::string target = target_of(call);
  if (target == call.player || rank(guild, target) == 0) return not_member();
  // Leadership is recorded in both members' ranks and in the guild's info. All three have to
  // change together, since the commands check the ranks while the info carries its own copy of the
  // leader's key.
  own_people(guild).own(target).set("rank", LEADER);
  own_people(guild).own(call.player).set("rank", OFFICER);
  guild.own_record<GuildInfo>("info").set("leader", target);
  return CommandResult::done();
}

CommandResult set_open(GuildCall call) {
  if (CommandResult allowed = check_rank(call, OFFICER); !allowed) return allowed;
  Edit<Guild> guild = own_guild(call);
  // A call without the argument opens the guild. Applications already waiting stay as they are.
  guild.own_record<GuildInfo>("info").set("open", call.args.flag("open", true));
  return CommandResult::done();
}

CommandResult leave(GuildCall call) {
  const std::string key = own_key(call);
  if (key.empty()) return no_alliance();
  EditMap<GuildMember> members = own_people(call.guilds.own(key));
  // A leader who is the last member may go, as nobody is left to take over.
  if (rank(guild_of(call), call.player) >= LEADER && members.size() > 1) {
    return CommandResult::refused("Hand over leadership first"_t);
  }
  members.remove(call.player);
  // The last one out dissolves the guild, and its waiting applications go with it. An empty guild
  // could not be managed by anyone, because each management command starts from a member.
  if (members.empty()) call.guilds.remove(key);
  return CommandResult::done();
}

Dict summary(const ViewMap<Guild>& guilds) {
  Dict rows;
  for (auto [key, guild] : guilds) {
    const View<GuildInfo> about = info(guild);
    const ViewMap<GuildMember> members = people(guild);
    if (about.empty() || members.empty()) continue;
    int64_t power = 0;
    std::string leader = I18n::text("General"_t);
    for (auto [id, member] : members) {
      // Adds up the figures stored with the members; nothing is recalculated here.
      power += member.whole("power");
      if (member.whole("rank") == LEADER) leader = member.text("name", I18n::text("General"_t));
    }
    List applicants;
    // Just the ids go into the list, without the name, power and HQ level kept in each
    // application.
    for (const std::string& id : guild.map<GuildApplication>("apps").keys()) applicants.add(id);
    rows.set(key, Edit<AllianceRow>{{"name", about["name"]},
                                    {"tag", about["tag"]},
                                    {"open", about.flag("open", true)},
                                    {"people", members.size()},
                                    {"power", power},
                                    {"leader", leader},
                                    {"apps", applicants}});
  }
  return rows;
}

// Stops at the first match, which is enough as long as a player is in one guild at most.
std::string find(const ViewMap<Guild>& guilds, std::string_view player) {
  for (auto [key, guild] : guilds) {
    if (people(guild).has(player)) return std::string(key);
  }
  return {};
}

int64_t rank(const View<Guild>& guild, std::string_view player) {
  const ViewMap<GuildMember> members = people(guild);
  // A member whose entry has no rank counts as a recruit, so 0 stays reserved for non-members.
  return members.has(player) ? members[player].whole("rank", 1) : 0;
}

View<GuildInfo> info(const View<Guild>& guild) {
  return guild.record<GuildInfo>("info");
}

}  // namespace kelbrin::GuildRules
