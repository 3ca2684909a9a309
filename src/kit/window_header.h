// The title bar of a window: it reaches over the window's padding to its edges.
#pragma once

#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"

namespace kelbrin {

class WindowHeader : public Margins {
 public:
  static constexpr double HEIGHT = 72;

  // `padding` is that of the window around it.
  explicit WindowHeader(Text title = {}, const Edges& padding = {});
  std::string_view kind() const override { return "WindowHeader"; }
  WindowHeader* title(Text title);
  Button* close_button() const { return close_; }

 private:
  Label* title_;
  Button* close_;
};

}  // namespace kelbrin
