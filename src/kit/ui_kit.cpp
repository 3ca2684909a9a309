// How the standard elements are made.
#include "kit/ui_kit.h"

#include <optional>
#include <unordered_map>

#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/time_text.h"
#include "kit/content_button.h"
#include "kit/page_room.h"

namespace kelbrin::UiKit {

namespace {

// Titles and numbers; captions are regular and dimmer.
std::unique_ptr<Label> bold(Text text, int size, const Color& color = TEXT) {
  auto made = std::make_unique<Label>(std::move(text), size, color);
  made->font(Font::bold());
  return made;
}

}  // namespace

// ── Texts ───────────────────────────────────────────────────────────────────────────────────────

std::unique_ptr<Label> label(Text text, int size, const Color& color, bool wrap) {
  auto made = std::make_unique<Label>(std::move(text), size, color);
  if (wrap) made->wrap();
  return made;
}

std::unique_ptr<Plate> heading(Text text) {
  auto bar = std::make_unique<Plate>();
  bar->look("HeadingRule")->pointer(Pointer::IGNORE);
  bar->add(bold(std::move(text), 23))->align(TextAlign::CENTRE)->fill();
  return bar;
}

std::unique_ptr<Column> section_title(Text text) {
  auto column = std::make_unique<Column>();
  column->gap(6);
  column->add<Label>(std::move(text))->look("SectionTitle");
  column->add<Plate>()->look("SectionRule")->pointer(Pointer::IGNORE);
  return column;
}

std::unique_ptr<PairRow> pair(Text key, Text value, const Color& value_color, int size) {
  return std::make_unique<PairRow>(label(std::move(key), size, DIM),
                                   bold(std::move(value), size, value_color));
}

std::string stars(int count, int total) {
  std::string text;
  for (int i = 0; i < total; ++i) text += i < count ? "★" : "☆";
  return text;
}

// ── Containers ──────────────────────────────────────────────────────────────────────────────────

std::unique_ptr<Row> row(double gap) {
  auto row = std::make_unique<Row>();
  row->gap(gap);
  return row;
}

std::unique_ptr<Spacer> spacer() {
  auto spacer = std::make_unique<Spacer>();
  spacer->expand_y(0);
  return spacer;
}

Column* card(Element* container, double gap) {
  Panel* panel = container->add<Panel>()->look("CardPanel")->pointer(Pointer::PASS)->expand_x();
  Column* column = panel->add<Margins>()->look(CARD_ROOM)->add<Column>();
  // The kit's own gaps follow the shape of the view.
  return gap == GAP         ? column->look(BLOCKS)
         : gap == GAP_TIGHT ? column->look(LINES)
                            : column->gap(gap);
}

Column* list(Element* container) {
  Panel* panel = container->add<Panel>()->look("CardPanel")->pointer(Pointer::PASS);
  Column* column = panel->add<Column>()->look("UiList");
  column->children_changed.connect(*column, [column] {
    Control* last = nullptr;
    for (Element* child : column->children()) {
      if (!child->is(Kind::BUTTON)) continue;
      if (last) last->look("ListRow");
      last = static_cast<Control*>(child);
    }
    if (last) last->look("ListRowLast");
  });
  return column;
}

void pair_grid(Column* column, const std::vector<PairItem>& items) {
  constexpr size_t PAIRS = 2;
  column->gap(GAP_TIGHT);
  for (size_t first = 0; first < items.size(); first += PAIRS) {
    if (first > 0) column->add<Plate>()->look("RowRule")->pointer(Pointer::IGNORE);
    Row* line = column->add<Row>()->gap(GAP_TIGHT);
    for (size_t i = first; i < first + PAIRS; ++i) {
      if (i > first) line->add<Plate>()->look("RowRuleV")->pointer(Pointer::IGNORE);
      // Cells behind the last item stay empty, so that all lines have the same columns.
      const PairItem item = i < items.size() ? items[i] : PairItem();
      line->add(pair(item.key, item.value, item.color, 20))->expand_x();
    }
  }
}

// ── Buttons ─────────────────────────────────────────────────────────────────────────────────────

std::unique_ptr<Button> button(Text text, std::string_view role, Vec2 least, int font_size) {
  auto button = std::make_unique<Button>(std::move(text));
  button->look(role)->least({least.x, std::max<double>(least.y, TOUCH)})->font_size(font_size);
  return button;
}

std::unique_ptr<Link> link(Text text) {
  auto link = std::make_unique<Link>(std::move(text));
  link->look("LinkGold")->least({0, TOUCH})->fit_x(Fit::CENTRE);
  return link;
}

std::unique_ptr<Button> close_button() {
  auto button = std::make_unique<Button>();
  button->look("HeaderAction")
      ->icon(Texture::load(CLOSE_ICON))
      ->icon_side(Button::Icon::MIDDLE)
      ->icon_fits()
      ->own("icon_max_width", 30)
      ->least({64, 64});
  return button;
}

std::unique_ptr<Button> pic_button(Text text, TextureRef picture, bool on, Vec2 least,
                                   int font_size) {
  auto made = button(std::move(text), on ? LIGHT : NAVY, least, font_size);
  if (!picture) return made;
  made->look(on ? "ButtonSwitchPic" : "ButtonNavyPic")
      ->icon(std::move(picture))
      ->icon_side(Button::Icon::ABOVE)
      ->icon_fits();
  return made;
}

namespace {

Vec2 badge_size(int count) {
  return count > 0 ? Vec2{38, 32} : Vec2{20, 20};
}

// What wide buttons have in common: a picture, two texts, and room behind them.
struct WideParts {
  double height;
  float left, right;
  double icon;
  int title_size, note_size;
  Color note_color;
};

std::unique_ptr<Button> wide_button(const WideParts& parts, TextureRef picture, Text title,
                                    Text note, int badge, const char* arrow) {
  constexpr float ABOVE = 8, BELOW = 10;  // where texts take more lines than usual
  auto made = std::make_unique<ContentButton>();
  made->padding({parts.left, ABOVE, parts.right, BELOW})->look(DARK)->least({0, parts.height});
  Strip* row = made->content();
  row->set_gap(14);
  if (picture) row->add(icon(std::move(picture), parts.icon))->fit_y(Fit::CENTRE);
  Column* texts = row->add<Column>()->gap(0)->align(Fit::CENTRE)->expand_x();
  texts->least({TITLE_WIDTH, 0});
  texts->add(bold(std::move(title), parts.title_size))->wrap();
  if (!note.empty())
    texts->add(label(std::move(note), parts.note_size, parts.note_color, true))->name("Note");
  if (badge != 0 && *arrow) {  // in the corner it would lie on the arrow
    row->add(badge_dot(badge))->laid_out(true)->least(badge_size(badge))->fit_y(Fit::CENTRE);
  } else if (badge != 0) {
    made->add(badge_dot(badge));
  }
  if (*arrow) row->add(label(arrow, 34, DIM))->fit_y(Fit::CENTRE);
  return made;
}

}  // namespace

std::unique_ptr<Button> wide_tile(TextureRef picture, Text title, Text note, double height,
                                  int badge) {
  const WideParts parts{.height = height,
                        .left = 18,
                        .right = 12,
                        .icon = std::floor(height * 0.6),
                        .title_size = 22,
                        .note_size = 17,
                        .note_color = GOLD};
  auto made = wide_button(parts, std::move(picture), std::move(title), std::move(note), badge, "");
  made->expand_x();
  return made;
}

std::unique_ptr<Button> list_button(TextureRef picture, Text title, Text note, int badge) {
  const WideParts parts{.height = note.empty() ? 84.0 : 96.0,
                        .left = 14,
                        .right = 16,
                        .icon = 64,
                        .title_size = 23,
                        .note_size = 18,
                        .note_color = DIM};
  return wide_button(parts, std::move(picture), std::move(title), std::move(note), badge, "›");
}

void tab_arrow(Control* tab, bool on) {
  constexpr std::string_view NAME = "TabArrow";
  Element* present = tab->child(NAME);
  if (on == (present != nullptr)) return;
  if (!on) return present->free();
  const TextureRef arrow = Texture::load(TAB_ARROW);
  const Vec2 size = arrow ? arrow->size() : Vec2{};
  tab->add<Picture>(arrow)->name(NAME)->laid_out(false)->pin(BOTTOM, size,
                                                             {0, size.y - TAB_ARROW_EDGE});
}

// ── Pictures, bars, prices ──────────────────────────────────────────────────────────────────────

std::unique_ptr<Picture> icon(TextureRef picture, double size) {
  return std::make_unique<Picture>(std::move(picture), size);
}

std::unique_ptr<ProgressBar> progress(double value, double greatest, Text caption, double height) {
  auto bar = std::make_unique<ProgressBar>();
  dress_bar(*bar, greatest, std::move(caption), height);
  bar->value(value);
  return bar;
}

Label* dress_bar(ProgressBar& bar, double greatest, Text caption, double height) {
  constexpr double SMALLEST = 0.0001;  // a bar without a range is full from the start
  bar.look("TaskProgress")->range(0, std::max(greatest, SMALLEST))->least({0, height});
  return bar.add(bold(std::move(caption), 19))
      ->align(TextAlign::CENTRE)
      ->outline(2, Chrome::PAGE)
      ->fill();
}

std::unique_ptr<Flow> cost(const GameCore& core, const ResourceCost& price, int size) {
  auto flow = std::make_unique<Flow>();
  flow->gaps(GAP, GAP_TIGHT);
  for (std::string_view id : Res::ALL) {
    const double need = price.num(id), stock = core.res(id);
    if (need <= 0) continue;
    Row* cell = flow->add<Row>()->gap(6);
    cell->add(icon(Texture::load(Res::icon(id)), size + 18));
    cell->add(bold(Res::short_text(stock) + " / " + Res::short_text(need), size,
                   stock >= need ? OK : LACK));
  }
  return flow;
}

// ── Badges ──────────────────────────────────────────────────────────────────────────────────────

std::unique_ptr<Panel> badge_dot(int count) {
  constexpr int MOST = 99;
  auto badge = std::make_unique<Panel>();
  badge->look("Badge")
      ->pointer(Pointer::IGNORE)
      ->laid_out(false)
      ->pin(TOP_RIGHT, badge_size(count), {-6, 6});
  if (count > 0) {
    badge->add(bold(count > MOST ? "99+" : std::to_string(count), 18))->align(TextAlign::CENTRE);
  }
  return badge;
}

Rect icon_drawn_part(const TextureRef& picture) {
  constexpr Rect WHOLE{0, 0, 1, 1};
  constexpr int LONGEST = 64;          // side of the small copy that is looked at
  constexpr uint8_t TRANSPARENT = 76;  // up to 0.3
  static std::unordered_map<uint64_t, Rect> known;
  if (!picture) return WHOLE;
  const auto [place, fresh] = known.try_emplace(picture->serial(), WHOLE);
  const auto pixels = fresh ? picture->pixels() : nullptr;
  if (!pixels || pixels->empty()) return place->second;

  const double shrink =
      std::min(1.0, double(LONGEST) / std::max(pixels->width(), pixels->height()));
  const int w = std::max(1, int(std::lround(pixels->width() * shrink)));
  const int h = std::max(1, int(std::lround(pixels->height() * shrink)));
  const Pixels small = pixels->scaled(w, h);
  int left = w, top = h, right = 0, bottom = 0;
  for (int y = 0; y < h; ++y) {
    for (int x = 0; x < w; ++x) {
      if (small.at(x, y).a <= TRANSPARENT) continue;
      left = std::min(left, x);
      top = std::min(top, y);
      right = std::max(right, x + 1);
      bottom = std::max(bottom, y + 1);
    }
  }
  if (right > left) {
    place->second = {double(left) / w, double(top) / h, double(right - left) / w,
                     double(bottom - top) / h};
  }
  return place->second;
}

Vec2 icon_corner(const Button& button) {
  const Rect icon = button.icon_rect();
  if (icon.empty()) return {button.size().x, 0};
  const Rect part = icon_drawn_part(button.icon());
  return icon.position() + icon.size() * Vec2{part.right(), part.y};
}

void place_at_icon(const Button& button, Control* dot, double size) {
  const Vec2 corner = icon_corner(button) - Vec2{0.7, 0.3} * size;
  dot->least({size, size})->place({corner.x, corner.y, size, size});
}

// ── Taps ────────────────────────────────────────────────────────────────────────────────────────

bool tapped(const InputEvent& event) {
  static std::optional<Vec2> press;
  if (!event.is_left()) return false;
  if (event.pressed) {
    press = event.at;
    return false;
  }
  const std::optional<Vec2> from = std::exchange(press, std::nullopt);
  return from && !event.cancelled && from->distance(event.at) <= TAP_SLOP;
}

bool released_on(InputEvent& event, Control* control) {
  if (!event.is_left()) return false;
  event.consume();
  const bool was_down = control->has_mark("tap_down");
  control->mark("tap_down", event.pressed ? Value(true) : Value());
  constexpr Color HELD{0.72f, 0.76f, 0.82f};
  control->tint(event.pressed ? HELD : Color());
  return !event.pressed && was_down && !event.cancelled && control->covers(event.at);
}

}  // namespace kelbrin::UiKit
