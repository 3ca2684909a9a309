// Every way to shorten one running timer: the free last minutes of a build, diamonds, the allies'
// help and the speed-up items of the bag. When the time is up it closes, or leads back to the
// troops from where it was opened: the next batch can begin.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {timer}, named as in item_rules.h, and from the troops page with {troops}: its tab.
class SpeedupPage : public Page {
 public:
  bool go_back() override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void leave();
  std::string what_runs() const;
  void show_quick_ways(Column* about, double left);
  void show_items(double left);

  PageBody* body_;
  std::string timer_;
};

}  // namespace kelbrin
