#include "engine/sound_device.h"

#include <string>

#include <SDL.h>

#include "core/log.h"

namespace kelbrin::SoundDevice {

namespace {
SDL_AudioDeviceID device = 0;
void (*mix_next)(std::span<float>) = nullptr;
}  // namespace

bool open(int rate, void (*mix)(std::span<float>)) {
  if (device) return true;
  mix_next = mix;
  SDL_AudioSpec wanted{};
  wanted.freq = rate;
  wanted.format = AUDIO_F32SYS;
  wanted.channels = 1;
  wanted.samples = 1024;
  wanted.callback = [](void*, Uint8* bytes, int size) {
    mix_next({reinterpret_cast<float*>(bytes), size_t(size) / sizeof(float)});
  };
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
    device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
  }
  if (!device) {
    log_warning("sound", std::string("no device, all is silent: ") + SDL_GetError());
    return false;
  }
  SDL_PauseAudioDevice(device, 0);
  return true;
}

void close() {
  if (!device) return;
  SDL_CloseAudioDevice(device);
  device = 0;
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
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
