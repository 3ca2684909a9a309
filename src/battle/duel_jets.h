// The stream of flame throwers: balls of fire that fly, grow and die, and the flames that lick up
// where they touch the foe.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "battle/duel_depth.h"
#include "core/random.h"
#include "duel/duel_sim.h"

namespace kelbrin {

class DuelJets {
 public:
  // Is a shot stopped at this point of the map as it is shown?
  using Blocked = std::function<bool(Vec2)>;
  DuelJets(const DuelSim& sim, Blocked blocked) : sim_(sim), blocked_(std::move(blocked)) {}

  // Set anew every frame by the screen.
  struct Jet {
    int side = 0;
    Vec2 tank, from, way;  // of the tank, of its muzzle, and where to
    double reach = 0;      // cells until something stops it
    DuelBody foe;
    int weapon = 0;  // position in the tables
  };
  std::vector<Jet> jets;

  // Flames that lick up at a point, so large (px) and so long; where a stream touches the foe they
  // have this size and life.
  static constexpr double LICK_SIZE = 150, LICK_LIFE = 0.9;
  void bloom(Vec2 at, std::string_view element, int level, double size, double seconds,
             double lift = 0);

  size_t balls() const { return balls_.size(); }
  void step(double seconds);
  void gather(DuelDepth& depth) const;
  void stop_fight();

 private:
  struct Ball {
    Vec2 at, way, drift;
    double flown = 0, reach = 0;
    int side = 0, weapon = 0;
    double ended = -1;  // seconds since it met something; negative while it flies
    int seed = 0;
    double ground = 0;  // height of the muzzle's ground
  };
  struct Bloom {
    Vec2 at;
    double lift, size, age, life;
    int level;
    std::string element;
  };
  struct Side {
    double next_ball = 0, pause = 0;
    std::optional<Vec2> last;
    Vec2 speed;
  };
  void feed(const Jet& jet, double seconds);
  bool fly(Ball& ball, double seconds);
  void draw_ball(Canvas& canvas, const Ball& ball) const;
  void draw_bloom(Canvas& canvas, const Bloom& bloom) const;

  const DuelSim& sim_;
  Blocked blocked_;
  std::vector<Ball> balls_;
  std::vector<Bloom> blooms_;
  std::array<Side, 2> sides_;
  double clock_ = 0;
  Random random_{2};
};

}  // namespace kelbrin
