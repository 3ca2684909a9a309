// Where controls come to lie.
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/scroll_area.h"
#include "headless.h"

namespace kelbrin {
namespace {

using Layout = Headless;

// A control whose size is known.
Spacer* block(Element* parent, double width, double height) {
  return parent->add<Spacer>(Vec2{width, height});
}

constexpr const char* LONG =
    "The quick brown fox jumps over the lazy dog and runs on through the forest until nightfall.";

TEST_F(Layout, anchors_offsets_and_growth) {
  Plate* whole = root.add<Plate>()->fill({10, 20, 30, 40});
  Plate* corner = whole->add<Plate>()->pin(TOP_RIGHT, {64, 64}, {-12, 12});
  Plate* middle = whole->add<Plate>()->pin(CENTRE, {100, 50});
  Plate* grows = whole->add<Plate>()->pin(BOTTOM_RIGHT, {10, 10})->least({30, 40});
  frame();
  EXPECT_EQ(whole->rect(), (Rect{10, 20, 680, 1220}));
  EXPECT_EQ(corner->rect(), (Rect{604, 12, 64, 64}));
  EXPECT_EQ(middle->rect(), (Rect{290, 585, 100, 50}));
  EXPECT_EQ(grows->rect(), (Rect{650, 1180, 30, 40}));
  tree.view({1280, 720}, 1);
  frame();
  EXPECT_EQ(whole->rect(), (Rect{10, 20, 1240, 660}));
  EXPECT_EQ(corner->rect(), (Rect{1164, 12, 64, 64}));
}

TEST_F(Layout, rows_share_what_is_left_but_never_less_than_the_least_size) {
  Row* row = root.add<Row>()->gap(10)->place({0, 0, 500, 60});
  Control* fixed = block(row, 80, 20);
  Control* one = block(row, 20, 20)->expand_x();
  Control* two = block(row, 20, 30)->expand_x(2)->fit_y(Fit::CENTRE);
  Control* big = block(row, 190, 20)->expand_x();
  Control* hidden = block(row, 999, 20)->visible(false);
  frame();
  EXPECT_EQ(fixed->rect(), (Rect{0, 0, 80, 60}));
  EXPECT_EQ(big->rect(), (Rect{310, 0, 190, 60}));
  EXPECT_NEAR(one->size().x, 200.0 / 3, 1e-9);
  EXPECT_NEAR(two->size().x, 400.0 / 3, 1e-9);
  EXPECT_EQ(two->position().y, 15);
  hidden->visible(true);
  EXPECT_EQ(row->least_size().x, 80 + 20 + 20 + 190 + 999 + 40);
}

TEST_F(Layout, wrapped_text_gives_its_column_the_height_for_its_width) {
  Column* column = root.add<Column>()->gap(10)->place({0, 0, 300, 0});
  Panel* card = column->add<Panel>()->own("panel", std::make_shared<Box>(Edges{20, 5, 20, 5}));
  Label* text = card->add<Label>(LONG, 20)->wrap();
  Control* below = block(column, 10, 10);
  frame();
  EXPECT_EQ(text->size().x, 260);
  const double lines = text_size(LONG, text->text_style(), 260).y;
  EXPECT_GT(lines, 3 * 20);
  EXPECT_NEAR(card->size().y, lines + 10, 1);
  EXPECT_EQ(below->position().y, card->size().y + 10);

  column->place({0, 0, 600, 0});
  frame();
  EXPECT_LT(card->size().y, lines);
  EXPECT_EQ(below->position().y, card->size().y + 10);
}

TEST_F(Layout, no_word_of_a_wrapped_text_is_torn_but_what_nobody_would_write) {
  constexpr const char* WORD = "Производственный";
  Label* text = root.add<Label>(WORD, 20)->wrap();
  const double whole = text_size(WORD, text->text_style()).x;
  const double line = text->least_height(whole + 1);
  EXPECT_LT(text->least_height(0.8 * whole), line) << "one line of smaller letters";
  EXPECT_NEAR(text->least_width(), 0.75 * whole, 1);
  text->text(std::string(500, 'x'));
  EXPECT_LT(text->least_width(), 200);
  EXPECT_GT(text->least_height(200), 5 * line);
}

TEST_F(Layout, least_sizes_hold_the_moment_they_are_asked_for) {
  Panel* hint = root.add<Panel>()->own("panel", std::make_shared<Box>(Edges::all(8)));
  Label* text = hint->add<Label>("One", 20);
  const double one = hint->least_size().x;
  text->text("One and another");
  EXPECT_GT(hint->least_size().x, one + 50);
  text->text(LONG)->wrap()->least({200, 0});
  hint->pin(BOTTOM_LEFT)->fit_now();
  EXPECT_EQ(hint->size().x, 216);
  EXPECT_NEAR(hint->size().y, text_size(LONG, text->text_style(), 200).y + 16, 1);
  EXPECT_EQ(hint->rect().bottom(), 1280);
  const Rect at_once = hint->rect();
  frame();
  EXPECT_EQ(hint->rect(), at_once);
}

TEST_F(Layout, grids_and_flows) {
  Grid* grid = root.add<Grid>(2)->gaps(10, 5)->place({0, 0, 400, 0});
  Control* key = block(grid, 50, 20);
  Control* value = block(grid, 50, 30)->expand_x();
  block(grid, 90, 20);
  Control* last = block(grid, 10, 20);
  Flow* flow = root.add<Flow>()->gaps(10, 5)->place({0, 0, 200, 0});
  for (int i = 0; i < 5; ++i) block(flow, 60, 20);
  frame();
  EXPECT_EQ(key->size(), (Vec2{90, 30}));
  EXPECT_EQ(value->rect(), (Rect{100, 0, 300, 30}));
  EXPECT_EQ(last->rect(), (Rect{100, 35, 300, 20}));
  EXPECT_EQ(flow->size().y, 45);
  EXPECT_EQ(static_cast<Control*>(flow->children()[3])->rect(), (Rect{0, 25, 60, 20}));
}

TEST_F(Layout, negative_margins_reach_over_the_parents_padding) {
  Panel* page = root.add<Panel>()->own("panel", std::make_shared<Box>(Edges::all(44)));
  page->place({0, 0, 600, 400});
  Margins* edge = page->add<Margins>(Edges{0, 0, -44, -44});
  Control* content = block(edge, 10, 10);
  frame();
  EXPECT_EQ(edge->rect(), (Rect{44, 44, 512, 312}));
  EXPECT_EQ(content->rect(), (Rect{0, 0, 556, 356}));
}

TEST_F(Layout, decoration_hangs_on_its_anchors_in_a_container) {
  Panel* card = root.add<Panel>()->own("panel", std::make_shared<Box>())->place({0, 0, 200, 100});
  block(card, 20, 20);
  Plate* glass = card->add<Plate>()->laid_out(false)->fill({1, 1, 1, 1});
  int arranged = 0;
  card->arranged.connect(*glass, [&] {
    ++arranged;
    EXPECT_EQ(glass->size(), card->size() - Vec2(2, 2));
  });
  frame();
  EXPECT_EQ(glass->rect(), (Rect{1, 1, 198, 98}));
  EXPECT_EQ(card->least_size(), (Vec2{20, 20}));
  card->place({0, 0, 300, 100});
  frame();
  EXPECT_EQ(glass->size().x, 298);
  EXPECT_EQ(arranged, 2);
}

TEST_F(Layout, resized_may_change_the_tree_and_is_settled_in_the_same_frame) {
  Column* column = root.add<Column>()->gap(0)->place({0, 0, 300, 0});
  Label* label = column->add<Label>("wide", 40);
  Control* below = block(column, 10, 10);
  label->resized.connect(*label, [&] {
    if (label->size().x < 400) label->font_size(20);  // refits its text
    for (Element* child : column->children()) {
      if (child->is_named("old")) child->free();
    }
  });
  column->add<Spacer>(Vec2{10, 500})->name("old")->move_to(0);
  frame();
  EXPECT_EQ(label->position().y, 0);
  EXPECT_EQ(below->position().y, label->size().y);
  EXPECT_LT(label->size().y, 40);
}

TEST_F(Layout, a_scrolled_column_that_is_filled_anew_keeps_its_place) {
  ScrollArea* area = root.add<ScrollArea>()->place({0, 0, 300, 200});
  Column* column = area->add<Column>()->gap(0);
  const auto fill = [&](int rows) {
    column->clear();
    for (int i = 0; i < rows; ++i) block(column, 10, 50);
  };
  fill(20);
  frame();
  EXPECT_EQ(area->y_bar().room(), 800);
  area->scroll_to({0, 400});
  frame();
  EXPECT_EQ(column->position().y, -400);
  fill(20);
  frame();
  EXPECT_EQ(column->position().y, -400);
  fill(6);  // now it is too short for that
  frame();
  EXPECT_EQ(column->position().y, -100);

  fill(20);
  area->scroll_to_end();
  frame();
  EXPECT_EQ(area->offset().y, 800);
  area->show(*static_cast<Control*>(column->children()[2]));
  frame();
  EXPECT_EQ(area->offset().y, 100);
}

TEST_F(Layout, the_icon_of_a_button_is_where_it_says) {
  const TextureRef icon = Texture::from_pixels(Pixels(100, 50));
  Button* button = root.add<Button>()->icon(icon)->icon_side(Button::Icon::MIDDLE)->icon_fits();
  button->own("normal", std::make_shared<Box>(Edges::all(2)))->own("icon_max_width", 30);
  button->place({0, 0, 64, 64});
  EXPECT_EQ(button->icon_rect(), (Rect{17, 24, 30, 15}));
  button->icon_side(Button::Icon::ABOVE);
  EXPECT_EQ(button->icon_rect(), (Rect{17, 2, 30, 15}));
}

TEST_F(Layout, looks_derive_and_change_while_in_use) {
  theme().look("Test.Base").constant("separation", 7).color("font_color", {1, 0, 0, 1});
  theme().look("Test.Row").from("Test.Base");
  Row* row = root.add<Row>()->look("Test.Row");
  block(row, 10, 10);
  Control* second = block(row, 10, 10);
  frame();
  EXPECT_EQ(second->position().x, 17);
  theme().look("Test.Base").constant("separation", 20);
  frame();
  EXPECT_EQ(second->position().x, 30);
  row->own("separation", 1);
  frame();
  EXPECT_EQ(second->position().x, 11);
  EXPECT_EQ(row->look_color("font_color"), (Color{1, 0, 0, 1}));

  // Boxes are shared: one that is changed in place lays out everybody who uses it.
  auto box = std::make_shared<Box>(Edges::all(4));
  theme().look("Test.Card").box("panel", box);
  Panel* card = root.add<Panel>()->look("Test.Card");
  EXPECT_EQ(card->least_size().x, 8);
  box->margin.left = 10;
  box->changed();
  frame();
  EXPECT_EQ(card->least_size().x, 14);
  EXPECT_EQ(card->size().x, 14);
}

}  // namespace
}  // namespace kelbrin
