// The mixer.
#include "engine/audio.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "core/value.h"
#include "engine/sound_device.h"

namespace kelbrin {

// What the mixing thread sees of a player. It is only touched while the device is held.
struct SoundPlayer::Voice {
  SoundRef sound;
  double position = 0;  // in samples
  bool repeat = false;
  double gain = 1, pitch = 1;
  double heard_gain = 0;  // follows the wanted one, so that nothing clicks
  std::string bus;
  SoundRef cut;  // a sound that was stopped fades out within a few milliseconds
  double cut_position = 0, cut_gain = 0;

  void cut_off() {
    if (!sound) return;
    cut = std::exchange(sound, nullptr);
    cut_position = position;
    cut_gain = heard_gain;
  }
};

class Mixer {
 public:
  std::vector<std::weak_ptr<SoundPlayer::Voice>> voices;
  std::vector<std::shared_ptr<SoundPlayer::Voice>> ending;  // their players are gone, they fade out
  std::set<std::string, std::less<>> muted;                 // buses

  static Mixer& get() {
    static Mixer mixer;
    return mixer;
  }

  void mix(std::span<float> out);
  bool hears(std::string_view bus) const {
    return !muted.contains(bus) && !muted.contains("Master");
  }

 private:
  // Adds a sound to the output; answers whether it goes on.
  static bool add(std::span<float> out, const Sound& sound, double& position, double pitch,
                  bool repeat, double gain_from, double gain_to);
};

bool Mixer::add(std::span<float> out, const Sound& sound, double& position, double pitch,
                bool repeat, double gain_from, double gain_to) {
  const std::vector<float>& samples = sound.samples_;
  if (samples.empty()) return false;
  const auto last = ptrdiff_t(samples.size()) - 1;
  const auto length = double(samples.size());
  // Beside an end lies the other end of a loop, or more of the same.
  const auto at = [&](ptrdiff_t i) {
    if (i >= 0 && i <= last) return samples[size_t(i)];
    return samples[size_t(repeat ? modulo(i, last + 1) : std::clamp<ptrdiff_t>(i, 0, last))];
  };
  const double advance = pitch * sound.rate_ / Sound::RATE;
  const double step = (gain_to - gain_from) / double(out.size());
  double gain = gain_from;
  for (float& sample : out) {
    if (position >= length) {
      if (!repeat) return false;
      position = std::fmod(position, length);
    }
    // A smooth curve through four samples: straight lines would make recordings of a low rate dull.
    const auto i = ptrdiff_t(position);
    const auto x = float(position - double(i));
    const float a = at(i - 1), b = at(i), c = at(i + 1), d = at(i + 2);
    const float bend = 2 * (a - b) + 3 * (c - b) + (c - d), twist = (d - a) + 3 * (b - c);
    sample += (b + 0.5f * x * (c - a + x * (bend + x * twist))) * float(gain);
    gain += step;
    position += advance;
  }
  return true;
}

void Mixer::mix(std::span<float> out) {
  std::fill(out.begin(), out.end(), 0.0f);
  // Changes take about 5 ms, whatever the size of the device's blocks.
  constexpr size_t BLOCK = 256;
  for (size_t start = 0; start < out.size(); start += BLOCK) {
    const auto block = out.subspan(start, std::min(BLOCK, out.size() - start));
    for (size_t i = 0; i < voices.size();) {
      const auto voice = voices[i].lock();
      if (!voice) {
        voices[i] = voices.back();
        voices.pop_back();
        continue;
      }
      ++i;
      const double wanted = hears(voice->bus) ? voice->gain : 0;
      if (voice->cut) {
        add(block, *voice->cut, voice->cut_position, voice->pitch, false, voice->cut_gain, 0);
        voice->cut = nullptr;
      }
      if (voice->sound) {
        const bool goes_on = add(block, *voice->sound, voice->position, voice->pitch, voice->repeat,
                                 voice->heard_gain, wanted);
        if (!goes_on) voice->sound = nullptr;
      }
      voice->heard_gain = wanted;
    }
  }
  ending.clear();
  // Loud moments bend instead of breaking.
  for (float& sample : out) {
    const float size = std::abs(sample);
    if (size > 0.8f) sample = std::copysign(0.8f + 0.2f * std::tanh((size - 0.8f) / 0.2f), sample);
  }
}

// ── Players ─────────────────────────────────────────────────────────────────────────────────────

SoundPlayer::SoundPlayer(std::string_view bus) : voice_(std::make_shared<Voice>()) {
  voice_->bus = bus;
  const SoundDevice::Hold hold;
  Mixer::get().voices.push_back(voice_);
}

SoundPlayer::~SoundPlayer() {
  stop();
  const SoundDevice::Hold hold;
  if (SoundDevice::is_open()) Mixer::get().ending.push_back(voice_);
  voice_.reset();
}

void SoundPlayer::play(SoundRef sound, bool repeat, double from_second) {
  const SoundDevice::Hold hold;
  Voice& voice = *voice_;
  voice.cut_off();
  voice.position = sound ? std::max(from_second, 0.0) * sound->rate_ : 0;
  voice.sound = std::move(sound);
  voice.repeat = repeat;
  // The beginning of a recording must not be faded; one that is entered in its middle must.
  voice.heard_gain = from_second > 0 || !Mixer::get().hears(voice.bus) ? 0 : voice.gain;
}

void SoundPlayer::stop() {
  const SoundDevice::Hold hold;
  voice_->cut_off();
}

bool SoundPlayer::playing() const {
  const SoundDevice::Hold hold;
  return voice_->sound != nullptr;
}

void SoundPlayer::set_gain(double factor) {
  const SoundDevice::Hold hold;
  voice_->gain = std::isfinite(factor) ? std::clamp(factor, 0.0, 8.0) : 0;
}

void SoundPlayer::set_pitch(double factor) {
  const SoundDevice::Hold hold;
  voice_->pitch = std::isfinite(factor) ? std::clamp(factor, 0.05, 16.0) : 1;
}

// ── Device and buses ────────────────────────────────────────────────────────────────────────────

namespace Audio {

bool open() {
  return SoundDevice::open(Sound::RATE, [](std::span<float> out) { Mixer::get().mix(out); });
}

void close() {
  SoundDevice::close();
}

void revive() {
  SoundDevice::revive();
}

void set_muted(std::string_view bus, bool muted) {
  const SoundDevice::Hold hold;
  if (muted) {
    Mixer::get().muted.emplace(bus);
  } else {
    Mixer::get().muted.erase(std::string(bus));
  }
}

double decibels_to_gain(double decibels) {
  return std::pow(10.0, decibels / 20);
}

void mix(std::span<float> out) {
  const SoundDevice::Hold hold;
  Mixer::get().mix(out);
}

}  // namespace Audio

}  // namespace kelbrin
