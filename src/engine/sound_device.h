// What plays the mixed samples, one channel. It asks for them whenever it needs some; on desktops
// in a thread of its own.
#pragma once

#include <span>

namespace kelbrin::SoundDevice {

bool open(int rate, void (*mix)(std::span<float>));
void close();
// Opens it anew if the system has taken it away. Nothing happens when there was none.
void revive();
bool is_open();

// Meanwhile nothing is mixed. Needs no device.
struct Hold {
  Hold();
  ~Hold();
  Hold(const Hold&) = delete;
};

}  // namespace kelbrin::SoundDevice
