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

// A short mono recording, decoded when it is loaded.
class Sound {
 public:
  static constexpr int RATE = 44100;

  // Loaded once and shared. A damaged or missing file gives null, is logged once and remembered.
  static std::shared_ptr<const Sound> load(std::string_view path);
  static std::shared_ptr<const Sound> from_wav(std::span<const uint8_t> file,
                                               std::string* error = nullptr);
  static std::shared_ptr<const Sound> from_samples(std::vector<float> samples);

  double length() const { return double(samples_.size()) / RATE; }

 private:
  friend class Mixer;
  std::vector<float> samples_;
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

// Whoever mutes "Master" mutes all.
void set_muted(std::string_view bus, bool muted);

double decibels_to_gain(double decibels);

// Mixes the next samples, one channel. The device does it by itself; tests call it to hear what
// plays.
void mix(std::span<float> out);

}  // namespace Audio

}  // namespace kelbrin
