// Fights for developers: what the switches "--duel-…" set up, and the scripted run of "--shot=FILE"
// that plays without a player, saves one picture and ends the program.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "core/build_facts.h"
#include "core/command_line.h"
#include "core/geometry.h"

namespace kelbrin {

class DuelSim;

struct DuelDemo {
  // Some switches mean something in debug builds only.
  explicit DuelDemo(const CommandLine& line, bool debug = DEBUG_BUILD);

  const bool debug;
  bool wanted = false;  // even when a duel with a player waits
  int side = 0;
  std::array<std::string, 2> tanks;  // own and foe's; empty: the usual ones
  double zoom;
  std::optional<std::array<int, 2>> pings;  // own and foe's, to be shown

  // The tanks, the countdown and the stages as asked for.
  void set_up(DuelSim& sim) const;
  void apply_effects(DuelSim& sim) const;

  // Aids that show from the start.
  bool sheet = false, lines = false, grid = false;
  // Burning ground around the own tank: a disc, or a stroke of some length; without a radius the
  // whole map.
  struct Burn {
    std::string element;
    int level;
    double radius, length;
  };
  std::optional<Burn> burn;
  std::string film;      // of the big blast: the pictures' file, numbers are added
  std::string fps_host;  // that hears how smoothly the fight ran

  // The scripted run.
  std::string picture;  // its file; empty: no run
  struct Script {
    std::vector<double> measure;  // frames are timed for so many seconds first
    bool win = false;             // straight to the end panel
    std::optional<int> target;    // a shell hits this object
    bool die = false;             // the own tank is destroyed
    double die_time = 0.3;        // seconds until the run goes on
    std::vector<Vec2> drive;      // each for a while, as if by the stick
    std::optional<Vec2> aim;      // view units
    bool stand = false;           // shoots without driving first
    double fly = 0.35;            // seconds from the shot to the picture
    std::vector<Vec2> sweep;      // aims again after the shot
    std::optional<double> wait;   // a still picture after that time, or at once
  } script;

 private:
  bool countdown_ = false;
  std::vector<std::string> effects_;
  int star_ = 0;
  std::array<std::optional<Vec2>, 2> places_;
  std::vector<std::array<int, 2>> stages_;  // object, stage
};

}  // namespace kelbrin
