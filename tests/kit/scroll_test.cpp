// Drag scrolling as a finger feels it: touches and time are fed in frame by frame.
#include <cmath>

#include "engine/button.h"
#include "engine/headless.h"
#include "kit/drag_scroll.h"
#include "kit/kit_slider.h"
#include "kit/wheel_picker.h"

namespace kelbrin {
namespace {

class ScrollTest : public Headless {
 protected:
  void SetUp() override {
    service = root.add<DragScroll>();
    area = root.add<ScrollArea>();
    area->place({0, 0, 400, 600});
    rows = area->add<Column>()->gap(0);
    for (int i = 0; i < 40; ++i) {
      Button* row = rows->add<Button>()->least({400, 100});
      row->on_press(i, [this](int i) { tapped.push_back(i); });
    }
    frame();
  }
  double offset() const { return area->offset().y; }
  // A finger that moves evenly, one motion a frame.
  void drag(Vec2 from, Vec2 to, int steps) {
    tree.input().touch(1, from, true);
    frame();
    for (int i = 1; i <= steps; ++i) {
      tree.input().drag(1, from.lerp(to, double(i) / steps));
      frame();
    }
    last = to;
  }
  void lift() {
    tree.input().touch(1, last, false);
    frame();
  }

  DragScroll* service;
  ScrollArea* area;
  Column* rows;
  std::vector<int> tapped;
  Vec2 last;
};

TEST_F(ScrollTest, scroll_content_follows_the_finger_once_past_the_slop) {
  drag({200, 560}, {200, 540}, 4);
  lift();
  EXPECT_EQ(offset(), 0);
  EXPECT_EQ(tapped, std::vector<int>{5});  // a small shake is still a tap

  tapped.clear();
  drag({200, 500}, {200, 400}, 4);  // 25 a frame: the first motion only takes the list
  EXPECT_DOUBLE_EQ(offset(), 75);
  tree.input().drag(1, {200, 430});
  frame();
  EXPECT_DOUBLE_EQ(offset(), 45);
  last = {200, 430};
  lift();
  EXPECT_TRUE(tapped.empty());
}

TEST_F(ScrollTest, scroll_sideways_drag_stays_with_the_control) {
  drag({200, 500}, {260, 490}, 4);
  tree.input().drag(1, {260, 200});
  frame();
  EXPECT_EQ(offset(), 0);
}

TEST_F(ScrollTest, scroll_flick_glides_the_same_way_at_any_frame_rate) {
  std::vector<double> rests;
  for (int rate : {30, 60, 120}) {
    area->scroll_to({0, 0});
    for (int i = 0; i < 70; ++i) frame(1.0 / 60);  // calm again
    // 1200 units a second for a fifth of a second; two motions reach us in each slow frame.
    tree.input().touch(1, {200, 500}, true);
    frame(1.0 / rate);
    for (int i = 1; i <= 24; ++i) {
      tree.input().drag(1, {200, 500 - i * 10.0});
      if (i % (120 / rate) == 0) frame(1.0 / rate);
    }
    last = {200, 260};
    const double released = offset();
    tree.input().touch(1, last, false);
    frame(1.0 / rate);
    EXPECT_TRUE(service->gliding());
    double step = 1e9;
    while (service->gliding()) {
      const double before = offset();
      frame(1.0 / rate);
      EXPECT_LE(offset() - before, step + 1e-9) << "a glide only slows down";
      step = offset() - before;
    }
    rests.push_back(offset() - released);
  }
  // speed ÷ friction, less the rest below the least speed
  for (double rest : rests) EXPECT_NEAR(rest, (1200 - 40) / 4.0, 45);
  EXPECT_TRUE(tapped.empty());
}

TEST_F(ScrollTest, scroll_rest_before_lifting_and_cancelled_touches_do_not_glide) {
  drag({200, 500}, {200, 300}, 4);
  for (int i = 0; i < 8; ++i) frame();
  lift();
  EXPECT_FALSE(service->gliding());

  drag({200, 500}, {200, 300}, 4);
  tree.input().cancel_all();
  frame();
  EXPECT_FALSE(service->gliding());
  EXPECT_TRUE(tapped.empty());
}

TEST_F(ScrollTest, scroll_tap_stops_a_glide_and_still_counts) {
  drag({200, 500}, {200, 300}, 4);
  lift();
  ASSERT_TRUE(service->gliding());
  frame();
  const double caught = offset();
  tree.input().touch(2, {200, 50}, true);
  frame();
  tree.input().touch(2, {200, 50}, false);
  frame();
  EXPECT_FALSE(service->gliding());
  EXPECT_EQ(offset(), caught);
  EXPECT_EQ(tapped, std::vector<int>{int((caught + 50) / 100)});
}

TEST_F(ScrollTest, scroll_wheel_steps_lists_and_leaves_fields_alone) {
  tree.input().wheel({200, 300}, -2);
  frame();
  EXPECT_EQ(offset(), 120);
  tree.input().wheel({200, 300}, 5);
  frame();
  EXPECT_EQ(offset(), 0);

  struct Field : Element {
    Field() { unhandled_input(true); }
    void on_unhandled_input(InputEvent& event) override { notches += event.is_wheel(); }
    int notches = 0;
  };
  auto* field = root.add<Field>();
  tree.input().wheel({600, 300}, 1);
  tree.input().wheel({200, 300}, 1);
  frame();
  EXPECT_EQ(field->notches, 1);
}

TEST_F(ScrollTest, scroll_strip_in_a_list_takes_only_sideways_drags) {
  auto* strip = rows->add<ScrollArea>()->x_scroll(Scroll::NEEDED)->y_scroll(Scroll::OFF);
  strip->move_to(0);
  strip->add<Row>()->add<Button>()->least({1200, 100});
  frame();
  drag({300, 50}, {100, 60}, 4);
  lift();
  EXPECT_GT(strip->offset().x, 100);
  EXPECT_EQ(offset(), 0);
  while (service->gliding()) frame();
  const double across = strip->offset().x;
  drag({300, 50}, {290, 0}, 2);
  EXPECT_EQ(strip->offset().x, across);
  EXPECT_GT(offset(), 20);
}

TEST_F(ScrollTest, scroll_slider_and_list_share_a_drag_by_its_direction) {
  auto* slider = rows->add<KitSlider>(0, 100, 0, 50);
  slider->move_to(0);
  slider->least({400, 100});
  frame();
  drag({200, 50}, {230, 60}, 1);
  lift();
  EXPECT_GT(slider->value(), 50);
  EXPECT_EQ(offset(), 0);

  const double value = slider->value();
  drag({200, 90}, {185, 60}, 1);
  tree.input().drag(1, {185, 30});
  frame();
  EXPECT_EQ(slider->value(), value);
  EXPECT_EQ(offset(), 30);
  last = {185, 30};
  lift();

  // The list has just moved: even a level drag means the list, which then has nowhere to go.
  while (service->gliding()) frame();
  drag({200, 40}, {260, 40}, 2);
  EXPECT_EQ(slider->value(), value);
}

TEST_F(ScrollTest, scroll_leaves_drums_to_the_finger) {
  auto* wheel = rows->add<WheelPicker>();
  wheel->move_to(0);
  wheel->setup({1, 2, 3, 4, 5}, 1);
  frame();
  drag({200, 200}, {200, 92}, 6);
  EXPECT_EQ(wheel->value(), 3);
  EXPECT_EQ(offset(), 0);
}

TEST_F(ScrollTest, scroll_survives_a_list_that_goes) {
  drag({200, 500}, {200, 300}, 4);
  area->free();
  tree.input().drag(1, {200, 200});
  frame();
  lift();
  EXPECT_FALSE(service->gliding());

  SetUp();
  drag({200, 500}, {200, 300}, 4);
  lift();
  ASSERT_TRUE(service->gliding());
  area->visible(false);
  frame();
  EXPECT_FALSE(service->gliding());
}

}  // namespace
}  // namespace kelbrin
