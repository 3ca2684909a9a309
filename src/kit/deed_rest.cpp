#include "kit/deed_rest.h"

#include <algorithm>

#include "engine/tree.h"
#include "kit/button_spinner.h"
#include "kit/selectors.h"

namespace kelbrin {

namespace {
constexpr std::string_view RESTS = "deed_rests";
}

void DeedRest::attach(Button& button, const Answer<CommandResult>& answer) {
  if (answer.given() || button.resting() || button.above<Selector>()) return;
  button.add<DeedRest>(button, answer);
}

DeedRest::DeedRest(Button& button, Answer<CommandResult> answer)
    : button_(button), answer_(std::move(answer)), spinner_(ButtonSpinner::attach(&button)) {
  join(RESTS)->frame_steps(true);
  button.resting(true);
}

bool DeedRest::any_below(const Element& element) {
  return std::ranges::any_of(element.tree()->group(RESTS),
                             [&element](const Element* rest) { return rest->is_inside(element); });
}

void DeedRest::on_frame(double seconds) {
  if (answer_.given()) {
    spinner_->free();
    free();
    return;
  }
  time_ += seconds;
  if (time_ > SHOWN_AFTER && !spinner_->visible()) {
    spinner_->color = button_.look_color("font_color");
    spinner_->visible(true);
  }
}

void DeedRest::on_leave() {
  button_.resting(false);
}

}  // namespace kelbrin
