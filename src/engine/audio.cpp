// The mixer.
#include "engine/audio.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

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
  const auto length = double(samples.size());
  if (samples.empty()) return false;
  const double step = (gain_to - gain_from) / double(out.size());
  double gain = gain_from;
  for (float& sample : out) {
    if (position >= length) {
      if (!repeat) return false;
      position = std::fmod(position, length);
    }
    const auto index = size_t(position);
    const size_t next = index + 1 < samples.size() ? index + 1 : repeat ? 0 : index;
    const auto share = float(position - double(index));
    sample += (samples[index] + (samples[next] - samples[index]) * share) * float(gain);
    gain += step;
    position += pitch;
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
  voice.sound = std::move(sound);
  voice.position = std::max(from_second, 0.0) * Sound::RATE;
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
