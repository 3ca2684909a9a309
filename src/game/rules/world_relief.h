// The lie of the world map's land. One of the two worlds is flat: it has no hills, no water, no
// roads and no ridges. The other one has them all, from fixed hashes and waves, the same on every
// machine. Points are measured in cells, heights and depths in levels.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "core/geometry.h"

namespace kelbrin {

struct WorldBake;
struct WorldSite;

class WorldRelief {
 public:
  // A bent line over the map.
  struct Course {
    std::vector<Vec2> points;
    double width = 0;  // half of a river's; of a ridge where it has fallen to a third
    double top = 0;    // height of a ridge
  };
  struct Lake {
    Vec2 centre, radii;
    int number = 0;  // gives its shore a shape of its own
  };
  // One value for each corner of a cell, in rows from the north.
  class Grid {
   public:
    static constexpr int SIDE = 129;
    // Without values it is the same everywhere.
    explicit Grid(float elsewhere, std::vector<float> values = {})
        : elsewhere_(elsewhere), values_(std::move(values)) {}
    double at(Vec2 point) const;
    double corner(int x, int y) const;
    void set(int x, int y, double value) { values_[size_t(y) * SIDE + x] = float(value); }

   private:
    float elsewhere_;
    std::vector<float> values_;
  };
  enum class Field : uint8_t { WATER, ROAD, RIDGE };

  // The land as it lies before anybody settles there.
  explicit WorldRelief(bool flat);
  // Levels the ground under these sites, in turn, and lights it all.
  void settle(const std::vector<WorldSite>& sites);

  double height(Vec2 point) const { return heights_.at(point); }
  // How bright the slope lies in the light; 1: level ground.
  double light(Vec2 point) const { return lights_.at(point); }
  // Depth of water; on land it is negative and falls with the way to the shore, to -99.
  double water(Vec2 point) const { return water_.at(point); }
  // Cells to the nearest road, 99 without one nearby.
  double road(Vec2 point) const { return roads_near_.at(point); }
  // What a ridge adds to the height.
  double ridge(Vec2 point) const { return ridge_heights_.at(point); }
  // 0 to 1: how much bare rock there is, and how dense the woods are.
  double rock(Vec2 point) const { return clamp01((ridge(point) - 0.9) / 1.4); }
  double forest(Vec2 point) const;
  // How far the highest and the lowest ground around a cell lie apart, in levels.
  double unevenness(Cell cell, int radius) const;

  const std::vector<Course>& rivers() const { return rivers_; }
  const std::vector<Course>& roads() const { return roads_; }
  const std::vector<Course>& ridges() const { return ridges_; }
  // A field with so many values a cell, for finer pictures: rows of SIZE * steps + 1 values, of
  // which number i lies at i / steps.
  std::vector<float> field(Field which, int steps) const;

 private:
  friend WorldBake;
  void plan_lakes();
  void plan_rivers();
  void plan_roads();
  void plan_ridges();
  void raise();
  void shine();

  bool flat_;
  std::vector<Lake> lakes_;
  std::vector<Course> rivers_, roads_, ridges_;
  Grid water_{-99}, roads_near_{99}, ridge_heights_{0}, heights_{0}, lights_{1};
};

}  // namespace kelbrin
