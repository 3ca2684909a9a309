#include "shell/chat_bar.h"

#include <utility>

#include "draw/text_layout.h"
#include "engine/containers.h"
#include "kit/chat_row.h"
#include "kit/popups.h"
#include "kit/ui_kit.h"
#include "shell/client.h"

namespace kelbrin {

ChatBar::ChatBar() {
  constexpr double ICON = 46;
  look("HudButton");
  icon_ = add(UiKit::icon(Texture::load("ui/hud_icons/chat.png"), ICON));
  icon_->pin(LEFT, {ICON, ICON}, {10, 0});
  Control* room = add<Control>()->fill({66, 6, 14, 8})->clips(true);  // long names end here
  room->pointer(Pointer::IGNORE);
  Column* column = room->add<Column>()->gap(0)->align(Fit::CENTRE)->fill();
  for (Line& line : lines_) {
    Row* row = column->add<Row>()->gap(6);
    row->pointer(Pointer::IGNORE);
    line = {row, row->add(UiKit::label({}, 19, ChatRow::NAME)), row->add(UiKit::label({}, 19))};
    line.head->font(Font::bold());
    line.text->ellipsis()->expand_x();
  }
  room->resized.connect(this, &ChatBar::refresh);
  UiCover::add(this);
}

void ChatBar::refresh() {
  constexpr double LEAST_TEXT = 110;
  std::vector<ChatBoard::BarLine> latest = Client::get().chat_board.latest(2);
  // Where nothing could be read beside the name, the newest text stands below it.
  const ChatBoard::BarLine newest = latest.back();
  const double name = text_size(newest.head, lines_[0].head->text_style()).x;
  if (name + LEAST_TEXT > lines_[0].row->size().x) latest = {{newest.head, {}}, {{}, newest.text}};
  const bool alone = latest.size() == 1;
  if (std::exchange(alone_, alone) != alone) lines_[0].text->wrap(alone)->most_lines(alone ? 2 : 1);
  for (size_t i = 0; i < 2; ++i) {
    const Line& line = lines_[i];
    line.row->visible(i < latest.size());
    if (i >= latest.size()) continue;
    line.head->text(latest[i].head)->visible(!latest[i].head.empty());
    line.text->text(latest[i].text);
  }
}

}  // namespace kelbrin
