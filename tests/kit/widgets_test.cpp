// What the factories answer for unusual arguments, and the helpers for taps and badges.
#include "core/messages.h"
#include "engine/headless.h"
#include "game/game_core.h"
#include "kit/ui_kit.h"

namespace kelbrin {
namespace {

using namespace UiKit;

class Widgets : public Headless {
 protected:
  static std::string text_in(const Element& element) {
    const auto labels = element.all_below<Label>();
    return labels.empty() ? "" : labels[0]->text().value();
  }
};

TEST_F(Widgets, badges_count_to_99) {
  struct Case {
    int count;
    const char* text;
    double width;
  };
  for (const Case& c : {Case{1, "1", 38}, Case{99, "99", 38}, Case{100, "99+", 38}, Case{0, "", 20},
                        Case{-1, "", 20}}) {
    Panel* badge = root.add<Plate>()->place({0, 0, 100, 80})->add(badge_dot(c.count));
    frame();
    EXPECT_EQ(text_in(*badge), c.text);
    EXPECT_EQ(badge->rect().right(), 94) << c.count;
    EXPECT_GE(badge->size().x, c.width);  // "99+" takes more
  }
  EXPECT_EQ(wide_tile(nullptr, "a")->all_below<Panel>().size(), 0u);
  EXPECT_EQ(list_button(nullptr, "a", {}, -1)->all_below<Panel>().size(), 1u);
}

TEST_F(Widgets, the_last_button_of_a_list_is_marked) {
  Column* rows = list(&root);
  Button* first = rows->add(button("a"));
  Label* text = rows->add(label("b"));
  Button* last = rows->add(button("c"));
  EXPECT_EQ(first->look(), "ListRow");
  EXPECT_EQ(text->look(), "");
  EXPECT_EQ(last->look(), "ListRowLast");
  last->free();
  EXPECT_EQ(first->look(), "ListRowLast");
}

TEST_F(Widgets, a_name_that_equals_an_id_is_not_translated) {
  messages().add_language("ru", {{"Start", "Играть"}});
  messages().set_language("ru");
  const std::string name = "Start";
  for (const Text& text : {Text(name), Text(std::string_view(name)), Text("Start")}) {
    EXPECT_EQ(label(text)->text().shown(), "Start");
    EXPECT_EQ(button(text)->text().shown(), "Start");
    EXPECT_EQ(button("OK")->note(text)->note().shown(), "Start");
  }
  Label* marked = root.add(label("Start"_t));
  EXPECT_EQ(marked->text().shown(), "Играть");
  messages().set_language("en");
  EXPECT_EQ(marked->text().shown(), "Start");
}

TEST_F(Widgets, pairs_keep_their_columns_in_the_last_line) {
  Column* column = root.add<Column>()->place({0, 0, 400, 300});
  pair_grid(column, {{"a", "1"}, {"b", "2"}, {"c", "3"}});
  frame();
  ASSERT_EQ(column->child_count(), 3u);  // line, rule, line
  const auto cell = [&](int line, int at) {
    return static_cast<Control*>(column->children()[line]->children()[at])->size().x;
  };
  EXPECT_EQ(column->children()[2]->child_count(), 3u);
  EXPECT_NEAR(cell(0, 2), cell(2, 2), 0.01);
}

TEST_F(Widgets, bars_and_buttons_keep_sound_sizes) {
  EXPECT_EQ(progress(5, 0, "")->share(), 1);
  EXPECT_EQ(progress(-3, 10, "")->share(), 0);
  EXPECT_EQ(progress(15, 10, "")->share(), 1);
  EXPECT_EQ(button("a", RED, {0, 40})->own_least(), (Vec2{0, 48}));
  EXPECT_EQ(button("a")->own_least(), (Vec2{0, 76}));
  EXPECT_EQ(stars(3), "★★★☆☆");
  EXPECT_EQ(stars(7), "★★★★★");
}

TEST_F(Widgets, prices_show_what_is_missing) {
  GameCore core;
  core.state.own_dict("res").set("oil", 500);
  const auto price = cost(core, {{"diamonds", 1}, {"oil", 500}, {"gold", 0}, {"wood", 9}});
  const auto labels = price->all_below<Label>();
  ASSERT_EQ(labels.size(), 2u);
  EXPECT_EQ(labels[0]->text().value(), "500 / 500");
  EXPECT_EQ(labels[0]->look_color("font_color"), OK);
  EXPECT_EQ(labels[1]->look_color("font_color"), LACK);
}

TEST_F(Widgets, a_dot_sits_on_what_the_icon_shows) {
  Pixels pixels(40, 40);
  for (int y = 10; y < 30; ++y) {
    for (int x = 10; x < 30; ++x) pixels.set(x, y, {255, 255, 255, 255});
  }
  Button* button =
      root.add<Button>()->own("normal", std::make_shared<Box>())->place({0, 0, 80, 80});
  EXPECT_EQ(icon_corner(*button), (Vec2{80, 0}));
  button->icon(Texture::from_pixels(pixels))->icon_side(Button::Icon::MIDDLE);
  EXPECT_EQ(icon_corner(*button), (Vec2{50, 30}));
  Control* dot = button->add(badge_dot(-1));
  place_at_icon(*button, dot, 20);
  EXPECT_EQ(dot->rect(), (Rect{36, 24, 20, 20}));
}

TEST_F(Widgets, taps_end_near_their_press) {
  const auto event = [](Vec2 at, bool pressed) {
    return InputEvent{.type = InputEvent::Type::BUTTON,
                      .at = at,
                      .button = PointerButton::LEFT,
                      .pressed = pressed};
  };
  EXPECT_FALSE(tapped(event({10, 10}, false)));
  EXPECT_FALSE(tapped(event({10, 10}, true)));
  EXPECT_TRUE(tapped(event({30, 20}, false)));
  EXPECT_FALSE(tapped(event({30, 20}, false)));
  tapped(event({10, 10}, true));
  EXPECT_FALSE(tapped(event({40, 10}, false)));

  Plate* plate = root.add<Plate>()->place({0, 0, 100, 100});
  InputEvent press = event({5, 5}, true), away = event({95, 95}, false);
  EXPECT_FALSE(released_on(press, plate));
  EXPECT_TRUE(press.consumed);
  EXPECT_TRUE(released_on(away, plate));
  EXPECT_FALSE(released_on(away, plate));
  released_on(press, plate);
  plate->cancel_press();
  EXPECT_FALSE(released_on(away, plate));
}

}  // namespace
}  // namespace kelbrin
