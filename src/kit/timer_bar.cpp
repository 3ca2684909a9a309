// Following a job.
#include "kit/timer_bar.h"

#include "game/i18n.h"
#include "game/time_text.h"
#include "kit/countdown.h"
#include "kit/ui_kit.h"

namespace kelbrin {

TimerBar::TimerBar(double total, std::function<double()> left) : left_(std::move(left)) {
  caption_ = UiKit::dress_bar(*this, total, {}, UiKit::BAR_H);
  frame_steps(true);
  show(left_());
  ended_ = left_() <= 0;  // the game's new state fills the page then
}

void TimerBar::show(double left) {
  value(greatest_value() - left);
  caption_->text(I18n::fmt("%s left"_t, {duration_text(left)}));
}

void TimerBar::on_frame(double seconds) {
  waited_ += seconds;
  if (waited_ < POLL) return;
  waited_ = 0;
  const double left = left_();
  show(std::max(left, 0.0));
  // It goes on again when this device's clock was wrong, and the server has set it right.
  const bool ended = left <= 0;
  if (std::exchange(ended_, ended) != ended) UiKit::fill_page_around(*this);
}

}  // namespace kelbrin
