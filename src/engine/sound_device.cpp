/*
 * Plays one channel of float samples through SDL, which calls the mixing function whenever it
 * needs more. The rate and the function given to open() are kept, so that revive() can start again
 * with them after the device has stopped. As long as none can be started, each further call of
 * revive() tries anew. Hold locks the device, so the callback waits until it is gone.
 */
#include "engine/sound_device.h"

#include <string>

#include <SDL.h>

#include "core/log.h"

namespace kelbrin::SoundDevice {

namespace {
SDL_AudioDeviceID device = 0;
int mix_rate = 0;
void (*mix_next)(std::span<float>) = nullptr;
bool lost = false;

bool start() {
  SDL_AudioSpec wanted{};
  wanted.freq = mix_rate;
  wanted.format = AUDIO_F32SYS;
  wanted.channels = 1;
  wanted.samples = 1024;
  wanted.callback = [](void*, Uint8* bytes, int size) {
    mix_next({reinterpret_cast<float*>(bytes), size_t(size) / sizeof(float)});
  };
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
    // No other format is accepted back, so SDL converts if need be and the callback can rely on
    // floats.
    device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
  }
  // SDL opens devices paused.
  if (device) SDL_PauseAudioDevice(device, 0);
  return device != 0;
}

}  // namespace

bool open(int rate, void (*mix)(std::span<float>)) {
  if (device) return true;
  mix_rate = rate;
  mix_next = mix;
  if (start()) return true;
  log_warning("sound", std::string("no device, all is silent: ") + SDL_GetError());
  return false;
}

void close() {
  lost = false;
  if (!device) return;
  SDL_CloseAudioDevice(device);
  device = 0;
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

void revive() {
  if (device && SDL_GetAudioDeviceStatus(device) == SDL_AUDIO_STOPPED) {
    log_warning("sound", "the device is gone, waiting for the next");
    close();
    // Only after close(), which clears it.
    lost = true;
  }
  if (lost && start()) lost = false;
}

bool is_open() {
  return device != 0;
}

Hold::Hold() {
  if (device) SDL_LockAudioDevice(device);
}
Hold::~Hold() {
  if (device) SDL_UnlockAudioDevice(device);
}

}  // namespace kelbrin::SoundDevice
