// Burning ground as it is seen: flames on burning cells, smoke above them, and black earth that
// stays a while. It keeps a burning ground of its own, in cells of the map as it is shown, and on a
// clock of its own.
#pragma once

#include <array>
#include <vector>

#include "battle/duel_depth.h"
#include "battle/world3d_field.h"
#include "core/random.h"
#include "duel/burn_map.h"
#include "duel/duel_sim.h"

namespace kelbrin {

class DuelBurn {
 public:
  static constexpr double FADE = 1.4;        // seconds in which flames die when they are put out
  static constexpr double CHAR_LIFE = 10.0;  // how long the ground stays black

  // The black earth lies in the field, below everything that stands.
  DuelBurn(World3dField& field, const DuelSim& sim, bool mirrored);

  // A stroke of fire; the element by its position in the tables.
  void paint(Vec2 from, Vec2 to, double radius, int element, int level, int side);
  void extinguish();

  // One ball of fire and smoke in the air above a point, that many px wide.
  void mushroom(Vec2 at, int level, double size, double life = 1.8);

  double heat(Vec2 at, double reach) const { return map_.heat(at, reach, now_); }
  int burning() const { return map_.burning(now_); }
  size_t flames() const { return flames_.size(); }

  // Tanks as they are shown: the flames before them stay low and the smoke thin, so that they can
  // be seen.
  std::array<Vec2, 2> tanks;

  void step(double seconds);
  void gather(DuelDepth& depth) const;

 private:
  struct Flame {
    Cell cell;
    Vec2 point;  // where it stands within the cell
    double side, phase, opacity;
    bool mirrored;
  };
  struct Smoke {
    Vec2 at;
    double born, life, size;
    bool mirrored;
  };
  struct Puff {
    Vec2 at;
    double born, life, size, seed;
    float level;  // of fire, from 0 to 1
  };
  class Earth;  // what the fire has blackened

  size_t index(Cell cell) const { return size_t(cell.y) * map_.width + cell.x; }
  double end_of(int cell) const { return map_.ends[cell]; }
  void sweep();
  void place_flames();
  double height_of(const Flame& flame) const;
  double clear_of_tanks(Vec2 at, Vec2 middle, double size) const;
  void add_smoke();
  void draw_smoke(Canvas& canvas, const Smoke& smoke) const;
  void draw_puff(Canvas& canvas, const Puff& puff) const;

  const DuelSim& sim_;
  const DuelMap& ground_;
  BurnMap map_;
  Earth* earth_;
  MaterialRef flame_material_, puff_material_;
  // For the shaders, two numbers a cell: when its flame ends, and its level.
  std::vector<std::array<float, 2>> ends_;
  TextureRef ends_texture_;
  std::vector<bool> active_;  // burning or black
  std::vector<int> cells_;    // the active ones
  std::vector<Flame> flames_;
  std::vector<Smoke> smokes_;
  std::vector<Puff> puffs_;
  double now_ = 0, next_sweep_ = 0, next_paint_ = 0, next_smoke_ = 0;
  bool changed_ = false;
  Random random_{3};
};

}  // namespace kelbrin
