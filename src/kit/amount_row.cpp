// Slider and number of an amount.
#include "kit/amount_row.h"

#include <algorithm>
#include <cmath>

#include "kit/ui_kit.h"

namespace kelbrin {

// Builds a row in which a slider and a number show the same amount, optionally beside a picture,
// name and note. Both constructors end in build(), which creates the slider and number and
// connects them. The slider holds the amount and the number's text is read back from it. A move by
// the player is rounded, shown and then announced through chosen, so a listener may call show() to
// put another amount in its place.
AmountRow::AmountRow(int64_t least, int64_t greatest, int64_t amount) {
  gap(14);
  build(this, least, greatest, amount, 32);
}

namespace {

// Name and note share a line, with smaller letters where they need that; if nothing helps, the note
// goes below.
class NameLine : public Flow {
 public:
  NameLine(Text name, Text note) {
    gaps(0, 0);
    name_ = add(UiKit::label(std::move(name)))->font(Font::bold())->wrap();
    note_ = add(UiKit::label(std::move(note), LETTERS, UiKit::DIM, true));
  }

 protected:
  void on_resized() override {
    later([this] {
      constexpr double ROUNDING = 2;  // each text takes whole units
      // Back to 22 before measuring: natural_width() would otherwise measure letters shrunk by an
      // earlier resize, and a row that became wider could not grow them again.
      write(LETTERS);
      write(fitting_size(LETTERS, natural_width() + ROUNDING, size().x, LEAST));
    });
  }

 private:
  static constexpr int LETTERS = 22, LEAST = 18;
  void write(int letters) {
    name_->font_size(letters);
    note_->font_size(letters);
  }

  Label* name_;
  Label* note_;
};

}  // namespace

AmountRow::AmountRow(Troop troop, int64_t greatest, int64_t amount) {
  constexpr double PICTURE = 60, GLOW = 3;  // of the slider's handle, which may reach over texts
  gap(UiKit::GAP_TIGHT);
  if (troop.picture) add(UiKit::icon(std::move(troop.picture), PICTURE))->fit_y(Fit::CENTRE);
  Column* column = add<Column>()->gap(-GLOW)->align(Fit::CENTRE)->expand_x();
  column->add<NameLine>(std::move(troop.name), std::move(troop.note));
  build(column->add<Row>()->gap(0), 0, greatest, amount, 25);
}

void AmountRow::build(Element* place, int64_t least, int64_t greatest, int64_t amount,
                      int font_size) {
  constexpr double NUMBER_WIDTH = 76;
  // A greatest below least leaves a range of one value: least 1 and greatest 0 give 1 to 1.
  slider_ = place->add<KitSlider>(least, std::max(greatest, least), 1, amount);
  slider_->fit_y(Fit::CENTRE)->expand_x();
  number_ = place->add(UiKit::label({}, font_size, UiKit::GOLD))->font(Font::bold());
  number_->look("PageText")->align(TextAlign::RIGHT)->least({NUMBER_WIDTH, 0});
  show(amount);
  slider_->value_changed.connect(*this, [this](double) {
    const int64_t chosen_now = this->amount();
    // Puts the slider on the whole amount before listeners hear of it; being silent, this does not
    // bring the handler back here.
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
