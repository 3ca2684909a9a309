// Texts and numbers that share a line, at every width.
#include "kit/figures.h"

#include "draw/longest_word.h"
#include "engine/headless.h"

namespace kelbrin {
namespace {

using namespace UiKit;

// Lays out rows of names and numbers at many widths and tests that the labels in them stay
// readable. Each test builds its rows, gives them a width and the height they ask for, and runs a
// frame. Only then can check() read the rectangles, which it compares with the measured text, the
// outer control and one another.
class SharedLines : public Headless {
 protected:
  // Every text has the room for its longest word, lies inside and touches no other.
  void check(const Control& whole, bool may_wrap) {
    const auto labels = whole.all_below<Label>();
    for (const Label* one : labels) {
      const std::string_view text = one->text().shown();
      const TextStyle style = one->text_style();
      // A text that may wrap needs only the width of its longest word; one that may not needs its
      // full width on one line.
      const float least = may_wrap ? longest_word(text, style) : text_size(text, style).x;
      EXPECT_GE(one->size().x, least) << text;
      EXPECT_TRUE(whole.view_rect().encloses(one->view_rect())) << text;
      for (const Label* other : labels) {
        if (other != one) EXPECT_FALSE(one->view_rect().overlaps(other->view_rect())) << text;
      }
    }
  }
};

TEST_F(SharedLines, a_pair_never_tears_a_word_apart) {
  constexpr std::pair<const char*, const char*> PAIRS[] = {
      {"Прогноз боя", "победа, раненых ~1 234"},
      {"Мощь альянса", "1 284 300 000"},
      {"Место в рейтинге", "4 из 10"},
      {"Ведёт сбор", "Достопримечательн"}};
  for (const auto& [key, value] : PAIRS) {
    Margins* place = root.add<Margins>();
    PairRow* row = place->add(pair(key, value));
    for (double width = 200; width < 600; width += 7) {
      SCOPED_TRACE(width);
      place->place({0, 0, width, 0});
      // The height follows from the width, as narrow rows wrap, so it is asked for anew at each
      // step.
      place->least({0, row->least_height(width)});
      frame();
      check(*row, true);
    }
    place->free();
  }
}

TEST_F(SharedLines, figures_stay_whole) {
  auto* figures = root.add<Figures>();
  const std::vector<PairItem> items = {{"Отрядов в походе", "1 / 3"},
                                       {"Солдат в отряде", "12 400 / 12 400"},
                                       {"Мощь отряда", "1 306 200"},
                                       {"Прогноз боя", "победа, раненых ~1 234"},
                                       {"Время добычи", "06:27:10"}};
  // The same control is shown five items, then four, down to one, so show() has to drop old
  // labels: 10, then 8, at last 2.
  for (size_t count = items.size(); count > 0; --count) {
    figures->show({items.begin(), items.begin() + int(count)});
    for (double width = 320; width < 1000; width += 17) {
      SCOPED_TRACE(width);
      figures->place({0, 0, width, figures->least_height(width)});
      frame();
      EXPECT_EQ(figures->all_below<Label>().size(), 2 * count);
      check(*figures, false);
    }
  }
}

}  // namespace
}  // namespace kelbrin
