// How the pieces of pages are put together.
#include "kit/page_parts.h"

#include "kit/page_room.h"
#include "kit/tile_ground.h"
#include "kit/tiles.h"

namespace kelbrin::UiKit {

Column* head_card(Element* container, CardHead head) {
  Column* column = card(container, GAP_TIGHT);
  if (head.picture) {
    Row* row = column->add<Row>()->gap(GAP);
    row->add(std::move(head.picture))->fit_y(Fit::CENTRE);
    column = row->add<Column>()->look(LINES)->align(Fit::CENTRE)->expand_x();
    column->least({PAIR_WIDTH, 0});
  }
  if (!head.title.empty() || !head.aside.empty()) {
    column->add(title_row(std::move(head.title), std::move(head.aside), head.aside_color));
  }
  if (!head.about.empty()) column->add(label(std::move(head.about), 22, DIM, true));
  return column;
}

Column* section(Element* container, Text title, bool dot) {
  Column* column = container->add<Column>()->look(BLOCKS);
  Plate* bar = column->add(heading(std::move(title)));
  if (dot) {
    constexpr double BEHIND = 20;  // from the end of the title, which is in the middle
    const auto* text = static_cast<Control*>(bar->children().front());
    bar->add(badge_dot(-1))->pin(CENTRE, {18, 18}, {text->natural_width() / 2 + BEHIND, 0});
  }
  return card(column, GAP_TIGHT);
}

std::unique_ptr<Container> stage(std::unique_ptr<Control> shown, double height) {
  auto made = std::make_unique<Container>();
  made->least({0, height});
  made->add<Drawing>([](Canvas& canvas, Vec2 size) {
    constexpr Color POOL = Color::rgb(0x2B83B4);
    canvas.set_transform(Transform::move(size / 2) * Transform::scale(size / 2));
    draw_glow(canvas, {}, 1, POOL.with_opacity(0.6f));
  });
  made->add(std::move(shown));
  return made;
}

std::unique_ptr<PairRow> title_row(Text title, Text aside, const Color& aside_color, int size) {
  auto left = label(std::move(title), size), right = label(std::move(aside), 22, aside_color);
  left->font(Font::bold());
  right->font(Font::bold());
  return std::make_unique<PairRow>(std::move(left), std::move(right));
}

Row* item_row(Element* container, const TileRow& item, const Color& note_color) {
  constexpr double TILE = 84;
  Panel* panel = container->add<Panel>()->look("CardPanel")->pointer(Pointer::PASS);
  Row* row = panel->add<Margins>()->look(CARD_ROOM)->add<Row>()->gap(16);
  row->add<TileIcon>(item, TILE)->fit_y(Fit::CENTRE);
  Column* texts = row->add<Column>()->gap(2)->align(Fit::CENTRE)->expand_x();
  texts->least({TITLE_WIDTH, 0});
  texts->add(label(item.title, 24, TEXT, true))->font(Font::bold());
  if (!item.note.empty()) texts->add(label(item.note, 20, note_color, true));
  return row;
}

std::unique_ptr<Button> small_button(Text text, std::string_view role) {
  auto made = button(std::move(text), role, {84, CONTROL_H}, 22);
  made->fit_y(Fit::CENTRE);
  return made;
}

std::unique_ptr<Button> icon_button(std::string_view icon, std::string_view role) {
  constexpr int ICON = 34;
  auto made = button({}, role, {CONTROL_H, CONTROL_H});
  made->icon(Texture::load(icon))->icon_side(Button::Icon::MIDDLE)->icon_fits();
  made->own("icon_max_width", ICON)->fit_y(Fit::CENTRE);
  return made;
}

std::unique_ptr<Row> requirement(bool met, Text text) {
  auto row = UiKit::row(16);
  row->add(label(met ? "✓" : "✗", 26, met ? OK : LACK))->font(Font::bold());
  row->add(label(std::move(text), 22, TEXT, true))->expand_x();
  return row;
}

std::unique_ptr<Label> remark(Text text, const Color& color) {
  auto made = label(std::move(text), 22, color, true);
  made->align(TextAlign::CENTRE);
  return made;
}

}  // namespace kelbrin::UiKit
