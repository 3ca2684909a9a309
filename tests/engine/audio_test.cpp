// What the mixer plays, heard without a device.
#include "engine/audio.h"

#include <cmath>

#include <gtest/gtest.h>

namespace kelbrin {
namespace {

SoundRef steady(float level, int samples = 44100) {
  return Sound::from_samples(std::vector<float>(size_t(samples), level));
}

std::vector<float> hear(size_t samples = 1024) {
  std::vector<float> out(samples);
  Audio::mix(out);
  return out;
}

double most_step(const std::vector<float>& heard) {
  double most = 0;
  for (size_t i = 1; i < heard.size(); ++i)
    most = std::max(most, std::abs(double(heard[i]) - heard[i - 1]));
  return most;
}

TEST(Audio, changes_while_playing_do_not_click) {
  SoundPlayer player("SFX");
  player.play(steady(0.5f));
  EXPECT_FLOAT_EQ(hear()[0], 0.5f) << "a beginning is not faded";
  player.set_gain(0.2);
  std::vector<float> heard = hear();
  EXPECT_LT(most_step(heard), 0.01);
  EXPECT_NEAR(heard.back(), 0.1, 1e-4);
  Audio::set_muted("SFX", true);
  heard = hear();
  EXPECT_LT(most_step(heard), 0.01);
  EXPECT_EQ(heard.back(), 0);
  Audio::set_muted("SFX", false);
  hear();
  player.set_gain(std::nan(""));
  EXPECT_EQ(hear().back(), 0);
  player.set_gain(1);
  hear();
  player.stop();
  EXPECT_FALSE(player.playing());
  heard = hear();
  EXPECT_LT(most_step(heard), 0.01);
  EXPECT_EQ(heard.back(), 0);
}

TEST(Audio, sounds_end_repeat_and_follow_their_pitch) {
  SoundPlayer player;
  player.play(steady(0.25f, 1000));
  player.set_pitch(2);
  std::vector<float> heard = hear();
  EXPECT_EQ(heard[499], 0.25f);
  EXPECT_EQ(heard[501], 0);
  EXPECT_FALSE(player.playing());
  player.play(steady(0.25f, 1000), true);
  hear(10000);
  EXPECT_TRUE(player.playing());
  EXPECT_EQ(hear()[500], 0.25f);
  player.play(steady(0.25f, 1000), false, 900.0 / Sound::RATE);
  player.set_pitch(1);
  EXPECT_EQ(hear()[300], 0);
}

TEST(Audio, many_loud_sounds_bend_instead_of_breaking) {
  std::vector<std::unique_ptr<SoundPlayer>> players;
  for (int i = 0; i < 8; ++i) {
    players.push_back(std::make_unique<SoundPlayer>());
    players.back()->play(steady(0.7f));
  }
  for (const float sample : hear()) EXPECT_LE(std::abs(sample), 1.0f);
  players.clear();
  hear();
  EXPECT_EQ(hear().back(), 0) << "players take their sound with them";
}

std::vector<uint8_t> wav(int channels, int rate, int bits, const std::vector<int16_t>& samples) {
  std::string file = "RIFF????WAVEfmt ";
  auto put = [&file](uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) file += char(value >> (8 * i));
  };
  put(16, 4);
  put(1, 2);
  put(uint32_t(channels), 2);
  put(uint32_t(rate), 4);
  put(uint32_t(rate * channels * bits / 8), 4);
  put(uint32_t(channels * bits / 8), 2);
  put(uint32_t(bits), 2);
  file += "data";
  put(uint32_t(samples.size() * 2), 4);
  for (const int16_t sample : samples) put(uint16_t(sample), 2);
  return {file.begin(), file.end()};
}

TEST(Audio, files_become_one_channel_at_our_rate) {
  const SoundRef sound = Sound::from_wav(wav(2, 22050, 16, std::vector<int16_t>(22050 * 2, 16384)));
  ASSERT_TRUE(sound);
  EXPECT_NEAR(sound->length(), 1, 0.001);
  SoundPlayer player;
  player.play(sound);
  EXPECT_NEAR(hear()[500], 0.5, 1e-4);

  std::string error;
  EXPECT_FALSE(Sound::from_wav(wav(1, 44100, 8, {1, 2, 3}), &error));
  EXPECT_FALSE(Sound::from_wav(wav(0, 44100, 16, {1, 2, 3}), &error));
  const std::vector<uint8_t> whole = wav(1, 44100, 16, {1, 2, 3, 4, 5});
  for (size_t size = 0; size < whole.size(); ++size) Sound::from_wav(std::span(whole).first(size));
}

}  // namespace
}  // namespace kelbrin
