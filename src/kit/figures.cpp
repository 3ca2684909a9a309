// Placing names and numbers.
#include "kit/figures.h"

#include <algorithm>

namespace kelbrin {

namespace {

constexpr int NAME_SIZE = 19, VALUE_SIZE = 22;
constexpr double ONE_LINE = 660;  // narrower, they stand in pairs whatever they say just now
constexpr double GAP = 28, LEAST_GAP = 14;  // between neighbours, with the rule in its middle
constexpr double NAME_GAP = 10;             // between a name and the number beside it
constexpr double LINE_GAP = 4;
constexpr double LEFT_SHARE = 0.4;  // long values, like forecasts, stand in the right half

}  // namespace

double Figures::Figure::beside() const {
  return name->least_width() + NAME_GAP + value->least_width();
}

double Figures::Figure::below() const {
  return std::max(name->least_width(), value->least_width());
}

void Figures::show(const std::vector<UiKit::PairItem>& items) {
  while (figures_.size() > items.size()) {
    figures_.back().name->free();
    figures_.back().value->free();
    figures_.pop_back();
  }
  while (figures_.size() < items.size()) {
    Label* name = add(UiKit::label({}, NAME_SIZE, UiKit::DIM));
    Label* value = add(UiKit::label({}, VALUE_SIZE))->font(Font::bold());
    figures_.push_back({name, value});
  }
  for (size_t i = 0; i < items.size(); ++i) {
    figures_[i].name->text(items[i].key);
    figures_[i].value->text(items[i].value)->color(items[i].color);
  }
}

// 0 when they do not fit on one line.
double Figures::gap_on_one_line(double width) const {
  if (width < ONE_LINE || figures_.empty()) return 0;
  for (const Figure& figure : figures_) width -= figure.below();
  const double gap = std::min(width / std::max<double>(figures_.size() - 1.0, 1), GAP);
  return gap < LEAST_GAP ? 0 : gap;
}

double Figures::line_height() const {
  return figures_.empty() ? 0 : figures_[0].value->least_height(0);
}

// Width of the left one of two pairs a line; all of it when only one fits.
double Figures::left_half(double width) const {
  double left = 0, right = 0;
  for (size_t i = 0; i < figures_.size(); ++i) {
    double& widest = i % 2 == 0 ? left : right;
    widest = std::max(widest, figures_[i].beside());
  }
  if (left + GAP + right > width) return width;
  return std::clamp(width * LEFT_SHARE, left, width - GAP - right);
}

double Figures::width_of(bool) const {
  double widest = 0;
  for (const Figure& figure : figures_) widest = std::max(widest, figure.beside());
  return widest;
}

double Figures::measure_height(double width) const {
  if (figures_.empty()) return 0;
  if (gap_on_one_line(width) > 0) return figures_[0].name->least_height(0) + line_height();
  const size_t pairs = left_half(width) < width ? 2 : 1;
  const size_t lines = (figures_.size() + pairs - 1) / pairs;
  return lines * (line_height() + LINE_GAP) - LINE_GAP;
}

void Figures::arrange() {
  constexpr double RULE = 1.5;
  rules_.clear();
  const double width = size().x, high = line_height();
  if (const double gap = gap_on_one_line(width); gap > 0) {
    double x = 0;
    for (const Figure& figure : figures_) {
      if (x > 0) rules_.push_back({x - gap / 2, 0, RULE, size().y});
      const double own = figure.below(), name = figure.name->least_height(0);
      put(*figure.name, {x, 0, own, name});
      put(*figure.value, {x, name, own, high});
      x += own + gap;
    }
  } else {
    const double left = left_half(width);
    const bool pairs = left < width;
    double y = 0;
    for (size_t i = 0; i < figures_.size(); ++i) {
      const bool second = pairs && i % 2 == 1;
      const double x = second ? left + GAP : 0, end = second ? width : left;
      if (second) rules_.push_back({left + GAP / 2, y, RULE, high});
      const double value = figures_[i].value->least_width();
      put(*figures_[i].name, {x, y, end - x - value, high});
      put(*figures_[i].value, {end - value, y, value, high});
      if (second || !pairs) y += high + LINE_GAP;
    }
  }
  redraw();
}

void Figures::on_draw(Canvas& canvas) {
  constexpr Color RULE = Chrome::TEXT.with_opacity(0.14f);
  for (const Rect& rule : rules_) canvas.rect(rule, RULE);
}

}  // namespace kelbrin
