// Measuring and placing what a button holds.
#include "kit/content_button.h"

namespace kelbrin {

ContentButton::ContentButton(bool upright) {
  add_kind(Kind::CONTAINER);
  std::unique_ptr<Strip> content;
  if (upright) {
    content = std::make_unique<Column>();
  } else {
    content = std::make_unique<Row>();
  }
  content_ = add(std::move(content));
  content_->pointer(Pointer::IGNORE);
}

Edges ContentButton::margin() const {
  const Box* box = look_box("normal");
  return padding_.value_or(box ? box->margin : Edges{});
}

double ContentButton::measure_width() const {
  const Edges margin = this->margin();
  return content_->least_width() + margin.left + margin.right;
}

double ContentButton::measure_height(double width) const {
  const Edges margin = this->margin();
  return content_->least_height(width - margin.left - margin.right) + margin.top + margin.bottom;
}

void ContentButton::arrange() {
  const Edges margin = this->margin();
  put(*content_, {margin.left, margin.top, size().x - margin.left - margin.right,
                  size().y - margin.top - margin.bottom});
}

}  // namespace kelbrin
