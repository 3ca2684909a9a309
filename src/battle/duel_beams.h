// Beams of light in flight, the line that shows while one is charged, and the steady ray of a
// burning weapon. The own beam is shown the moment it is fired; the host's account of it is
// swallowed then.
#pragma once

#include <vector>

#include "battle/duel_depth.h"
#include "duel/duel_sim.h"

namespace kelbrin {

class DuelBeams {
 public:
  explicit DuelBeams(const DuelSim& sim) : sim_(sim) {}

  // Weapons and tank kinds by their positions in the tables.
  struct Shot {
    int side = 0;
    Vec2 from, to;
    int weapon = 0, tank = 0;
  };
  void launch_own(const Shot& shot);
  // Of the host; `own`: of this player's side.
  void take(const Shot& shot, bool own);
  // Stops a side's beams where they meet the foe's hull as it is seen.
  void touch(int side, const DuelBody& foe);
  // The host says where the oldest one has hit.
  void cut(int side, Vec2 at);

  struct Charge {
    Vec2 from, to;
    int weapon = 0, tank = 0;
    double left = 0;  // seconds
  };
  std::vector<Charge> charges;
  struct Ray {
    Vec2 from, to;
    int weapon = 0, tank = 0;
    bool hit = false;
  };
  std::vector<Ray> rays;

  bool any() const { return !beams_.empty(); }
  void step(double seconds);
  void gather(DuelDepth& depth) const;
  void stop_fight();

 private:
  struct Beam : DuelBeam {
    double lift = 0;  // levels
    bool hit = false, flashed = false;
    Color color;
    double thickness = 1;
    Vec2 at(double distance) const { return from + dir * distance; }
    void stop_at(double distance);
  };
  struct Flash {
    Vec2 point, at;  // on the map and on the field
    double age = 0, life = 0;
    Color color;
    double thickness = 1;
    bool sparks = false;
    double seed = 0;
  };
  void launch(const Shot& shot);
  void add_flash(const Beam& beam, double distance, double life, bool sparks);
  Color color_of(int weapon, int tank) const;
  double gun_height(Vec2 from, Vec2 to) const;

  static void draw_beam(Canvas& canvas, const Beam& beam, double from, double to);
  static void draw_flash(Canvas& canvas, const Flash& flash);
  void draw_charge(Canvas& canvas, const Charge& charge, double from, double to) const;
  void draw_ray(Canvas& canvas, const Ray& ray, double from, double to) const;

  const DuelSim& sim_;
  std::vector<Beam> beams_;
  std::vector<Flash> flashes_;
  double echo_ = 0;  // seconds in which the host may still tell of the own beam
  double clock_ = 0;
};

}  // namespace kelbrin
