// The time that all games of a server live in. It follows the machine's clock but never jumps and
// never goes back: a clock that is set wrong, and right again later, costs nobody anything.
#pragma once

namespace kelbrin {

class ServerClock {
 public:
  // How much faster or slower it runs until it has met the machine's clock.
  static constexpr double LEAN = 0.1;

  // Begins now, but not before the latest moment that the games have already seen.
  void start(double latest_seen);
  // Seconds since 1970.
  double time();

 private:
  double time_ = 0, read_at_ = 0;
};

}  // namespace kelbrin
