// Every player action is a named command with a dictionary of arguments. One table turns it into
// one rule operation, offline, on the game server and for bot players alike; its names are the
// server's vocabulary.
#pragma once

#include <string_view>

#include "core/value.h"
#include "game/command_result.h"
#include "game/game_core.h"

namespace kelbrin::GameCommands {

// A missing required argument, or one of another kind, is refused without a text. A refused command
// changes nothing.
CommandResult run(GameCore& core, std::string_view command, const Dict& args = {});

// One step of everything that time drives.
void tick(GameCore& core);

// The record of a new game.
Dict new_state();
// Puts a new game into the holder, with its first letter.
void start_new(GameCore& core);

CommandResult rename(GameCore& core, std::string_view name);
CommandResult set_arena_tank(GameCore& core, std::string_view kind);

// Ends every running timer at once, for developers.
void dev_finish_all(GameCore& core);

}  // namespace kelbrin::GameCommands
