// Sharing a line between two texts.
#include "kit/pair_row.h"

#include <algorithm>
#include <cmath>

#include "draw/longest_word.h"

namespace kelbrin {

namespace {

constexpr double GAP = 8;
constexpr double BELOW = -1;  // in place of a width: the value has a line of its own

double word_width(const Label& label) {
  return std::ceil(longest_word(label.text().shown(), label.text_style()));
}

}  // namespace

PairRow::PairRow(std::unique_ptr<Label> key, std::unique_ptr<Label> value) {
  key_ = add(std::move(key))->wrap();
  value_ = add(std::move(value))->wrap()->align(TextAlign::RIGHT);
}

// The value stays on one line as long as the key keeps the room for its own, or two fifths. It goes
// below where their words do not fit beside each other.
double PairRow::value_width(double width) const {
  constexpr double KEY_SHARE = 0.4;
  const double room = width - GAP;
  const double whole_key = key_->natural_width(), value = value_->natural_width();
  if (whole_key + value <= room) return value;
  const double key_word = word_width(*key_), value_word = word_width(*value_);
  if (key_word + value_word > room) return BELOW;
  const double key = std::max(std::min(whole_key, room * KEY_SHARE), key_word);
  return std::clamp(room - key, value_word, std::max(value, value_word));
}

double PairRow::width_of(bool natural) const {
  return Container::width_of(*key_, natural) + GAP + Container::width_of(*value_, natural);
}

double PairRow::measure_height(double width) const {
  const double value = value_width(width);
  if (value == BELOW) return key_->least_height(width) + value_->least_height(width);
  return std::max(key_->least_height(width - GAP - value), value_->least_height(value));
}

void PairRow::arrange() {
  const double value = value_width(size().x), key = size().x - GAP - value;
  if (value == BELOW) {
    const double below = key_->least_height(size().x);
    put(*key_, {0, 0, size().x, below});
    put(*value_, {0, below, size().x, size().y - below});
    return;
  }
  put(*key_, {0, 0, key, size().y});
  put(*value_, {key + GAP, 0, value, size().y});
}

}  // namespace kelbrin
