// The standard elements that every screen is composed of. A factory answers a new element; `add`
// puts it in place and hands it on, so that a page reads like its description:
//
//   using namespace UiKit;
//   Column* about = card(page);
//   about->add(section_title("Barracks"_t));
//   about->add(pair("Training batch"_t, std::to_string(batch)));
//   about->add(button("Train"_t, LIGHT))->on_press([this] { train(); });
//
// What only shows something lets the pointer through. Touch sizes, glass and page notes come by
// themselves (ui_rules.h).
#pragma once

#include <memory>
#include <vector>

#include "core/record.h"
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/picture.h"
#include "engine/range.h"
#include "engine/scroll_area.h"
#include "game/amounts.h"
#include "kit/pair_row.h"
#include "kit/tokens.h"

namespace kelbrin {

class GameCore;
class TileGrid;

namespace UiKit {

inline constexpr std::string_view CLOSE_ICON = "ui/icons/close.svg";
inline constexpr std::string_view TAB_ARROW = "ui/skin/tab_arrow.png";
inline constexpr double TAB_ARROW_EDGE = 14;  // so much of the arrow covers its tab

// ── Texts ───────────────────────────────────────────────────────────────────────────────────────
std::unique_ptr<Label> label(Text text, int size = 22, const Color& color = TEXT,
                             bool wrap = false);
std::unique_ptr<Plate> heading(Text text);  // a ribbon across the page
std::unique_ptr<Column> section_title(Text text);
std::unique_ptr<PairRow> pair(Text key, Text value, const Color& value_color = GOLD, int size = 22);
std::string stars(int count, int total = 5);  // "★★★☆☆"

// ── Containers ──────────────────────────────────────────────────────────────────────────────────
std::unique_ptr<Row> row(double gap = GAP);
std::unique_ptr<Spacer> spacer();  // takes the free width
// These two add a panel to the container and answer the column inside.
Column* card(Element* container, double gap = GAP);
Column* list(Element* container);  // buttons in it become its rows

struct PairItem {
  Text key, value;
  Color color = TEXT;
};
// Fills a column with a ruled grid of keys and values, two pairs a line.
void pair_grid(Column* column, const std::vector<PairItem>& items);

// ── Buttons ─────────────────────────────────────────────────────────────────────────────────────
// A second line says how long it takes: add(button("Upgrade"_t, RED))->note("2 h 40 m").
std::unique_ptr<Button> button(Text text, std::string_view role = DARK, Vec2 least = {0, BUTTON_H},
                               int font_size = 26);
std::unique_ptr<Link> link(Text text);
std::unique_ptr<Button> close_button();
// One of several with a picture above the caption; `on` marks the chosen one.
std::unique_ptr<Button> pic_button(Text text, TextureRef picture, bool on = false,
                                   Vec2 least = {0, 120}, int font_size = 26);
// Wide entries with picture, title, note and an optional badge (0: none, below 0: a plain dot).
std::unique_ptr<Button> wide_tile(TextureRef picture, Text title, Text note = {},
                                  double height = 104, int badge = 0);
std::unique_ptr<Button> list_button(TextureRef picture, Text title, Text note = {}, int badge = 0);
// Hangs the arrow of a chosen tab below it, or takes it away.
void tab_arrow(Control* tab, bool on = true);

// ── Pictures, bars, items ───────────────────────────────────────────────────────────────────────
std::unique_ptr<Picture> icon(TextureRef picture, double size);
inline constexpr double BAR_H = 34;
std::unique_ptr<ProgressBar> progress(double value, double greatest, Text caption,
                                      double height = BAR_H);
// Makes any bar look like that one, and answers its caption.
Label* dress_bar(ProgressBar& bar, double greatest, Text caption, double height = BAR_H);
// The resources of a price with the player's stock against each.
std::unique_ptr<Flow> cost(const GameCore& core, const ResourceCost& price, int size = 22);
// Item tiles of a bundle, in a grid or in lines.
std::unique_ptr<TileGrid> tiles(const RewardBundle& bundle, double size = 84);
std::unique_ptr<Flow> tiles_flow(const View<>& bundle, double size = 84);
// What a page or list without content shows.
std::unique_ptr<Control> empty(Text text);

// ── Badges ──────────────────────────────────────────────────────────────────────────────────────
// In the top right corner of its parent: a number ("99+" from 100 on), or a plain dot for 0 or
// less.
std::unique_ptr<Panel> badge_dot(int count);
// Puts a dot of that size on the corner of what a button's icon really shows.
void place_at_icon(const Button& button, Control* dot, double size);
// That corner, in the button's coordinates; the button's own when it has no icon.
Vec2 icon_corner(const Button& button);
// The part of a picture that is not transparent, in shares of its size; looked up once a picture.
Rect icon_drawn_part(const TextureRef& picture);

// ── Taps on things drawn by hand; call them with every event of the element ─────────────────────
// A release near its press.
bool tapped(const InputEvent& event);
// A release on the control after a press on it, however far it went. Consumes the left button, and
// darkens the control while it is held.
bool released_on(InputEvent& event, Control* control);

}  // namespace UiKit
}  // namespace kelbrin
