// Fights for developers: what the switches "--duel-…" set up, and the scripted run of "--shot=FILE"
// that plays without a player, saves one picture and ends the program.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "core/command_line.h"
#include "core/geometry.h"

namespace kelbrin {

class DuelSim;

struct DuelDemo {
  explicit DuelDemo(const CommandLine& line);

  bool wanted = false;  // even when a duel with a player waits
  int side = 0;
  std::array<std::string, 2> tanks;  // own and foe's; empty: the usual ones
  double zoom;

  // The tanks, the countdown and the stages as asked for.
  void set_up(DuelSim& sim) const;

  // The scripted run.
  std::string picture;  // its file; empty: no run
  struct Script {
    std::vector<Vec2> drive;     // each for a while, as if by the stick
    std::optional<Vec2> aim;     // view units
    bool stand = false;          // shoots without driving first
    double fly = 0.35;           // seconds from the shot to the picture
    std::optional<double> wait;  // a still picture after that time, or at once
  } script;

 private:
  bool countdown_ = false;
  std::vector<std::string> effects_;
  int star_ = 0;
  std::array<std::optional<Vec2>, 2> places_;
  std::vector<std::array<int, 2>> stages_;  // object, stage
};

}  // namespace kelbrin
