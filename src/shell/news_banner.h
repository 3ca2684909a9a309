// News of the game, one card at a time: a fight's outcome, a squad back home, a raid on its way. A
// tap leads to the place.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/animation.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/picture.h"
#include "game/records.h"

namespace kelbrin {

class NewsBanner : public Control {
 public:
  static constexpr double HOLD = 3.6, SLIDE = 0.25;  // seconds

  NewsBanner();
  std::string_view kind() const override { return "NewsBanner"; }
  // Kind, title and text, perhaps a picture, a target and loot. What is over before it can be read
  // is dropped, and the least when too much waits.
  void push(const View<NewsItem>& item);
  void forget();  // all that waits or is shown
  // The card takes the form that fits: in low rooms the loot stands at the end of its line, on the
  // title bar of a page there is none.
  void fit(const Rect& room);
  // What is on the screen; empty when nothing is.
  const View<NewsItem>& showing() const { return item_; }

  std::function<double()> now = [] { return 0.0; };  // on the game's clock
  Signal<const std::string&> open_requested;         // target
  Signal<> changed;                                  // another card, or none any more

 protected:
  void on_ready() override;
  void on_frame(double seconds) override;

 private:
  void next();
  void fill_card();
  void fill_loot();
  void slide(float opacity, double height, Curve curve);
  void leave();
  void tap();

  Rect room_;
  Panel* card_;
  Control* sign_;
  Picture* icon_;
  Label *mark_, *title_, *text_;
  Row* line_;
  Column* texts_;
  Row* loot_;
  std::vector<View<>> waiting_;
  View<NewsItem> item_;
  double shown_ = 0;  // seconds
  bool leaving_ = false;
  Animation slide_;
};

}  // namespace kelbrin
