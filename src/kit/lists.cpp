// Cards, rows, and what stands in their place.
#include "kit/lists.h"

#include <algorithm>
#include <cmath>

#include "engine/picture.h"
#include "engine/tree.h"
#include "kit/spread.h"
#include "kit/tiles.h"
#include "kit/ui_kit.h"
#include "kit/view_shape.h"

namespace kelbrin {

// ── Cards ───────────────────────────────────────────────────────────────────────────────────────

CardGrid::CardGrid(int columns) : Spread(0, columns, UiKit::GAP_LIST) {
  look("UiGridList");
}

void CardGrid::set_items(const std::vector<TileRow>& rows) {
  clear();
  cards_.clear();
  current_.clear();
  for (const TileRow& row : rows) {
    ContentButton* card = add_card(row);
    if (!row.spacer) cards_.push_back({row.id, card});
  }
  if (selects_ && !rows.empty() && !rows.front().spacer) select(rows.front().id);
}

ContentButton* CardGrid::add_card(const TileRow& row) {
  // What the box and the lines of text leave of the height.
  constexpr double FRAME = 24, TITLE = 30, NOTE = 22, LEAST_TILE = 56;
  const double side = std::max(card_height_ - FRAME - TITLE - NOTE, LEAST_TILE);

  auto* card = add<ContentButton>(true)->look("Card")->expand_x();
  card->least({0, static_cast<double>(card_height_)});
  if (row.spacer) return card->disabled(true), card->opacity(0)->pointer(Pointer::IGNORE);

  card->content()->set_gap(4);
  auto* tile = card->content()->add<TileIcon>(row, side)->cover_art(cover_art_);
  tile->fit_x(Fit::CENTRE);
  if (row.locked) tile->tint({0.5f, 0.52f, 0.58f});
  card->content()
      ->add(UiKit::label(row.title, 19, UiKit::TEXT, true))
      ->font(Font::bold())
      ->align(TextAlign::CENTRE)
      ->most_lines(2)
      ->ellipsis();
  if (!row.note.empty()) {
    card->content()
        ->add(UiKit::label(row.note, 17, row.note_color, true))
        ->align(TextAlign::CENTRE)
        ->most_lines(2)
        ->ellipsis();
  }
  return card->on_press(row.id, [this](const auto& id) { select(id); });
}

void CardGrid::select(const std::string& id) {
  const std::string chosen = id;  // the caller's may belong to a card that a receiver frees
  if (std::ranges::find(cards_, chosen, &Card::id) == cards_.end()) return;
  if (selects_) {
    if (chosen == current_) return;
    current_ = chosen;
    for (const Card& card : cards_) card.button->look(card.id == chosen ? "CardOn" : "Card");
  }
  picked(chosen);
}

// ── Rows ────────────────────────────────────────────────────────────────────────────────────────

RowList::RowList(double least_width, int most_columns)
    : least_width_(least_width), most_columns_(most_columns) {}

void RowList::set_rows(const std::vector<TileRow>& rows, Text empty_text) {
  constexpr double APART = 8;
  clear();
  if (rows.empty()) {
    add<EmptyState>(std::move(empty_text));
    return;
  }
  place_ = add<Spread>(least_width_, most_columns_, APART);
  for (const TileRow& row : rows) add_row(row);
}

void RowList::add_row(const TileRow& row) {
  constexpr double TILE = 68, LOW_TILE = 52, BAR = 24;
  const bool low = in_tree() && is_low(tree()->view_size());
  const auto pick = [this](const auto& id) { picked(id); };
  auto* button = place_->add<ContentButton>()->look("Card")->on_press(row.id, pick);
  button->least({0, row.progress ? static_cast<double>(ROW_TALL_PX) : 0});
  Strip* line = button->content();
  line->set_gap(16);
  line->add<TileIcon>(row, low ? LOW_TILE : TILE)->fit_y(Fit::CENTRE);

  Column* texts = line->add<Column>()->gap(2)->align(Fit::CENTRE)->expand_x();
  texts->add(UiKit::label(row.title, 22, UiKit::TEXT, true))->font(Font::bold());
  if (!row.note.empty()) texts->add(UiKit::label(row.note, 18, UiKit::DIM, true));
  if (row.progress) {
    const double goal = std::max(row.progress->goal, 1.0);
    texts->add<Spacer>(Vec2{0, 4});
    texts->add(UiKit::progress(row.progress->value, goal, {}, BAR));
  }

  if (row.unread) {
    line->add<Plate>()
        ->look("NoticeDot")
        ->least({18, 18})
        ->pointer(Pointer::IGNORE)
        ->fit_y(Fit::CENTRE);
  }
  if (!row.value.empty()) line->add(UiKit::label(row.value, 22, UiKit::GOLD))->font(Font::bold());
  if (!row.action.empty()) {
    line->add(UiKit::button(row.action, UiKit::LIGHT, {0, 56}, 22))
        ->on_press(row.id, pick)
        ->fit_y(Fit::CENTRE);
  }
  if (leads_on_ && row.value.empty() && row.action.empty())
    line->add(UiKit::label("›", 36, UiKit::DIM));
}

// ── Nothing ─────────────────────────────────────────────────────────────────────────────────────

EmptyState::EmptyState(Text text) {
  constexpr double EMBLEM = 150;
  constexpr Color FAINT{0.5f, 0.62f, 0.75f, 0.3f};
  look("EmptyPanel");
  Column* column = add<Column>()->gap(UiKit::GAP)->align(Fit::CENTRE);
  column->add(UiKit::icon(Texture::load("ui/emblem/storm_gear.png"), EMBLEM))
      ->tint(FAINT)
      ->fit_x(Fit::CENTRE);
  text_ = column->add(UiKit::label(std::move(text), 24, UiKit::DIM, true));
  text_->align(TextAlign::CENTRE);
}

EmptyState* EmptyState::text(Text text) {
  text_->text(std::move(text));
  return this;
}

void EmptyState::on_enter() {
  UiKit::take_free_height(this);
}

void UiKit::take_free_height(Control* element) {
  element->later([element] {
    if (!element->above<ScrollArea>()) return;
    for (Element* e = element; e && !e->is(Kind::SCROLL_AREA); e = e->parent()) {
      if (e->is(Kind::CONTROL)) static_cast<Control*>(e)->expand_y()->fit_y(Fit::FILL);
    }
  });
}

std::unique_ptr<Control> UiKit::empty(Text text) {
  return std::make_unique<EmptyState>(std::move(text));
}

// ── Loading ─────────────────────────────────────────────────────────────────────────────────────

LoadingRows::LoadingRows(int rows, double row_height, BoxRef row_style)
    : row_style_(std::move(row_style)) {
  gap(8);
  pointer(Pointer::IGNORE);
  frame_steps(true);
  steps_when_seen(true);
  for (int i = 0; i < rows; ++i) {
    add<Drawing>([this, i](Canvas& canvas, Vec2 size) {
      draw_row(canvas, size, i);
    })->least({0, row_height});
  }
}

void LoadingRows::on_frame(double seconds) {
  time_ = std::fmod(time_ + seconds, 10 * CYCLE);
  for (Element* row : children()) row->redraw();
}

void LoadingRows::draw_row(Canvas& canvas, Vec2 size, int row) const {
  const double w = size.x, h = size.y, middle = h / 2;
  if (row_style_) row_style_->draw(canvas, {0, 0, w, h}, *this);
  const BoxLook bone{.fill = BONE, .radius = {10, 10, 10, 10}};
  canvas.box({26, middle - 16, 40, 32}, bone);         // picture
  canvas.box({108, middle - 22, 0.36 * w, 20}, bone);  // title
  canvas.box({108, middle + 8, 0.22 * w, 14}, bone);   // note
  canvas.box({w - 128, middle - 14, 96, 28}, bone);    // value or button

  // The gleam leans to the right: two halves, from clear to light and back.
  double phase = std::fmod(time_ - row * STAGGER, CYCLE) / CYCLE;
  if (phase < 0) phase += 1;
  const double band = 0.22 * w, lean = 0.35 * h, left = -2 * band + phase * (w + 3 * band);
  const Color clear = GLINT.with_opacity(0);
  for (int half = 0; half < 2; ++half) {
    const double a = left + half * band, b = a + band;
    if (b + lean <= 0 || a >= w) continue;
    const auto at = [w](double x, double y) { return Vec2{std::clamp(x, 0.0, w), y}; };
    const Color& from = half == 0 ? clear : GLINT;
    const Color& to = half == 0 ? GLINT : clear;
    canvas.quad({at(a + lean, 0), at(b + lean, 0), at(b, h), at(a, h)}, {from, to, to, from});
  }
}

}  // namespace kelbrin
