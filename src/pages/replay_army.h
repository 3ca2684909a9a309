// One side of a replayed fight: how many are left of each troop, how many figures stand for them,
// and where.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/record.h"

namespace kelbrin {

class ReplayArmy {
 public:
  static constexpr int FIGURES = 5;  // most for one troop

  struct Unit {
    std::string troop;
    std::string_view cls;
    int line;                   // 0: in front
    int place;                  // of its first figure in that line
    double start, before, now;  // soldiers: in all, when the round began, at this moment

    int figures() const;
  };

  // {troop: count} at the start. Ours stands at the lower left, the enemy at the upper right.
  ReplayArmy(const View<>& troops, bool enemy);

  // A round begins with these counts.
  void begin_round(const View<>& counts);
  // So much of the way from there to those counts is done.
  void show(const View<>& counts, double share);

  const std::vector<Unit>& units() const { return units_; }
  bool enemy() const { return enemy_; }
  double power() const;        // that is left
  double power_share() const;  // of the one at the start

  // In a view of that size.
  Vec2 anchor(Vec2 view) const;
  Vec2 place(Vec2 view, const Unit& unit, int figure) const;
  // What the other side aims at: whoever stands in the foremost line.
  std::vector<Vec2> front(Vec2 view) const;

 private:
  Vec2 toward() const;  // the other side, of length 1

  std::vector<Unit> units_;
  int places_[3] = {};  // of each line
  bool enemy_;
};

}  // namespace kelbrin
