// Which second tap counts. Two taps at ordinary haste on a page over the HUD; the first one changes
// what is in view, and the second one goes to where something lay before.
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/range.h"
#include "headless.h"

namespace kelbrin {
namespace {

constexpr Vec2 BACK{50, 50}, TOP_ROW{400, 200}, NEXT_ROW{400, 250}, FAR_ROW{400, 400},
    FOOTER{400, 800};

class LastTap_ : public Headless {
 protected:
  struct Row {
    std::string whom;
    std::string caption = "×1";
    double price = 0;
  };
  using Rows = std::vector<Row>;

  Button* add(Element& place, Vec2 at, std::string what, const std::string& caption = {}) {
    auto* made = place.add<Button>(caption)->place({at.x - 40, at.y - 20, 80, 40});
    return made->on_press(std::move(what), [this](const auto& one) { press(one); });
  }
  // As a refresh does it: everything is new, though it may look and do the same.
  void fill(const Rows& rows) {
    page->clear();
    add(*page, BACK, "back");
    for (size_t i = 0; i < rows.size(); ++i) {
      page->add<Button>(rows[i].caption)
          ->place({360, 180 + 50.0 * double(i), 80, 40})
          ->on_press(rows[i].whom, rows[i].price,
                     [this](const auto& whom, double) { press(whom); });
    }
  }
  void press(const std::string& what) {
    heard += what;
    if (std::exchange(first, false)) then();
  }
  void open(const char* what, Vec2 at) { add(*root.add<Plate>()->fill(), at, what); }

  Control* page = nullptr;
  std::string heard;
  bool first = true;
  std::function<void()> then;
};

TEST_F(LastTap_, counts_for_what_was_in_view) {
  const Rows rows = {{"a"}, {"b"}, {"c"}, {"d"}, {"e"}, {"f"}};
  const Rows less = {{"b"}, {"c"}, {"d"}, {"e"}, {"f"}};
  const struct {
    const char* what;
    Vec2 tap;
    std::function<void()> then;
    Vec2 next;
    const char* heard;
  } cases[] = {
      {"nothing changes", TOP_ROW, [] {}, TOP_ROW, "aa"},
      {"the list is rebuilt", TOP_ROW, [&] { fill(rows); }, TOP_ROW, "aa"},
      {"its caption counts down", TOP_ROW, [&] { fill({{"a", "100 ×79"}}); }, TOP_ROW, "aa"},
      {"it has another price now", TOP_ROW, [&] { fill({{"a", "×1", 50}}); }, TOP_ROW, "a"},
      {"the next row moves up", TOP_ROW, [&] { fill(less); }, TOP_ROW, "a"},
      {"all rows move up", TOP_ROW, [&] { fill(less); }, FAR_ROW, "a"},
      {"a neighbour stays", TOP_ROW, [&] { fill({{"x"}, {"b"}}); }, NEXT_ROW, "ab"},
      {"another one stays", TOP_ROW, [&] { fill(rows); }, FAR_ROW, "ae"},
      {"it becomes another", TOP_ROW, [&] { page->clear(), open("+", TOP_ROW); }, TOP_ROW, "a"},
      {"a page opens", TOP_ROW, [&] { open("+", FAR_ROW); }, FAR_ROW, "a"},
      {"a page opens, with nothing there", TOP_ROW, [&] { open("+", TOP_ROW); }, FAR_ROW, "a"},
      {"the page closes: under the finger", BACK, [&] { page->visible(false); }, BACK, "back"},
      {"the page closes: the HUD", BACK, [&] { page->visible(false); }, FOOTER, "backworld"},
  };
  Element* hud = root.add<Element>();
  add(*hud, BACK, "profile"), add(*hud, FOOTER, "world");
  for (const bool late : {false, true}) {
    for (const auto& one : cases) {
      SCOPED_TRACE(one.what);
      page = root.add<Plate>()->fill();
      fill(rows);
      frames(30);
      heard.clear(), first = true, then = one.then;
      tap(one.tap);
      const std::string once = heard;
      frames(late ? 25 : 10);
      tap(one.next);
      if (!late) EXPECT_EQ(heard, one.heard);
      // Nothing is deaf for longer than that.
      if (late && tree.input().control_at(one.next)->as<Button>()) EXPECT_NE(heard, once);
      while (root.child_count() > 1) root.children().back()->free(), frame();
    }
  }
}

// What a call keeps is missing in its mark: with a number of its own all rows of a list would be
// one.
TEST_F(LastTap_, lets_calls_keep_nothing_but_their_owner) {
  const auto fits = []<class Call>(const Call&) { return KeepsPointer<Call>; };
  int64_t id = 5;
  EXPECT_TRUE(fits([this] { press("a"); }));
  EXPECT_FALSE(fits([id] { return id; }));
  EXPECT_FALSE(fits([this, id] { press(std::to_string(id)); }));
  EXPECT_FALSE(fits(std::function<void()>()));
  EXPECT_FALSE(fits(+[] {})) << "all plain functions are of one kind";
}

// A row that listens to its own button is rebuilt with it.
TEST_F(LastTap_, knows_the_button_of_an_owner_that_was_rebuilt) {
  struct Row : Control {
    int* presses = nullptr;
    void fill() {
      add<Button>()->place({0, 0, 80, 40})->on_press([this] { ++*presses; });
    }
  };
  int presses = 0;
  const auto build = [&] {
    auto* row = root.add<Row>();
    row->presses = &presses;
    row->fill();
    return row;
  };
  Row* before = build();
  frames(30);
  tap({40, 20}), build(), before->free(), frame();
  tap({40, 20});
  EXPECT_EQ(presses, 2);
}

TEST_F(LastTap_, gives_a_press_its_text_whatever_becomes_of_the_record) {
  std::string whom = "somebody with a long name";
  root.add<Button>()
      ->place({0, 0, 80, 40})
      ->on_press(std::string_view(whom), [this](const auto& one) { press(one); });
  whom.assign(whom.size(), '?');
  first = false;
  frame();
  tap({40, 20});
  EXPECT_EQ(heard, "somebody with a long name");
}

TEST_F(LastTap_, lets_a_drag_move_what_has_just_come) {
  Slider* slider = nullptr;
  first = true, then = [&] { slider = root.add<Slider>()->place({100, 400, 400, 40}); };
  add(root, TOP_ROW, "a");
  frame();
  tap(TOP_ROW), frames(5);
  tap({480, 420});
  EXPECT_EQ(slider->value(), 0);
  drag({110, 420}, {400, 420});
  EXPECT_GT(slider->value(), 50);
}

}  // namespace
}  // namespace kelbrin
