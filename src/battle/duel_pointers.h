// Two marks that help to find each other: an arrow at the edge of the screen toward a foe out of
// sight, and on the ground under the own tank where its gun points and how far it has reloaded.
#pragma once

#include <vector>

#include "duel/duel_map.h"
#include "engine/control.h"

namespace kelbrin {

class DuelFoePointer : public Control {
 public:
  DuelFoePointer();
  std::string_view kind() const override { return "DuelFoePointer"; }

  Edges margins = Edges::all(40);  // that it keeps from the edges
  double top_cover = 0;            // px hidden under the top bar
  // Every frame; the place is one of the screen.
  void point_to(Vec2 foe, bool alive);

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  Vec2 foe_;
  bool alive_ = false;
};

// Lies on the ground: whoever stands behind it stays in sight.
class DuelAimMark : public Element {
 public:
  explicit DuelAimMark(const DuelMap& map);
  std::string_view kind() const override { return "DuelAimMark"; }

  // The tank as shown; one share from 0 to 1 for each charge of its weapon.
  void show(Vec2 at, double turret, std::vector<double> ready);

 protected:
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  const DuelMap& map_;
  Vec2 at_;
  double turret_ = 0, clock_ = 0;
  std::vector<double> ready_{1};
};

}  // namespace kelbrin
