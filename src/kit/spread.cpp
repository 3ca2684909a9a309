// Lines of equal cards.
#include "kit/spread.h"

#include <algorithm>

namespace kelbrin {

Spread::Spread(double least, int most_columns, double apart)
    : least_(least), most_(std::max(most_columns, 1)), apart_(apart) {}

Spread* Spread::all_columns(bool on) {
  all_columns_ = on;
  content_changed();
  return this;
}

double Spread::across() const {
  return look_constant("h_separation", UiKit::GAP);
}

double Spread::apart() const {
  return apart_ > 0 ? apart_ : look_constant("v_separation", UiKit::GAP);
}

double Spread::width_of(bool natural) const {
  const double widest = Container::width_of(natural);
  const int columns = all_columns_ ? most_
                      : natural    ? std::clamp<int>(static_cast<int>(placed_count()), 1, most_)
                                   : 1;
  return columns * (widest + across()) - across();
}

int Spread::columns(double width) const {
  if (all_columns_) return most_;
  const double least = std::max(least_, Container::width_of(false));
  return std::clamp(static_cast<int>((width + across()) / (least + across())), 1, most_);
}

// Answers the height of all lines; places the cards on the way when asked to.
double Spread::walk(double width, bool place) const {
  const int columns = this->columns(width);
  const double gap = across(), apart = this->apart(), step = (width + gap) / columns;
  std::vector<Control*> line;
  double y = 0;
  const auto end_line = [&] {
    if (line.empty()) return;
    double height = 0;
    for (Control* card : line) height = std::max(height, card->least_height(step - gap));
    for (size_t i = 0; place && i < line.size(); ++i) {
      put(*line[i], {i * step, y, step - gap, height});
    }
    y += height + apart;
    line.clear();
  };
  each_placed([&](Control& card) {
    line.push_back(&card);
    if (static_cast<int>(line.size()) == columns) end_line();
  });
  end_line();
  return std::max(y - apart, 0.0);
}

double Spread::measure_height(double width) const {
  return walk(width, false);
}

void Spread::arrange() {
  walk(size().x, true);
}

}  // namespace kelbrin
