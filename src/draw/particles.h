// Puffs of smoke, steam, dust and flame: a small number of pictures that are born, move, grow,
// change their colour and go.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "draw/canvas.h"

namespace kelbrin {

// Changes while running act on new particles only.
struct ParticleLook {
  TextureRef texture;
  Rect region;             // of the texture, in its logical px; an empty one stands for the whole
  int variants = 1;        // so many regions lie side by side: each particle gets one of them
  int amount = 10;         // alive at once when all are emitted
  double life = 1;         // seconds
  double ahead = 0;        // seconds run in advance at the start
  double direction = -90;  // degrees, 0 to the right, 90 down
  double spread = 0;       // degrees to either side
  double speed_least = 0, speed_most = 0;
  Vec2 acceleration;
  double scale_least = 1, scale_most = 1;
  double grow_from = 1, grow_to = 1;  // times the start scale, linear over the life
  std::vector<std::pair<double, Color>>
      colors;         // (share of the life, colour), straight lines between
  Vec2 half_extents;  // of the rectangle they are born in; zero is a point
  bool glow = false;
};

class Particles {
 public:
  // Equal seeds give equal clouds on all systems.
  explicit Particles(ParticleLook look = {}, uint32_t seed = 1);

  ParticleLook look;
  bool emitting = true;  // living ones finish their life

  // Moves time on. Particles left behind in the field are given the emitter's place in it; with
  // none they move along with the emitter.
  void step(double seconds);
  void step(double seconds, const Transform& to_field);

  size_t alive() const { return particles_.size(); }
  void clear();

  // In the emitter's own space; those left behind in the field under the inverse of its place.
  void draw(Canvas& canvas) const;

 private:
  using Ramp = std::vector<std::pair<double, Color>>;
  struct Particle {
    Vec2 position, velocity, acceleration;
    double age, life, scale, grow_from, grow_to;
    int variant;
    std::shared_ptr<const Ramp> colors;  // as they were at its birth
  };
  void advance(double seconds);
  void add(double age);
  double random();

  std::vector<Particle> particles_;
  std::shared_ptr<const Ramp> ramp_;
  double due_ = 0;  // births still owed, with their fraction
  uint32_t random_;
  bool started_ = false;
  bool in_field_ = false;
  Transform to_field_;
};

}  // namespace kelbrin
