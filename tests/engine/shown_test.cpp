// What can be seen of a control, and who rests while nobody sees him.
#include "engine/camera.h"
#include "engine/layer.h"
#include "engine/scroll_area.h"
#include "headless.h"

namespace kelbrin {
namespace {

TEST_F(Headless, shown_rect_respects_scrolling_clips_and_camera) {
  tree.view({720, 1280}, 1);
  auto* area = root.add<ScrollArea>()->y_scroll(Scroll::NEEDED)->place({0, 100, 400, 200});
  // Plain boxes and no separation keep the bar from taking width away, so the rows are the full
  // 400 wide.
  area->y_bar().own("scroll", std::make_shared<Box>())->own("grabber", std::make_shared<Box>());
  area->own("scrollbar_h_separation", 0);
  auto* column = area->add<Column>()->gap(0);
  for (int i = 0; i < 10; ++i) column->add<Spacer>(Vec2{50, 100});
  const auto row = [&](int i) { return static_cast<Control*>(column->children()[i]); };
  frame();
  // Row 1 starts at 100 + 100 = 200 and ends on the area's lower edge at 300. Row 2 would start
  // there, so nothing of it is seen.
  EXPECT_EQ(row(1)->shown_rect(), (Rect{0, 200, 400, 100}));
  EXPECT_TRUE(row(2)->shown_rect().empty());
  // Row 1 now runs from 50 to 150 and the clip at 100 leaves its lower 50.
  area->scroll_to({0, 150});
  frame();
  EXPECT_TRUE(row(0)->shown_rect().empty());
  EXPECT_EQ(row(1)->shown_rect(), (Rect{0, 100, 400, 50}));
  area->visible(false);
  EXPECT_TRUE(row(1)->shown_rect().empty());

  auto* sign = root.add<Control>()->place({2000, 0, 100, 100});
  EXPECT_TRUE(sign->shown_rect().empty());
  // The camera looks at the sign's middle, which lands on the view's middle (360, 640). Less half
  // its size, that is (310, 590).
  root.add<Camera>()->position({2050, 50});
  EXPECT_EQ(sign->shown_rect(), (Rect{310, 590, 100, 100}));
}

TEST_F(Headless, frames_are_measured_for_whoever_asks) {
  FrameStats stats(tree);
  for (int i = 0; i < 4; ++i) {
    tree.frame(0.25);
    tree.frame_drawn(0.01 * i);
  }
  // Four frames of 0.25 s make one second, and drawing took 0, 0.01, 0.02 and 0.03 s, 0.015 on
  // average. Reading starts a new count, as the last line shows.
  const FrameStats::Reading reading = stats.read();
  EXPECT_EQ(reading.frames, 4);
  EXPECT_EQ(reading.rate(), 4);
  EXPECT_GE(reading.worst, 0.03);
  EXPECT_NEAR(reading.mean.drawing, 0.015, 1e-9);
  EXPECT_EQ(stats.read().frames, 0);
}

}  // namespace
}  // namespace kelbrin
