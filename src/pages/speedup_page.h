// Every way to shorten one running timer: the free last minutes of a build, diamonds, the allies'
// help and the speed-up items of the bag. Closes itself when the time is up.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {timer}, named as in item_rules.h.
class SpeedupPage : public Page {
 protected:
  void on_ready() override;

 private:
  void fill();
  std::string what_runs() const;
  void show_quick_ways(Column* about, double left);
  void show_items(double left);

  PageBody* body_;
  std::string timer_;
};

}  // namespace kelbrin
