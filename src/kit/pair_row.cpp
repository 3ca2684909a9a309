// Sharing a line between two texts.
#include "kit/pair_row.h"

#include <algorithm>

namespace kelbrin {

namespace {
constexpr double GAP = 8;
}

PairRow::PairRow(std::unique_ptr<Label> key, std::unique_ptr<Label> value) {
  key_ = add(std::move(key))->wrap();
  value_ = add(std::move(value))->wrap()->align(TextAlign::RIGHT);
}

// The value stays on one line as long as the key keeps the room for its own, or two fifths.
double PairRow::value_width(double width) const {
  constexpr double KEY_SHARE = 0.4;
  const double room = width - GAP;
  const double key =
      std::min(key_->natural_width(), std::max(room * KEY_SHARE, key_->least_width()));
  return std::clamp(value_->natural_width(), value_->least_width(),
                    std::max(room - key, value_->least_width()));
}

double PairRow::width_of(bool natural) const {
  return Container::width_of(*key_, natural) + GAP + Container::width_of(*value_, natural);
}

double PairRow::measure_height(double width) const {
  const double value = value_width(width);
  return std::max(key_->least_height(width - GAP - value), value_->least_height(value));
}

void PairRow::arrange() {
  const double value = value_width(size().x), key = size().x - GAP - value;
  put(*key_, {0, 0, key, size().y});
  put(*value_, {key + GAP, 0, value, size().y});
}

}  // namespace kelbrin
