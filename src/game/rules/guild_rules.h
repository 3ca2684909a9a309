// Management of the player-made alliances of the shared world, over one dictionary of all guilds
// that the server keeps: guild key → {v, info, people, apps, …}. The same record is the "guild"
// section of every member's state.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "core/message_id.h"
#include "core/value.h"
#include "game/command_result.h"

namespace kelbrin {

class GameCore;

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

// The commands that go to `run` instead of the command table.
extern const std::array<std::string_view, 10> COMMANDS;
bool manages(std::string_view command);

// One management command of one player. The caller then brings the members' own states in line.
CommandResult run(Dict guilds, std::string_view player, GameCore& core, std::string_view command,
                  const Dict& args);
// The guild list that every client shows: key → {name, tag, open, people, power, leader, apps}.
Dict summary(const Dict& guilds);
// Key of the player's guild, or nothing.
std::string find(const Dict& guilds, std::string_view player);
// 0 for a non-member.
int64_t rank(const Dict& guild, std::string_view player);
Dict info(const Dict& guild);

}  // namespace GuildRules
}  // namespace kelbrin
