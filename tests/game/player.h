// A new game on a clock that only moves when a test says so.
#pragma once

#include "core/clock.h"
#include "game/commands.h"

namespace kelbrin {

struct Player {
  ManualClock time;
  ClockInUse in_use{time};
  GameCore core;

  Player() { GameCommands::start_new(core); }

  CommandResult run(std::string_view command, const View<>& args = {}) {
    return GameCommands::run(core, command, args);
  }
  // Lets game time pass and everything that fell due happen.
  void wait(double seconds) {
    core.advance(seconds);
    GameCommands::tick(core);
  }
};

}  // namespace kelbrin
