// A few lines for developers: how fast frames are drawn, what they hold, and how the link does.
// Debug builds only; shown by the developer's switches.
#pragma once

#include <optional>

#include "engine/frame_stats.h"
#include "engine/label.h"

namespace kelbrin {

class LoadCounters : public Label {
 public:
  LoadCounters();
  std::string_view kind() const override { return "LoadCounters"; }

 protected:
  void on_ready() override;
  void on_frame(double seconds) override;

 private:
  void apply_switches();
  void write();
  static std::string frames_line(const FrameStats::Reading& frames);
  static std::string memory_line();
  std::string camera_line() const;
  static std::string link_line(double worst_ping);

  std::optional<FrameStats> stats_;   // while they show
  double time_ = 0, worst_ping_ = 0;  // since the last reading
};

}  // namespace kelbrin
