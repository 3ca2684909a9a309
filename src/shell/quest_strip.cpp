#include "shell/quest_strip.h"

#include "engine/containers.h"
#include "kit/popups.h"
#include "kit/ui_kit.h"
#include "shell/quest_board.h"

namespace kelbrin {

QuestStrip::QuestStrip() {
  constexpr double LIST = 54;
  look("HudButton")->name("QuestStrip")->on_press([this] { activated(id_); });
  Row* row = add<Row>()->gap(12)->fill({8, 0, 16, 2});
  row->pointer(Pointer::IGNORE);
  list_ = row->add<Button>()->look("QuestList")->name("QuestList")->least({LIST, LIST});
  list_->icon(Texture::load("ui/hud_icons_mono/quests.png"))
      ->icon_side(Button::Icon::MIDDLE)
      ->icon_fits()
      ->fit_y(Fit::CENTRE)
      ->on_press([this] { list_pressed(); });
  Column* texts = row->add<Column>()->gap(0)->align(Fit::CENTRE)->expand_x();
  texts->pointer(Pointer::IGNORE);
  section_ = texts->add(UiKit::label({}, 17, UiKit::GOLD))->ellipsis();
  title_ = texts->add(UiKit::label({}, 23))->font(Font::bold())->ellipsis();
  count_ = row->add(UiKit::label({}, 22, Chrome::GREEN_BRIGHT))->font(Font::bold());
  UiCover::add(this);
}

void QuestStrip::set_row(const std::optional<QuestBoardRow>& row) {
  id_ = row ? row->id : std::string();
  if (!row) return;
  section_->text(row->section);
  title_->text(row->title);
  count_->text(row->progress)->visible(!row->done);
  look(row->done ? "QuestStripDone" : "HudButton");
}

}  // namespace kelbrin
