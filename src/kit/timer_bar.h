// A bar that follows a running job by itself: "12m 5s left".
//
//   card->add<TimerBar>(job.total, [this] { return seconds_left(); });
//
// When nothing is left, the page around it is filled again.
#pragma once

#include <functional>

#include "engine/label.h"
#include "engine/range.h"

namespace kelbrin {

class TimerBar : public ProgressBar {
 public:
  static constexpr double POLL = 0.25;  // seconds between two looks at the job

  // The whole length of the job, and a question for what is left of it, in seconds.
  TimerBar(double total, std::function<double()> left);
  std::string_view kind() const override { return "ProgressBar"; }

 protected:
  void on_frame(double seconds) override;

 private:
  void show(double left);
  std::function<double()> left_;
  Label* caption_;
  double waited_ = 0;
  bool ended_ = false;
};

}  // namespace kelbrin
