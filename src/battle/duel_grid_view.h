// For developers: the cells of a duel as its rules see them. What closes a cell to tanks or to
// shots, water, and the outlines at which shots end.
#pragma once

#include "battle/duel_seat.h"
#include "engine/element.h"

namespace kelbrin {

class DuelGridView : public Element {
 public:
  // Follows the developer's switches; `always` shows everything, whatever they say.
  DuelGridView(DuelSeat seat, bool always);
  std::string_view kind() const override { return "DuelGridView"; }

 protected:
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  enum Layers : uint8_t { NOTHING = 0, CLOSED = 1, WATER = 2, LINES = 4, ALL = 7 };
  int wanted() const;
  void draw_cell(Canvas& canvas, Cell cell) const;

  DuelSeat seat_;
  bool always_;
  int layers_ = NOTHING;
};

}  // namespace kelbrin
