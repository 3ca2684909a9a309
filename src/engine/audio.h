// Sounds: buses, players and the mixer. Without a sound device there is silence, and everything
// else goes on.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kelbrin {

// A short mono recording, decoded when it is loaded. It keeps its own rate: players bring it to the
// mixer's.
class Sound {
 public:
  static constexpr int RATE = 44100;  // the mixer's

  // Loaded once and shared. A damaged or missing file gives null, is logged once and remembered.
  static std::shared_ptr<const Sound> load(std::string_view path);
  static std::shared_ptr<const Sound> from_wav(std::span<const uint8_t> file,
                                               std::string* error = nullptr);
  static std::shared_ptr<const Sound> from_samples(std::vector<float> samples, int rate = RATE);

  double length() const { return double(samples_.size()) / rate_; }

 private:
  friend class Mixer;
  friend class SoundPlayer;
  std::vector<float> samples_;
  int rate_ = RATE;
};
using SoundRef = std::shared_ptr<const Sound>;

// Plays one sound at a time; starting another cuts the old one. Everything may change while it
// plays.
class SoundPlayer {
 public:
  explicit SoundPlayer(std::string_view bus = "Master");
  ~SoundPlayer();
  SoundPlayer(const SoundPlayer&) = delete;
  SoundPlayer& operator=(const SoundPlayer&) = delete;

  void play(SoundRef sound, bool repeat = false, double from_second = 0);
  void stop();
  bool playing() const;
  void set_gain(double factor);  // linear: 0 is silence
  void set_pitch(double factor);

 private:
  friend class Mixer;
  struct Voice;
  std::shared_ptr<Voice> voice_;
};

namespace Audio {

// Opens the device; false when there is none.
bool open();
void close();
// Opens it anew if the system has taken it away, with its sound server for instance.
void revive();

// Whoever mutes "Master" mutes all.
void set_muted(std::string_view bus, bool muted);

double decibels_to_gain(double decibels);

// Mixes the next samples, one channel. The device does it by itself; tests call it to hear what
// plays.
void mix(std::span<float> out);

}  // namespace Audio

}  // namespace kelbrin
