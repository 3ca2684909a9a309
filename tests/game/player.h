// A new game on a clock that only moves when a test says so.
#pragma once

#include "core/clock.h"
#include "game/commands.h"

namespace kelbrin {

struct Player {
  ManualClock time;
  Clock* before = replace_clock(&time);
  GameCore core;

  Player() { GameCommands::start_new(core); }
  Player(const Player&) = delete;
  ~Player() { replace_clock(before); }

  CommandResult run(std::string_view command, const Dict& args = {}) {
    return GameCommands::run(core, command, args);
  }
  // Lets game time pass and everything that fell due happen.
  void wait(double seconds) {
    core.advance(seconds);
    GameCommands::tick(core);
  }
};

}  // namespace kelbrin
