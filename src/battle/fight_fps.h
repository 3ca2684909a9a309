// Tells a developer's host at the end of a duel how smoothly it ran on this device. Draws nothing.
#pragma once

#include <string>

#include "engine/element.h"

namespace kelbrin {

class FightFps : public Element {
 public:
  static constexpr double SKIPPED = 2;  // seconds: the field is still warming up
  static constexpr double LEAST = 5;    // shorter fights are not reported

  explicit FightFps(std::string host);
  std::string_view kind() const override { return "FightFps"; }

  // Once; the report travels on when the duel is left.
  void finish(std::string_view why);

 protected:
  void on_frame(double seconds) override;

 private:
  struct Frames {
    int count = 0;
    double seconds = 0;
    void add(double frame) {
      ++count;
      seconds += frame;
    }
    double rate() const { return seconds > 0 ? count / seconds : 0; }
  };

  std::string host_;
  double skip_ = SKIPPED;
  Frames all_, window_;  // the window is one second long
  double worst_ = 0;     // frames a second of the slowest window
  bool sent_ = false;
};

}  // namespace kelbrin
