// The sound service, heard through the mixer: what sounds, how loud, and when it stops.
#include <cmath>
#include <numeric>

#include <gtest/gtest.h>

#include "core/files.h"
#include "engine/tree.h"
#include "shell/sound_service.h"

namespace kelbrin {
namespace {

class SoundTest : public testing::Test {
 protected:
  // Loudness of the next tenth of a second.
  double heard() {
    std::vector<float> out(4410);
    Audio::mix(out);
    return std::sqrt(std::inner_product(out.begin(), out.end(), out.begin(), 0.0) / out.size());
  }
  void frames(int count) {
    while (count-- > 0) tree.frame(1.0 / 60);
  }
  void silence() {
    for (int i = 0; i < 40; ++i) heard();
  }

  Tree tree;
  SoundService* sound = tree.root().add<SoundService>();
};

TEST_F(SoundTest, distant_sounds_are_softer_and_bursts_do_not_pile_up) {
  frames(1);
  sound->play("duel.blast");
  const double near = heard();
  EXPECT_GT(near, 0.01);
  silence();
  frames(10);
  sound->play("duel.blast", 24);
  EXPECT_NEAR(20 * std::log10(heard() / near), -18, 4);  // the pitch varies
  silence();
  frames(10);
  for (int i = 0; i < 20; ++i) sound->play("duel.nuke");
  const double one = heard();
  EXPECT_GT(one, 0.01);
  EXPECT_LT(one, 0.7);
}

// The gun with the greatest shell is ready before the last one has rolled away.
TEST_F(SoundTest, every_great_shell_is_heard) {
  frames(1);
  sound->play("duel.nuke");
  for (int i = 0; i < 32; ++i) heard(), frames(6);
  const double rest = heard();
  EXPECT_GT(rest, 0);
  frames(6);
  sound->play("duel.nuke");
  EXPECT_GT(heard(), 10 * rest);
}

TEST_F(SoundTest, unknown_names_and_the_wrong_kind_are_silent) {
  frames(1);
  sound->play("duel");
  sound->play("duel.engine");
  sound->hold("x", "duel.shot", 1);
  sound->hold("y", "duel.engine", 0);
  frames(5);
  EXPECT_EQ(heard(), 0);
  // A longer name is served by the shorter one.
  sound->play("duel.shot.heavy");
  EXPECT_GT(heard(), 0.01);
}

TEST_F(SoundTest, loop_sounds_while_it_is_asked_for) {
  for (int i = 0; i < 60; ++i) sound->hold("engine.0", "duel.engine", 1), frames(1);
  heard();
  EXPECT_GT(heard(), 0.01);
  frames(90);
  heard();
  EXPECT_EQ(heard(), 0);
}

TEST_F(SoundTest, loop_outlasts_a_long_frame_and_ends_when_told) {
  for (int i = 0; i < 60; ++i) sound->hold("engine.0", "duel.engine", 1), frames(1);
  const double steady = heard();
  sound->hold("engine.0", "duel.engine", 1);
  tree.frame(0.4);
  EXPECT_GT(heard(), steady / 2);
  for (int i = 0; i < 30; ++i) sound->hold("engine.0", "duel.engine", 0), frames(1);
  heard();
  EXPECT_LT(heard(), steady / 20);
}

TEST_F(SoundTest, players_choice_holds_at_once_and_in_the_next_run) {
  for (int i = 0; i < 60; ++i) sound->hold("fire", "duel.fire", 1), frames(1);
  sound->set_on(false);
  heard();
  EXPECT_EQ(heard(), 0);
  sound->play("duel.shot");
  EXPECT_EQ(heard(), 0);
  sound->free();
  frames(1);
  sound = tree.root().add<SoundService>();
  EXPECT_FALSE(sound->is_on());
  sound->set_on(true);
  sound->play("duel.shot");
  EXPECT_GT(heard(), 0.01);
}

TEST_F(SoundTest, game_without_sound_files_is_silent) {
  sound->free();
  set_file_roots(user_files().full_path("nothing"), user_files().root());
  sound = tree.root().add<SoundService>();
  sound->play("duel.shot");
  sound->hold("fire", "duel.fire", 1);
  frames(2);
  EXPECT_EQ(heard(), 0);
}

}  // namespace
}  // namespace kelbrin
