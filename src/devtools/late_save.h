// Writes a file a moment after its last change, and when its owner goes. A drag changes a number
// sixty times a second, and every writing waits for the disk.
#pragma once

#include <functional>

#include "core/failure.h"
#include "core/log.h"
#include "engine/element.h"

namespace kelbrin {

class LateSave : public Element {
 public:
  explicit LateSave(std::function<Failure()> save) : save_(std::move(save)) {}
  std::string_view kind() const override { return "LateSave"; }
  void ask() {
    constexpr double LATER = 0.4;  // seconds
    if (!std::exchange(asked_, true)) after(LATER, [this] { save(); });
  }
  // What was to be written is gone.
  void drop() { asked_ = false; }

 protected:
  void on_leave() override { save(); }

 private:
  void save() {
    if (!std::exchange(asked_, false)) return;
    if (const Failure failure = save_()) log_warning("tune", failure.reason());
  }

  std::function<Failure()> save_;
  bool asked_ = false;
};

}  // namespace kelbrin
