#include "kit/deed_rest.h"

#include <algorithm>

#include "engine/containers.h"
#include "engine/tree.h"
#include "kit/button_spinner.h"

namespace kelbrin {

namespace {
constexpr std::string_view RESTS = "deed_rests";
}

void DeedRest::attach(Button& button, const Answer<CommandResult>& answer) {
  if (!answer.given() && !button.resting()) button.add<DeedRest>(button, answer);
}

DeedRest::DeedRest(Button& button, Answer<CommandResult> answer)
    : button_(button), answer_(std::move(answer)), spinner_(ButtonSpinner::attach(&button)) {
  join(RESTS)->frame_steps(true);
  resting_.emplace_back(&button);
  if (const Row* row = button.parent() ? button.parent()->as<Row>() : nullptr) {
    for (Element* beside : row->children()) {
      Button* other = beside->as<Button>();
      if (other && other != &button && !other->resting()) resting_.emplace_back(other);
    }
  }
  for (const Weak<Button>& one : resting_) one->resting(true);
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
  for (const Weak<Button>& one : resting_) {
    if (one) one->resting(false);
  }
}

}  // namespace kelbrin
