// What lies over the battlefield of a duel: bar, minimap, pointer to the foe, controls, the
// countdown, and the way out.
#pragma once

#include "battle/duel_bar.h"
#include "battle/duel_controls.h"
#include "battle/duel_end_panel.h"
#include "battle/duel_minimap.h"
#include "battle/duel_pointers.h"
#include "engine/layer.h"
#include "kit/modal_card.h"

namespace kelbrin {

class DuelDevStats;

class DuelHud : public Layer {
 public:
  DuelHud(DuelSeat seat, Element& field);
  std::string_view kind() const override { return "DuelHud"; }

  DuelBar* bar() { return bar_; }
  DuelMinimap* minimap() { return minimap_; }
  DuelFoePointer* pointer() { return pointer_; }
  DuelControls* controls() { return controls_; }  // null on a platform without
  DuelEndPanel* end() { return end_; }

  // The large text in the middle; `start_in` as in the simulation. `away`: a side that is expected
  // back, within so many seconds if that is known.
  struct Away {
    bool me = false;
    double left = 0;
  };
  void show_countdown(double start_in, std::optional<Away> away, double seconds);
  // Stays below the bar for the whole fight.
  void warn(Text text);
  // A big blast whites the screen out, 0 to 1.
  void dazzle(double strength);
  // Only the end panel is left.
  void stop_fight();

  Signal<> surrendered;

 protected:
  void on_enter() override;
  void on_ready() override;
  void on_leave() override;
  void on_frame(double seconds) override;
  void on_unhandled_input(InputEvent& event) override;

 private:
  class Shout;
  void build();
  void ask_surrender();
  void back();

  // What is left of the white-out, 0 to 1.
  double dazzled_left() const;

  Control* white_;
  double dazzled_ = 0, dazzled_for_ = 0;  // strength, and seconds since then
  DuelBar* bar_;
  Button *leave_, *dev_;
  DuelDevStats* stats_;
  DuelControls* controls_ = nullptr;
  DuelMinimap* minimap_;
  DuelFoePointer* pointer_;
  Shout* shout_;
  DuelEndPanel* end_;
  ModalCard* question_;
  double go_left_ = 0;  // seconds for which the start is still announced
  int counted_ = 0;     // the number shown last
  bool waited_ = false;
};

}  // namespace kelbrin
