// Numbers, places and colours of particles.
#include "draw/particles.h"

#include <gtest/gtest.h>

namespace kelbrin {
namespace {

// Steps particle emitters by chosen times and checks how many live, where they are and how large
// they look. No screen is needed, because places and sizes are read from the bounds of what draw()
// records on a canvas.
TEST(Particles, keep_their_number_and_finish_their_life) {
  Particles smoke({.amount = 12, .life = 2, .ahead = 2});
  smoke.step(0.016);
  // Being ahead by a whole life fills the emitter at once; without it the number would climb for
  // two seconds.
  EXPECT_NEAR(double(smoke.alive()), 12, 1);
  for (int i = 0; i < 300; ++i) {
    smoke.step(0.016);
    EXPECT_NEAR(double(smoke.alive()), 12, 1);
  }
  smoke.emitting = false;
  smoke.step(1);
  EXPECT_GT(smoke.alive(), 0u);
  // 2.1 seconds have passed since the last birth, longer than the life of 2.
  smoke.step(1.1);
  EXPECT_EQ(smoke.alive(), 0u);
  // After a pause of hours there are not more than before.
  smoke.emitting = true;
  smoke.step(10000);
  EXPECT_LE(smoke.alive(), 12u);
}

Rect drawn(const Particles& particles) {
  Canvas canvas;
  particles.draw(canvas);
  return canvas.bounds();
}

TEST(Particles, stay_behind_in_the_field_or_move_along) {
  const ParticleLook look{.amount = 1, .life = 1, .speed_least = 0, .speed_most = 0};
  Particles left(look), along(look);
  left.step(1, Transform::move({0, 0}));
  along.step(1);
  ASSERT_EQ(left.alive(), 1u);
  // With a place given, the particle stays where it was born: the emitter goes 50 to the right, so
  // it is drawn at -50.
  left.step(0.1, Transform::move({50, 0}));
  along.step(0.1);
  EXPECT_NEAR(drawn(left).centre().x, -50, 1e-3);
  EXPECT_NEAR(drawn(along).centre().x, 0, 1e-3);
}

TEST(Particles, fall_grow_and_ignore_later_changes) {
  Particles dust({.amount = 1,
                  .life = 4,
                  .direction = 0,
                  .speed_least = 10,
                  .speed_most = 10,
                  .acceleration = {0, 20},
                  .grow_from = 1,
                  .grow_to = 3});
  dust.step(4);
  // The living particle keeps the look of its birth: after 2 seconds x = 10 * 2, y = 20 * 2 * 2 /
  // 2 and, at half its life, the width is 1 + (3 - 1) / 2. The new look would give y = 0 and width
  // 1.
  dust.look.acceleration = {};
  dust.look.grow_to = 1;
  dust.step(2);
  const Rect seen = drawn(dust);
  EXPECT_NEAR(seen.centre().x, 20, 1e-3);
  EXPECT_NEAR(seen.centre().y, 40, 1e-3);
  EXPECT_NEAR(seen.w, 2, 1e-3);
}

}  // namespace
}  // namespace kelbrin
