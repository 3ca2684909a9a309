// The pieces that pages are composed of, beyond the single elements of ui_kit.h. All of them add
// themselves to a column and answer what the page goes on with:
//
//   Column* about = head_card(body_->side(), {.title = "Barracks Lv. 11", .aside = in_army});
//   about->add(pair("Training batch"_t, std::to_string(batch), TEXT));
//   Row* gem = item_row(body_->column(), UiItems::tile("speed_1h", 3));
//   gem->add(small_button("Use"_t, GREEN))->on_press(…);
//
// Others with a file of their own: amounts with a slider (amount_row.h), the numbers that decide
// (figures.h), running jobs (timer_bar.h), chat messages (chat_row.h), lists by id (lists.h), tabs
// (selectors.h), cards side by side (spread.h).
#pragma once

#include "kit/ui_items.h"
#include "kit/ui_kit.h"

namespace kelbrin::UiKit {

// What a card is about. Everything may be left out.
struct CardHead {
  Text title = {};
  Text aside = {};  // at the right end of the title's line
  Color aside_color = GOLD;
  Text about = {};                        // wraps below the title
  std::unique_ptr<Control> picture = {};  // left of all texts, the rows below included
};
// Begins a card and answers its column, for the rows below.
Column* head_card(Element* container, CardHead head);

// A heading with a card below it. A dot on it tells that something in there can be taken now.
Column* section(Element* container, Text title, bool dot = false);

// What a page is about, large and on a pool of light.
std::unique_ptr<Container> stage(std::unique_ptr<Control> shown, double height);

// The title's line by itself.
std::unique_ptr<PairRow> title_row(Text title, Text aside = {}, const Color& aside_color = GOLD,
                                   int size = 26);

// A card with a tile, title and note of that item, and room at the end: add buttons to the row.
Row* item_row(Element* container, const TileRow& item, const Color& note_color = DIM);
// For the ends of rows: as high as a text field.
std::unique_ptr<Button> small_button(Text text, std::string_view role = DARK);
// The same with a picture in place of the text.
std::unique_ptr<Button> icon_button(std::string_view icon, std::string_view role = DARK);

// A condition that is met or not; an unmet one has room for a button that leads there.
std::unique_ptr<Row> requirement(bool met, Text text);
// Why something cannot be done now, or what else to know, in the middle of the page.
std::unique_ptr<Label> remark(Text text, const Color& color = LACK);

}  // namespace kelbrin::UiKit
