// Every way to shorten one running timer: the free last minutes of a build, diamonds, the allies'
// help and the speed-up items of the bag. When the time is up it closes, or leads back to the
// page from where it was opened: the next job can begin.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {timer}, named as in item_rules.h.
class SpeedupPage : public Page {
 public:
  // Opens it in place of that page, and leads there again, opened with `with`.
  static void open_from(Page& page, std::string_view timer, const View<PageParams>& with);

  bool go_back() override { return return_to_opener(); }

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
