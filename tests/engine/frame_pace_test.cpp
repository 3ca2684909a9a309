// What moves steadily is seen to do so.
#include "engine/frame_pace.h"

#include <gtest/gtest.h>

#include "core/random.h"

namespace kelbrin {
namespace {

TEST(FramePaceTest, noise_in_the_clock_does_not_reach_the_picture) {
  constexpr double NOISE = 0.002;
  for (const double rate : {60, 90, 144}) {
    SCOPED_TRACE(rate);
    FramePace pace;
    Random random{5};
    double last = 0, given = 0;
    for (int frame = 1; frame < 5000; ++frame) {
      const double now = frame / rate + random.between(-NOISE, NOISE);
      const double seconds = pace.even(now - std::exchange(last, now));
      given += seconds;
      if (frame > 20) ASSERT_NEAR(seconds * rate, 1, 0.1) << frame;
      ASSERT_NEAR(given, now, 0.015) << frame;
    }
  }
}

TEST(FramePaceTest, long_frames_and_other_paces_count_at_once) {
  FramePace pace;
  for (int i = 0; i < 100; ++i) pace.even(1 / 60.0);
  EXPECT_NEAR(pace.even(0.2), 0.2, 0.003);
  EXPECT_NEAR(pace.even(1 / 60.0), 1 / 60.0, 0.001);
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(pace.even(1 / 30.0), 1 / 30.0, 0.001);
}

// Few pictures look as steady as many when all of them stay equally long.
TEST(FramePaceTest, resting_fields_keep_step_with_the_display) {
  const struct {
    double display, enough;
    int pictures;  // of the display, for one of ours
  } cases[] = {{60, 30, 2},  {59.94, 30, 2}, {75, 30, 2}, {90, 30, 3}, {120, 30, 4}, {144, 30, 5},
               {120, 60, 2}, {90, 60, 1},    {50, 30, 1}, {30, 30, 1}, {120, 0, 1}};
  for (const auto& [display, enough, pictures] : cases) {
    SCOPED_TRACE(display);
    constexpr double DRAWING = 0.003, LATE = 0.0015;  // seconds
    constexpr int FRAMES = 2000;
    Random random{5};

    RestPace sleeping;
    int uneven = 0;
    int64_t shown = 0;
    for (double now = 0.0002, began = now; shown < FRAMES * pictures;) {
      began = now;
      now += DRAWING;
      const auto next = std::max(int64_t(std::ceil(now * display)), shown + 1);
      uneven += shown > 0 && next - shown != pictures;
      // The system tells of a display in whole numbers.
      const double left = sleeping.left(began, now, std::round(display), enough);
      now = left > 0 ? now + left + random.between(0, LATE) : next / display + 0.0002;
      shown = next;
    }
    // Now and then one slips past another picture of such a display.
    EXPECT_LT(uneven, display == std::round(display) ? 2 : FRAMES / 20);

    // Every third call of a slow device comes too late for a picture.
    for (const bool slow : {false, true}) {
      RestPace called;
      int last = 0;
      uneven = 0;
      for (int call = 1, picture = 1; call < FRAMES;
           ++call, picture += 1 + (slow && call % 3 == 0)) {
        const int before = std::exchange(last, call);
        if (called.passes(picture / display + random.between(0, LATE / 3), enough)) {
          last = before;
        } else if (call > FRAMES / 4) {
          uneven += call - before != pictures;
        }
      }
      EXPECT_LT(uneven, FRAMES / 100) << slow;
    }
  }
}

}  // namespace
}  // namespace kelbrin
