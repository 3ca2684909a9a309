// Every player action is a named command with a dictionary of arguments. One table turns it into
// one rule operation, offline, on the game server and for bot players alike; its names are the
// server's vocabulary.
#pragma once

#include <array>
#include <span>
#include <string_view>

#include "core/value.h"
#include "game/command_names.h"
#include "game/command_result.h"
#include "game/game_core.h"
#include "game/rules/guild_rules.h"

namespace kelbrin {

struct CommandArgument {
  std::string_view name;
  Value::Kind kind = Value::Kind::NOTHING;  // REAL stands for any number
  bool required = true;
};

struct Command {
  static constexpr std::string_view DEVELOPER = "dev_";  // begins the names of developers' commands

  std::string_view name;
  CommandResult (*run)(GameCore& core, const View<CommandArgs>& args);
  std::array<CommandArgument, 5> slots = {};  // the rest is unnamed
  GuildOperation manage = nullptr;  // in the shared world, where players manage their alliances

  std::span<const CommandArgument> args() const;
  bool for_developers() const { return name.starts_with(DEVELOPER); }
};

namespace GameCommands {

// Every command in the order of the table.
std::span<const Command> list();

// A missing required argument, or one of another kind, is refused without a text. A refused command
// changes nothing.
CommandResult run(GameCore& core, std::string_view command, const View<>& args = {});

// What the server runs instead, with all alliances at hand; null for most commands.
GuildOperation guild_operation(std::string_view command);

struct GivenCommand {
  CommandName name;
  View<CommandArgs> args;
};
// Are these two answers to one question, like building at once and building for its time, or using
// one or all of an item? While one of them is under way, the other is not heard.
bool exclude(const GivenCommand& one, const GivenCommand& other);

// One step of everything that time drives.
void tick(GameCore& core);

// The record of a new game.
Dict new_state();
// Puts a new game into the holder, with its first letter.
void start_new(GameCore& core);
// The name that a new game gives follows the language until the player chooses one or is known by
// it.
void translate_name(GameCore& core);

CommandResult rename(GameCore& core, std::string_view name);
CommandResult set_arena_tank(GameCore& core, std::string_view kind);

// Ends every running timer at once, for developers.
void dev_finish_all(GameCore& core);

}  // namespace GameCommands
}  // namespace kelbrin
