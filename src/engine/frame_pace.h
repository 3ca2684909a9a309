// The frames' way through time.
#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

namespace kelbrin {

// How much time each picture stands for. A screen shows its pictures at even distances, but the
// program notices each of them a little early or late; what moves by the measured times trembles.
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

// When the next frame is due while fewer are enough than the display shows. Each stands for the
// same number of the display's pictures: uneven distances stutter more than long ones.
class RestPace {
 public:
  // Both a second; 0 is enough only when every picture of the display is a new one.
  static int pictures_of_display(double display, double enough) {
    constexpr double NEARLY = 0.25;  // displays of "60" show 59.94, and a busy machine misses some
    return enough > 0 ? std::max(1, int(display / enough + NEARLY)) : 1;
  }
  // Seconds that are left of a frame which began at that time.
  double left(double began, double now, double display, double enough) {
    const int pictures = pictures_of_display(display, enough);
    if (pictures == 1) return due_ = 0;  // the display itself holds it up
    // Nobody wakes up at the very moment, and that must not add up.
    const double step = pictures / display, late = began - due_;
    due_ = (late >= 0 && late < step / 4 ? due_ : began) + step;
    return std::max(due_ - now, 0.0);
  }
  // Browsers call for each picture of the display: does the last frame stand for this one, too?
  bool passes(double now, double enough) {
    // A device that misses every other picture needs its rest most: the shorter gaps count.
    constexpr double STEP = 0.00005;  // seconds
    between_ += now - std::exchange(called_, now) < between_ ? -3 * STEP : STEP;
    if (++passed_ < pictures_of_display(1 / between_, enough)) return true;
    passed_ = 0;
    return false;
  }

 private:
  double due_ = 0;
  double called_ = 0, between_ = 1.0 / 60;  // the last time, and seconds from one to the next
  int passed_ = 0;                          // pictures since the last frame
};

}  // namespace kelbrin
