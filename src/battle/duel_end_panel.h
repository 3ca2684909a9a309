// The end of a duel: who won and why, then what both sides did, and whether they fight again.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "core/value.h"
#include "duel/duel_sim.h"
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"

namespace kelbrin {

class ButtonSpinner;
class ScrollArea;

class DuelEndPanel : public Centre {
 public:
  DuelEndPanel();
  std::string_view kind() const override { return "DuelEndPanel"; }

  void show_result(bool won, std::string_view why);

  struct Menu {
    std::array<std::string, 2> names;  // own first, like everywhere here
    std::array<int, 2> tanks;          // kinds
    std::array<std::optional<View<>>, 2> stats;
    double seconds = 0;            // of the fight; below 0: there was none
    std::optional<int64_t> arena;  // change of the player's stars
    bool again = true;             // may there be a rematch?
  };
  void show_menu(const Menu& menu, const DuelTables& tables);
  void note(Text text);
  // Nobody is left for a rematch. The first reason stays.
  void no_rematch(Text why);
  void wait_for_foe();
  void foe_is_ready();
  // Can the player leave yet?
  bool has_buttons() const { return buttons_->seen(); }

  Signal<> retreat, again;

 private:
  void fit();
  void add_stats(Column& into, const Menu& menu, const DuelTables& tables);

  Label *title_, *reason_, *time_, *note_;
  Grid* parts_;
  Column* result_;
  Row* buttons_;
  Control* stats_;
  ScrollArea* scroll_ = nullptr;  // with the numbers, when there are some
  Column* table_ = nullptr;
  Button* again_;
  bool offered_ = true;  // as far as is known, there may be a rematch
  ButtonSpinner* spinner_;
};

}  // namespace kelbrin
