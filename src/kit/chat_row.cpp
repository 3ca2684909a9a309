// Composing a chat message.
#include "kit/chat_row.h"

#include "kit/ui_kit.h"

namespace kelbrin {

// Lays out one message as a row of face, column and free space, mirrored for the player's own. The
// column holds the bubble, with the name above it or, in a low view, inside its text. Face and
// name are created early and moved to their place later, so plain pointers to them are kept before
// each move.
ChatRow::ChatRow(Side side, const TileRow& face, std::string name, std::string message, bool low) {
  constexpr double FACE = 64, LOW_FACE = 48, NAME_GAP = 8;
  constexpr std::array<std::string_view, 3> LOOKS = {"ChatBubble", "ChatBubbleMention",
                                                     "ChatBubbleMine"};
  const bool mine = side == Side::MINE;
  if (!mine) author_ = face.id;
  gap(UiKit::GAP_TIGHT);
  // Short lines are easier to read, and a low view is wide.
  const Vec2 beside{(low ? 2 * SIDE_GAP : SIDE_GAP) - UiKit::GAP_TIGHT, 0};
  // The row's own gap comes on top of this spacer, which is why beside is smaller by that much.
  if (mine) add<Spacer>(beside);
  auto tile = std::make_unique<TileIcon>(face, low ? LOW_FACE : FACE);
  face_ = tile.get();
  tile->cover_art(true)->fit_y(Fit::END);
  if (!mine) add(std::move(tile));

  Column* column = add<Column>()->gap(2)->expand_x();
  auto written = name.empty() ? nullptr : UiKit::label(std::move(name), low ? 22 : 20, NAME);
  if (written) name_ = written->font(Font::bold());
  if (written && !low) column->add(std::move(written))->ellipsis()->look("PageText");
  // LOOKS is indexed by Side, so both must keep the same order.
  bubble_ = column->add<Panel>()->look(LOOKS[static_cast<size_t>(side)]);
  bubble_->pointer(Pointer::PASS)->fit_x(mine ? Fit::END : Fit::BEGIN);
  if (!low) bubble_->least({BUBBLE_LEAST, 0});
  Label* text = bubble_->add(UiKit::label(std::move(message), 22, UiKit::TEXT, true));
  text->fit_x(Fit::CENTRE);
  // Still set just in a low view with a name, as the column took it otherwise. The indent keeps
  // the first words clear of the name laid over them.
  if (written) text->indent(name_->least_width() + NAME_GAP)->add(std::move(written));

  if (mine) {
    add(std::move(tile));
  } else {
    add<Spacer>(beside);
  }
}

std::unique_ptr<Label> chat_mark(std::string text) {
  auto mark = std::make_unique<Label>(std::move(text));
  mark->look("ChatTime")->fit_x(Fit::CENTRE);
  return mark;
}

}  // namespace kelbrin
