// Tiles, lists, selectors and drawn controls: what they choose, tell and measure.
#include "kit/tiles.h"

#include "core/messages.h"
#include "engine/headless.h"
#include "kit/kit_slider.h"
#include "kit/lists.h"
#include "kit/selectors.h"
#include "kit/ui_kit.h"
#include "kit/wheel_picker.h"

namespace kelbrin {
namespace {

class TilesTest : public Headless {
 protected:
  void SetUp() override { messages().set_language("en"); }
  std::vector<std::string> told;
  auto note() {
    return [this](const std::string& id) { told.push_back(id); };
  }
  void press(const Control* control) { tap(control->view_rect().centre()); }
};
using Told = std::vector<std::string>;

TEST_F(TilesTest, tiles_of_resources_items_and_bundles) {
  const TileRow gold = UiItems::tile("gold", 1500);
  EXPECT_EQ(gold.count, "1.5K");
  EXPECT_FALSE(gold.tint) << "its picture stands on the neutral ground";
  EXPECT_EQ(UiItems::tile("chest_rare", 1).count, "");
  EXPECT_EQ(UiItems::tile("chest_rare", 3).count, "×3");
  EXPECT_EQ(UiItems::tile("gold_10k").tag, "10K");

  const RewardBundle bundle{{"oil", 5}, {"chest_common", 1}, {"gold", 10}, {"steel", "many"}};
  Told ids, counts;
  for (const TileRow& row : UiItems::bundle(bundle)) {
    ids.push_back(row.id);
    counts.push_back(row.count);
  }
  EXPECT_EQ(ids, (Told{"gold", "oil", "steel", "chest_common"}));
  EXPECT_EQ(counts, (Told{"10", "5", "", ""}));
  EXPECT_TRUE(UiItems::bundle_text(bundle).starts_with("5\u00A0oil, "));
}

TEST_F(TilesTest, tiles_fill_the_width_with_equal_squares) {
  auto* grid = root.add<TileGrid>(84)->own("h_separation", 24);
  EXPECT_EQ(grid->least_height(400), 0);
  for (int i = 0; i < 4; ++i) grid->add<TileIcon>();
  const double side = (400 - 2 * 24) / 3.0;
  EXPECT_DOUBLE_EQ(grid->least_height(400), 2 * side + 24);
  EXPECT_DOUBLE_EQ(grid->least_height(100), 4 * 100 + 3 * 24);
  grid->place({0, 0, 400, 300});
  grid->children()[0]->visible(false);
  frame();
  const Rect last = static_cast<Control*>(grid->children()[3])->rect();
  EXPECT_DOUBLE_EQ(last.x, 2 * (side + 24));
  EXPECT_DOUBLE_EQ(last.w, side);
}

TEST_F(TilesTest, lists_card_grid_keeps_one_card_chosen) {
  auto* grid = root.add<CardGrid>(2)->fill();
  grid->picked.connect(*grid, note());
  const std::vector<TileRow> rows{{.id = "a"}, {.id = "b"}, {.id = "gap", .spacer = true}};
  grid->set_items(rows);
  frame();
  EXPECT_EQ(told, Told{"a"});
  const auto card = [&](int i) { return static_cast<Control*>(grid->children()[i]); };
  press(card(0));
  press(card(1));
  press(card(2));
  EXPECT_EQ(told, (Told{"a", "b"}));
  EXPECT_EQ(card(1)->look(), "CardOn");
  EXPECT_EQ(card(0)->look(), "Card");

  told.clear();
  grid->selects(false)->set_items(rows);
  frame();
  press(card(1));
  press(card(1));
  EXPECT_EQ(told, (Told{"b", "b"}));
  EXPECT_EQ(grid->current(), "");
}

TEST_F(TilesTest, lists_can_be_rebuilt_by_their_own_press) {
  auto* rows = root.add<RowList>()->fill();
  rows->picked.connect(*rows, [&](const std::string& id) {
    told.push_back(id);
    rows->set_rows({{.id = id + "!"}});
  });
  rows->set_rows({{.id = "a", .action = "Go"}, {.id = "b"}});
  frame();
  press(rows->all_below<Button>()[1]);  // the action inside the row: one answer, not two
  EXPECT_EQ(told, Told{"a"});
  frames(25);
  press(static_cast<Control*>(rows->children()[0]));
  EXPECT_EQ(told, (Told{"a", "a!"}));
  rows->set_rows({});
  EXPECT_EQ(rows->all_below<EmptyState>().size(), 1u);
}

TEST_F(TilesTest, lists_empty_state_fills_a_scroll_page) {
  auto* area = root.add<ScrollArea>()->fill();
  auto* empty = area->add<Column>()->add<EmptyState>();
  frame();
  frame();
  EXPECT_EQ(empty->size().y, tree.view_size().y);
}

TEST_F(TilesTest, tabs_share_the_largest_fitting_caption) {
  auto* tabs = root.add<TabStrip>();
  tabs->place({0, 0, 700, 70});
  tabs->selected.connect(*tabs, note());
  tabs->set_items({{"w", "World"}, {"a", "Alliance"}, {"p", "Private messages"}});
  frame();
  frame();
  const auto buttons = tabs->all_below<Button>();
  EXPECT_EQ(buttons[0]->text_style().size, TabStrip::FONT_PX);
  tabs->place({0, 0, 380, 70});
  frame();
  frame();
  const float size = buttons[0]->text_style().size;
  EXPECT_LT(size, TabStrip::FONT_PX);
  EXPECT_GE(size, TabStrip::FONT_MIN_PX);
  EXPECT_EQ(buttons[2]->text_style().size, size);

  press(buttons[1]);
  press(buttons[1]);
  EXPECT_EQ(told, (Told{"w", "a"}));
  for (const auto& [count, badges] : {std::pair(5, 1u), {-1, 1u}, {0, 0u}}) {
    tabs->set_badge("p", count);
    EXPECT_EQ(buttons[2]->child_count(), badges) << count;
  }
}

TEST_F(TilesTest, segments_hide_when_there_is_no_choice) {
  auto* segments = root.add<Segmented>();
  segments->selected.connect(*segments, note());
  segments->set_items({{"only", "Only"}});
  EXPECT_FALSE(segments->visible());
  EXPECT_EQ(told, Told{"only"});
  segments->set_items({{"on", "On"}, {"off", "Off"}});
  EXPECT_TRUE(segments->visible());
}

// ── Drawn controls ──────────────────────────────────────────────────────────────────────────────

class WheelTest : public Headless {
 protected:
  void SetUp() override {
    wheel = root.add<WheelPicker>()->place({0, 0, 200, 270});
    wheel->changed.connect(*wheel, [this](int value) { told.push_back(value); });
    wheel->setup({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}, 5);
    frame();
  }
  void settle() {
    for (int i = 0; i < 600 && wheel->frame_steps(); ++i) frame();
    EXPECT_FALSE(wheel->frame_steps()) << "comes to rest";
  }
  WheelPicker* wheel;
  std::vector<int> told;
};

TEST_F(WheelTest, wheel_steps_by_taps_and_notches) {
  EXPECT_EQ(wheel->value(), 5);
  EXPECT_TRUE(told.empty());
  tap({100, 135});
  tap({100, 195});
  tree.input().wheel({100, 100}, 2);
  settle();
  EXPECT_EQ(told, (std::vector<int>{6, 5, 4}));
}

TEST_F(WheelTest, wheel_flick_glides_and_rests_on_a_row) {
  Input& input = tree.input();
  input.touch(0, {100, 200}, true);
  for (int i = 1; i <= 6; ++i) {
    frame();
    input.drag(0, {100, 200 - i * 18.0});
  }
  frame();
  const int released = wheel->value();
  EXPECT_EQ(released, 7);
  input.touch(0, {100, 92}, false);
  settle();
  EXPECT_GT(wheel->value(), released + 1);
  for (size_t i = 1; i < told.size(); ++i) EXPECT_EQ(told[i], told[i - 1] + 1);

  // Pulled beyond the end it comes back.
  drag({100, 250}, {100, -2000});
  settle();
  EXPECT_EQ(wheel->value(), 12);
}

TEST_F(Headless, slider_moves_by_the_way_of_the_finger) {
  auto* slider = root.add<KitSlider>(0, 100, 0, 20);
  slider->place({0, 0, 400, 44});
  frame();
  const double track = 400 - slider->grabber_width();
  tap({350, 20});
  drag({350, 20}, {370, 20});
  EXPECT_EQ(slider->value(), 20);
  drag({100, 20}, {190, 300});
  EXPECT_DOUBLE_EQ(slider->value(), 20 + 90 / track * 100);
}

}  // namespace
}  // namespace kelbrin
