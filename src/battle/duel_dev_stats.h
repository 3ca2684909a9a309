// For developers: what a duel's frames cost, and what each part of the picture costs when it is
// switched off for a moment (F9, results go to the log).
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/frame_stats.h"
#include "engine/label.h"

namespace kelbrin {

class DuelDevStats : public Label {
 public:
  // Shown now: only then are the steps below timed.
  static inline bool on = false;

  // Adds the time until its end to a step of the duel's screen.
  class Step {
   public:
    explicit Step(const char* name);
    ~Step();
    Step(const Step&) = delete;

   private:
    const char* name_;
    double began_;
  };

  explicit DuelDevStats(Element& field);
  std::string_view kind() const override { return "DuelDevStats"; }

 protected:
  void on_ready() override;
  void on_leave() override { on = false; }
  void on_frame(double seconds) override;
  void on_unhandled_input(InputEvent& event) override;

 private:
  // Named parts of the picture.
  struct Part {
    std::string name;
    std::vector<Weak<Element>> elements;
  };
  struct Cost {
    double frame = 0;  // ms
    int calls = 0;
  };
  void apply_switches();
  void write();
  std::vector<Part> parts();
  static Task<Cost> measure();
  Task<> sweep();

  Element& field_;
  std::optional<FrameStats> stats_;
  FrameCosts longest_;
  double seconds_ = 0;  // since the text was written last
  bool sweeping_ = false;
};

}  // namespace kelbrin
