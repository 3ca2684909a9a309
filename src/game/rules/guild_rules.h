// Management of the player-made alliances of the shared world, over one map of all guilds that the
// server keeps. The same record is the "guild" section of every member's state.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "core/message_id.h"
#include "core/value.h"
#include "game/command_names.h"
#include "game/command_result.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

// One command of one player. Whoever calls it then brings the members' own states in line.
struct GuildCall {
  EditMap<Guild> guilds;  // of the whole server, by key
  std::string_view player;
  GameCore& core;  // the player's
  View<CommandArgs> args;
};
using GuildOperation = CommandResult (*)(GuildCall call);

namespace GuildRules {

constexpr int64_t CREATE_HQ = 4;
constexpr int64_t CREATE_COST = 300;  // diamonds
constexpr size_t MAX_PEOPLE = 100;
constexpr size_t NAME_LEAST = 3;  // characters
constexpr size_t NAME_MOST = 20;
constexpr size_t TAG_LEN = 3;
constexpr int64_t FIRST_KEY = 100;  // above the ids of the simulated alliances
constexpr int64_t LEADER = 5;
constexpr int64_t OFFICER = 4;

// Indexed by rank, 1 to 5.
extern const std::array<MessageId, 6> RANK_NAMES;

// ── Operations, named in the command table ──────────────────────────────────────────────────────

CommandResult create(GuildCall call);
// Joins an open guild; else asks to be let in.
CommandResult apply(GuildCall call);
CommandResult cancel(GuildCall call);
CommandResult accept(GuildCall call);
CommandResult reject(GuildCall call);
CommandResult kick(GuildCall call);
CommandResult set_rank(GuildCall call);
CommandResult transfer(GuildCall call);
CommandResult set_open(GuildCall call);
CommandResult leave(GuildCall call);

// ── Questions ───────────────────────────────────────────────────────────────────────────────────

// The guild list that every client shows: key → AllianceRow.
Dict summary(const ViewMap<Guild>& guilds);
// Key of the player's guild, or nothing.
std::string find(const ViewMap<Guild>& guilds, std::string_view player);
// 0 for a non-member.
int64_t rank(const View<Guild>& guild, std::string_view player);
View<GuildInfo> info(const View<Guild>& guild);

}  // namespace GuildRules
}  // namespace kelbrin
