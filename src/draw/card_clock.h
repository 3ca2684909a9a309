// How long the graphics card works on frames. It tells some frames later.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace kelbrin {

class CardClock {
 public:
  // Round all drawing of a frame.
  void begin();
  void end();
  // Of the last frames, in seconds; 0 where cards keep no time. Measured while somebody asks: the
  // first answers are 0.
  double seconds();

 private:
  void read();

  std::array<uint32_t, 4> questions_{};  // names of the graphics library, oldest first
  size_t asked_ = 0;                     // of them
  uint32_t context_ = 0;                 // in which they are valid
  int frames_left_ = 0;                  // to measure
  bool able_ = false, running_ = false;
  double seconds_ = 0;
};

}  // namespace kelbrin
