// The page plays what is mixed here, between two frames (web/sound.js).
#include <vector>

#include <emscripten.h>

#include "core/browser_page.h"
#include "core/log.h"
#include "engine/sound_device.h"

namespace kelbrin::SoundDevice {

namespace {
bool is_open_ = false;
void (*mix_next)(std::span<float>) = nullptr;
}  // namespace

extern "C" EMSCRIPTEN_KEEPALIVE const float* kelbrin_mix(int count) {
  static std::vector<float> samples;
  samples.resize(size_t(count));
  mix_next(samples);
  return samples.data();
}

bool open(int rate, void (*mix)(std::span<float>)) {
  if (is_open_) return true;
  mix_next = mix;
  is_open_ = page_open_sound(rate);
  if (!is_open_) log_warning("sound", "the browser plays none, all is silent");
  return is_open_;
}

void close() {
  if (is_open_) page_close_sound();
  is_open_ = false;
}

void revive() {}  // the page does it by itself

bool is_open() {
  return is_open_;
}

Hold::Hold() {}
Hold::~Hold() {}

}  // namespace kelbrin::SoundDevice
