// Composing a chat message.
#include "kit/chat_row.h"

#include "kit/ui_kit.h"

namespace kelbrin {

ChatRow::ChatRow(Side side, const TileRow& face, std::string name, std::string message) {
  constexpr double FACE = 64;
  constexpr std::array<std::string_view, 3> LOOKS = {"ChatBubble", "ChatBubbleMention",
                                                     "ChatBubbleMine"};
  const bool mine = side == Side::MINE;
  gap(UiKit::GAP_TIGHT);
  if (mine) add<Spacer>(Vec2{SIDE_GAP - UiKit::GAP_TIGHT, 0});
  auto tile = std::make_unique<TileIcon>(face, FACE);
  face_ = tile.get();
  tile->cover_art(true)->fit_y(Fit::END);
  if (!mine) add(std::move(tile));

  Column* column = add<Column>()->gap(2)->expand_x();
  if (!name.empty()) {
    name_ = column->add(UiKit::label(std::move(name), 20, NAME))->font(Font::bold())->ellipsis();
    name_->look("PageText");
  }
  bubble_ = column->add<Panel>()->look(LOOKS[static_cast<size_t>(side)]);
  bubble_->pointer(Pointer::PASS)->least({BUBBLE_LEAST, 0})->fit_x(mine ? Fit::END : Fit::BEGIN);
  bubble_->add(UiKit::label(std::move(message), 22, UiKit::TEXT, true))->fit_x(Fit::CENTRE);

  if (mine) {
    add(std::move(tile));
  } else {
    add<Spacer>(Vec2{SIDE_GAP - UiKit::GAP_TIGHT, 0});
  }
}

std::unique_ptr<Control> chat_mark(std::string text) {
  auto mark = std::make_unique<Label>(std::move(text));
  mark->look("ChatTime")->fit_x(Fit::CENTRE);
  return mark;
}

}  // namespace kelbrin
