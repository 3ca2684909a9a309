// Numbers that move over time.
#include "engine/containers.h"
#include "engine/waits.h"
#include "headless.h"

namespace kelbrin {
namespace {

using Animation_ = Headless;

TEST_F(Animation_, tracks_run_side_by_side_and_one_after_the_other) {
  Element* icon = root.add<Element>();
  int ends = 0;
  Animation fly = animate(icon)
                      .to(opacity_of(icon), 0, 0.5)
                      .to(y_of(icon), -40, 0.25)
                      .next()
                      .to(x_of(icon), 100, 1, Curve::CUBIC_IN)
                      .then([&] { ++ends; });
  frame(0.25);
  EXPECT_FLOAT_EQ(icon->opacity(), 0.5f);
  EXPECT_EQ(icon->position(), (Vec2{0, -40}));
  frame(0.25);
  frame(0.5);
  EXPECT_NEAR(icon->position().x, 12.5, 1e-9);
  EXPECT_TRUE(fly.running());
  frame(0.75);
  EXPECT_EQ(icon->position().x, 100);
  EXPECT_EQ(ends, 1);
  EXPECT_FALSE(fly.running());
}

TEST_F(Animation_, a_new_one_replaces_the_old_and_stopping_drops_the_end) {
  Plate* panel = root.add<Plate>()->fill();
  std::string log;
  animate(panel).to(top_of(panel), 24, 1).then([&] { log += "out"; });
  frame(0.5);
  Animation in = animate(panel).to(top_of(panel), 0, 1).then([&] { log += "in"; });
  frame(0.5);
  EXPECT_FLOAT_EQ(panel->offsets().top, 6);
  in.stop();
  in.stop();
  frames(100);
  EXPECT_FLOAT_EQ(panel->offsets().top, 6);
  EXPECT_EQ(log, "");
}

TEST_F(Animation_, it_stands_still_outside_the_tree_and_ends_with_its_element) {
  Element* card = root.add<Element>();
  bool ended = false;
  animate(card).to(scale_of(card), 2, 1).then([&] { ended = true; });
  frame(0.5);
  auto taken = card->take_out();
  frame(5);
  EXPECT_DOUBLE_EQ(card->scale().x, 1.5);
  root.add(std::move(taken));
  frame(0.25);
  EXPECT_DOUBLE_EQ(card->scale().x, 1.75);
  card->free();
  frame(5);
  EXPECT_FALSE(ended);
  EXPECT_EQ(tree.animations().count(), 0u);
}

Task<> slide(Element* panel, std::string* log) {
  const bool whole = co_await animate(panel).to(x_of(panel), 10, 0.1).ended();
  *log += whole ? "ended" : "stopped";
}

TEST_F(Animation_, tasks_wait_for_the_end) {
  std::string log;
  Element* panel = root.add<Element>();
  panel->start(slide(panel, &log));
  frames(7);
  EXPECT_EQ(log, "ended");
  panel->start(slide(panel, &log));
  frame();
  animate(panel).to(x_of(panel), 0, 0.1);
  frame();
  EXPECT_EQ(log, "endedstopped");
}

TEST_F(Animation_, pulses_repeat_from_their_start) {
  Element* button = root.add<Element>();
  animate(button).to(scale_of(button), 1.18, 0.25).next().to(scale_of(button), 1, 0.25).times(6);
  double most = 0;
  int peaks = 0;
  for (int i = 0; i < 12; ++i) {
    frame(0.25);
    peaks += button->scale().x > 1.17;
    most = std::max(most, button->scale().x);
  }
  EXPECT_EQ(peaks, 6);
  EXPECT_DOUBLE_EQ(most, 1.18);
  EXPECT_EQ(tree.animations().count(), 0u);
}

}  // namespace
}  // namespace kelbrin
