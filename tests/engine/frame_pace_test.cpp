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

}  // namespace
}  // namespace kelbrin
