// Filling a title bar.
#include "kit/window_header.h"

#include "kit/ui_kit.h"

namespace kelbrin {

// Lays a title and a close button on one bar, whose negative margins cancel the window's padding
// up to its edge: a padding of 20 gives a margin of -18.
WindowHeader::WindowHeader(Text title, const Edges& padding) {
  constexpr float EDGE = 2;  // of the window
  constexpr double CLOSE = 54, INSET = 9;
  margins({EDGE - padding.left, EDGE - padding.top, EDGE - padding.right, 0});
  Plate* bar = add<Plate>()->look("PageHeader")->pointer(Pointer::IGNORE)->least({0, HEIGHT});
  // Both sides keep 72 free, so the title stays centred and clear of the button.
  title_ = bar->add(UiKit::label(std::move(title), 30))
               ->font(Font::bold())
               ->align(TextAlign::CENTRE)
               ->ellipsis()
               ->shrinks()
               ->fill({CLOSE + 2 * INSET, 0, CLOSE + 2 * INSET, 4});
  close_ = bar->add(UiKit::close_button());
  close_->look("CloseAction")->least({CLOSE, CLOSE})->pin(RIGHT, {CLOSE, CLOSE}, {-INSET, -2});
}

WindowHeader* WindowHeader::title(Text title) {
  title_->text(std::move(title));
  return this;
}

}  // namespace kelbrin
