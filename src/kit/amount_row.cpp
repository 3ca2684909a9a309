// Slider and number of an amount.
#include "kit/amount_row.h"

#include <algorithm>
#include <cmath>

#include "kit/ui_kit.h"

namespace kelbrin {

AmountRow::AmountRow(int64_t least, int64_t greatest, int64_t amount) {
  gap(14);
  build(this, least, greatest, amount, 32);
}

AmountRow::AmountRow(Troop troop, int64_t greatest, int64_t amount) {
  constexpr double HEIGHT = 70, PICTURE = 64;
  gap(14)->least({0, HEIGHT});
  if (troop.picture) add(UiKit::icon(std::move(troop.picture), PICTURE))->fit_y(Fit::CENTRE);
  Column* column = add<Column>()->gap(2)->align(Fit::CENTRE)->expand_x();
  // The note goes below a name that leaves it no room.
  Flow* texts = column->add<Flow>()->gaps(0, 0);
  texts->add(UiKit::label(std::move(troop.name)))->font(Font::bold())->wrap();
  texts->add(UiKit::label(std::move(troop.note), 22, UiKit::DIM, true));
  build(column, 0, greatest, amount, 25);
}

void AmountRow::build(Element* place, int64_t least, int64_t greatest, int64_t amount,
                      int font_size) {
  constexpr double NUMBER_WIDTH = 76;
  slider_ = place->add<KitSlider>(least, std::max(greatest, least), 1, amount);
  slider_->fit_y(Fit::CENTRE);
  number_ = add(UiKit::label({}, font_size, UiKit::GOLD))->font(Font::bold());
  number_->look("PageText")->align(TextAlign::RIGHT)->least({NUMBER_WIDTH, 0});
  show(amount);
  slider_->value_changed.connect(*this, [this](double) {
    const int64_t chosen_now = this->amount();
    show(chosen_now);
    chosen(chosen_now);
  });
}

int64_t AmountRow::amount() const {
  return std::llround(slider_->value());
}

void AmountRow::show(int64_t amount) {
  slider_->set_silently(static_cast<double>(amount));
  slider_->redraw();
  number_->text(Chrome::grouped_number(this->amount()));
}

}  // namespace kelbrin
