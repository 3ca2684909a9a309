#include "shell/quest_strip.h"

#include "engine/animation.h"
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
  section_ = texts->add(UiKit::label({}, 17, UiKit::GOLD))->ellipsis()->shrinks();
  title_ = texts->add(UiKit::label({}, 23, UiKit::TEXT, true))->font(Font::bold())->ellipsis();
  title_->resized.connect(this, &QuestStrip::fit_title);
  count_ = row->add(UiKit::label({}, 22, Chrome::GREEN_BRIGHT))->font(Font::bold());
  claim_ = row->add<Label>("Claim"_t)->look("QuestClaim")->fit_y(Fit::CENTRE);
  claim_->pointer(Pointer::IGNORE)->visible(false);
  UiCover::add(this);
}

void QuestStrip::set_row(const std::optional<QuestBoardRow>& row) {
  id_ = row ? row->id : std::string();
  if (!row) return;
  section_->text(row->section);
  title_->text(row->title);
  count_->text(row->progress)->visible(!row->done);
  look(row->done ? "QuestStripDone" : "HudButton");
  const bool news = row->done && !claim_->visible();
  claim_->visible(row->done);
  fit_title();
  if (news) point_out();
}

// A long name takes the whole height, with smaller letters if need be.
void QuestStrip::fit_title() {
  struct Form {
    int size, lines;
  };
  constexpr Form FORMS[] = {{23, 1}, {21, 2}, {17, 3}};
  const bool done = claim_->visible();
  for (const auto& [size, lines] : FORMS) {
    title_->font_size(size)->most_lines(lines);
    section_->visible(!done && lines == 1);
    const TextLayout text(title_->text().shown(), title_->text_style(),
                          {.width = float(title_->size().x), .wrap = true});
    if (text.line_count() <= size_t(lines)) break;
  }
}

void QuestStrip::point_out() {
  later([this] { claim_->pivot(claim_->size() / 2); });
  animate(claim_)
      .to(scale_of(claim_), 1.14, 0.22, Curve::SINE_IN_OUT)
      .next()
      .to(scale_of(claim_), 1, 0.22, Curve::SINE_IN_OUT)
      .times(4);
}

}  // namespace kelbrin
