// Lists of things by id: a grid of cards, a column of rows, and what they show while they are empty
// or loading.
//
//   auto* heroes = page->add<CardGrid>(4);
//   heroes->set_items(rows);                       // chooses the first one
//   heroes->picked.connect(this, &HeroesPage::show);
//
// Connect before `set_items` to hear of the first choice too.
#pragma once

#include "core/message_id.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "kit/content_button.h"
#include "kit/spread.h"
#include "kit/ui_items.h"

namespace kelbrin {

class CardGrid : public Spread {
 public:
  // At most so many stand in a line.
  explicit CardGrid(int columns = 4);
  std::string_view kind() const override { return "CardGrid"; }
  // Off: nothing stays chosen, every press is told.
  CardGrid* selects(bool on) { return selects_ = on, this; }
  CardGrid* card_height(int height) { return card_height_ = height, this; }
  CardGrid* cover_art(bool on) { return cover_art_ = on, this; }

  void set_items(const std::vector<TileRow>& rows);
  void select(const std::string& id);
  const std::string& current() const { return current_; }

  Signal<const std::string&> picked;

 private:
  struct Card {
    std::string id;
    ContentButton* button;
  };
  ContentButton* add_card(const TileRow& row);
  std::vector<Card> cards_;
  std::string current_;
  bool selects_ = true, cover_art_ = false;
  int card_height_ = 168;
};

// Rows below each other, in wide views also beside each other.
class RowList : public Column {
 public:
  static constexpr int ROW_TALL_PX = 124;  // of rows with a progress bar

  explicit RowList(double least_width = 480, int most_columns = 2);
  std::string_view kind() const override { return "RowList"; }
  // Off: rows are chosen from and lead nowhere, so they have no arrow.
  RowList* leads_on(bool on) { return leads_on_ = on, this; }
  void set_rows(const std::vector<TileRow>& rows, Text empty_text = "Empty for now"_t);

  Signal<const std::string&> picked;

 private:
  void add_row(const TileRow& row);
  double least_width_;
  int most_columns_;
  bool leads_on_ = true;
  Spread* place_ = nullptr;
};

// Tells that there is nothing, in the middle of the whole page where it lies in a scroll area.
class EmptyState : public Panel {
 public:
  explicit EmptyState(Text text = "Empty for now"_t);
  std::string_view kind() const override { return "EmptyState"; }
  EmptyState* text(Text text);

 protected:
  void on_enter() override;

 private:
  Label* text_;
};

// Faint rows with a gleam running over them, while a list loads.
class LoadingRows : public Column {
 public:
  static constexpr double CYCLE = 1.4;     // seconds of one gleam
  static constexpr double STAGGER = 0.08;  // from one row to the next
  static constexpr Color BONE{1, 1, 1, 0.08f}, GLINT{1, 1, 1, 0.1f};

  explicit LoadingRows(int rows = 5, double row_height = 92, BoxRef row_style = nullptr);
  std::string_view kind() const override { return "LoadingRows"; }

 protected:
  void on_frame(double seconds) override;

 private:
  void draw_row(Canvas& canvas, Vec2 size, int row) const;
  BoxRef row_style_;
  double time_ = 0;
};

namespace UiKit {
// Gives an element the height that its page leaves free.
void take_free_height(Control* element);
}  // namespace UiKit

}  // namespace kelbrin
