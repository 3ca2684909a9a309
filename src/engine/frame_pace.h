// How much time each picture stands for. A screen shows its pictures at even distances, but the
// program notices each of them a little early or late; what moves by the measured times trembles.
#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

namespace kelbrin {

class FramePace {
 public:
  // From the time measured since the last frame to the one that this frame is worth. Their sums
  // never differ by more than some ms.
  double even(double measured) {
    constexpr double NOISE = 0.005;  // seconds that frames differ by chance
    constexpr int MEMORY = 40;       // frames
    constexpr double REPAY = 0.04;   // share a frame
    owed_ += measured;
    if (std::abs(measured - usual_) > NOISE) {
      // One that took long; or, the second time, another pace.
      if (std::exchange(odd_, true)) {
        usual_ = measured;
        frames_ = 1;
      }
      return std::exchange(owed_, 0);
    }
    odd_ = false;
    frames_ = std::min(frames_ + 1, MEMORY);
    usual_ += (measured - usual_) / frames_;
    const double given = usual_ + REPAY * (owed_ - usual_);
    owed_ -= given;
    return given;
  }

 private:
  double usual_ = 0;  // length of a frame, over so many
  int frames_ = 1;
  double owed_ = 0;  // measured but not given yet
  bool odd_ = false;
};

}  // namespace kelbrin
