// Rebuilds what a page shows when its matter has changed, but never under the player's finger: a
// button that is freed between press and release would lose its tap. Nor while a button waits for
// the answer to its press.
//
//   refresh_ = add<Refresh>([this] { fill(); });
//   game.changed.connect(*refresh_, [this](const std::string&) { refresh_->ask(); });
#pragma once

#include <functional>

#include "engine/element.h"

namespace kelbrin {

class Refresh : public Element {
 public:
  explicit Refresh(std::function<void()> rebuild) : rebuild_(std::move(rebuild)) {}
  std::string_view kind() const override { return "Refresh"; }

  // Once at the end of this frame, however often it is asked, or as soon as no pointer is down. A
  // text field that is being edited comes back with text, caret and keys: the new one of the same
  // name, or of the same place among all of them when it has none.
  void ask();
  // What is shown stays as it is from now on.
  void stop() { stopped_ = true; }

 protected:
  void on_frame(double seconds) override;

 private:
  void run();
  std::function<void()> rebuild_;
  bool asked_ = false, stopped_ = false;
};

}  // namespace kelbrin
