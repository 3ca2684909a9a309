// Drawing and filling a title bar.
#include "kit/window_header.h"

#include "engine/picture.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {

void draw_ground(Canvas& canvas, Vec2 size) {
  constexpr float RADIUS = 12, LINE = 2;  // the window's own radius, less its edge
  const std::array<float, 4> corners = {RADIUS, RADIUS, 0, 0};
  canvas.box({0, 0, size.x, size.y}, {.fill = Color::rgb(0x17405F),
                                      .fill_below = Color::rgb(0x0C2A42),
                                      .border_color = {1, 1, 1, 0.15f},
                                      .border = {0, LINE, 0, 0},
                                      .radius = corners});
  canvas.rect({0, size.y - 2 * LINE, size.x, LINE}, Chrome::GOLD);
  canvas.rect({0, size.y - LINE, size.x, LINE}, Chrome::PAGE);
}

}  // namespace

WindowHeader::WindowHeader(Text title, const Edges& padding) {
  constexpr float EDGE = 2;  // of the window
  constexpr double CLOSE = 54, INSET = 9;
  margins({EDGE - padding.left, EDGE - padding.top, EDGE - padding.right, 0});
  auto* bar = add<Drawing>(draw_ground);
  bar->least({0, HEIGHT});
  title_ = bar->add(UiKit::label(std::move(title), 30))
               ->font(Font::bold())
               ->align(TextAlign::CENTRE)
               ->ellipsis()
               ->fill({CLOSE + 2 * INSET, 0, CLOSE + 2 * INSET, 4});
  close_ = bar->add(UiKit::close_button());
  close_->look("CloseAction")->least({CLOSE, CLOSE})->pin(RIGHT, {CLOSE, CLOSE}, {-INSET, -2});
}

WindowHeader* WindowHeader::title(Text title) {
  title_->text(std::move(title));
  return this;
}

}  // namespace kelbrin
