// What frames cost, for counters and reports. Frames are measured only while somebody keeps such
// statistics.
//
//   stats_.emplace(*tree());                         // when the counters show
//   const FrameStats::Reading now = stats_->read();  // twice a second
//   stats_.reset();                                  // when they hide
#pragma once

#include "core/owner.h"

namespace kelbrin {

class Tree;

// Seconds of work in one frame; waiting for the display is none.
struct FrameCosts {
  double fixed_steps = 0;
  double frame_steps = 0;
  double preparing = 0;  // layout, recording and everything else before drawing
  double drawing = 0;    // on the processor
  double all() const { return fixed_steps + frame_steps + preparing + drawing; }
};

class FrameStats : public Owner {
 public:
  explicit FrameStats(Tree& tree);

  struct Reading {
    int frames = 0;
    double seconds = 0;  // that they took, waiting included
    double rate() const { return seconds > 0 ? frames / seconds : 0; }
    FrameCosts mean;
    double worst = 0;  // all work of the slowest frame
  };
  // Since the last reading.
  Reading read();

 private:
  Reading sum_;
};

// Seconds that the graphics card works on a frame of the window, 0 where it does not tell. Measured
// while somebody asks: the first answers are 0.
double card_time();

// Bytes that the program has asked the system's allocator for; 0 where that cannot be told.
double heap_in_use();

}  // namespace kelbrin
