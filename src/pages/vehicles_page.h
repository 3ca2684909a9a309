// The duel tanks: what each of them can do, and which one the player takes to the arena.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {tank}, or with nothing: the arena tank.
class VehiclesPage : public Page {
 public:
  Text info_text() const override;

 protected:
  void on_ready() override;

 private:
  void fill();
  PageBody* body_;
};

}  // namespace kelbrin
