#include "world/world_popup.h"

#include <algorithm>

#include "engine/tree.h"
#include "kit/popups.h"
#include "kit/safe_insets.h"
#include "kit/ui_kit.h"
#include "kit/view_shape.h"

namespace kelbrin {

namespace {

constexpr double PAD = 18, GAP = 18;  // inside the card; between card and anchor
constexpr double SIDE_GAP = 110;      // beside a site, from its middle
constexpr double SCREEN_MARGIN = 16;
constexpr double LEAST_BUTTON = 150;  // width; longer words than that are rare
constexpr double COVER_STEP = 30;  // between the points that are looked at; every control is higher

// Heights that the HUD takes above and below, by shape of the view.
struct Bands {
  double top, bottom;
};
constexpr Bands BANDS[] = {{180, 300}, {84, 196}, {84, 172}};

BoxRef ground() {
  static const BoxRef box =
      std::make_shared<FlatBox>(BoxLook{.fill = {0.03f, 0.09f, 0.15f, 0.96f},
                                        .border_color = {0.62f, 0.74f, 0.86f, 0.85f},
                                        .border = {2, 3, 2, 2},
                                        .radius = {14, 14, 14, 14},
                                        .shadow_color = {0, 0, 0, 0.45f},
                                        .shadow_size = 8,
                                        .shadow_offset = {0, 4}},
                                Edges{PAD, 12, PAD, 14});
  return box;
}

}  // namespace

WorldPopup::WorldPopup() {
  name("Card")->own("panel", ground());
  Column* column = add<Column>()->gap(8)->pointer(Pointer::IGNORE);
  title_ = column->add(UiKit::label({}, 26, UiKit::TEXT, true));
  title_->name("Title")->font(Font::bold());
  lines_ = column->add<Column>()->name("Lines")->gap(2)->pointer(Pointer::IGNORE);
  row_ = column->add<Row>()->name("Actions")->gap(10)->pointer(Pointer::IGNORE);
  visible(false);
}

void WorldPopup::open(const CardContent& content) {
  title_->text(content.title);
  fill_lines(content.lines);
  fill_buttons(content.buttons);
  visible(true);
}

void WorldPopup::fill_lines(const std::vector<CardLine>& lines) {
  while (lines_->child_count() < lines.size()) {
    lines_->add(UiKit::label({}, 21, UiKit::DIM, true));
  }
  while (lines_->child_count() > lines.size()) lines_->children().back()->free();
  for (size_t i = 0; i < lines.size(); ++i) {
    static_cast<Label*>(lines_->children()[i])->text(lines[i].text)->color(lines[i].color);
  }
}

void WorldPopup::fill_buttons(const std::vector<CardButton>& buttons) {
  if (buttons == buttons_) return;
  if (visible()) tree()->input().surprise();
  buttons_ = buttons;
  row_->clear();
  row_->visible(!buttons.empty());
  for (const CardButton& button : buttons) {
    row_->add(UiKit::button(button.text, button.primary ? UiKit::RED : UiKit::DARK,
                            {LEAST_BUTTON, 66}, 24))
        ->wrap()
        ->name(button.id)
        ->expand_x()
        ->on_press(button.id, [this](const auto& id) { action(id); });
  }
}

Rect WorldPopup::free_room(Vec2 view) {
  const Edges safe = SafeInsets::margins();
  const auto [top, bottom] = BANDS[size_t(view_shape(view))];
  return {SCREEN_MARGIN + safe.left, top + safe.top,
          view.x - 2 * SCREEN_MARGIN - safe.left - safe.right, view.y - top - bottom - safe.top};
}

// Over what it tells of. Where there is no room above, it opens below on high views, beside the
// site on low ones. A card higher than the free room begins at its top.
void WorldPopup::stand_at(Vec2 top, Vec2 foot) {
  const Vec2 view = tree()->view_size();
  const Rect room = free_room(view);
  const bool upright = view_shape(view) == ViewShape::UPRIGHT;
  const double width = std::max(WIDTH, least_width()), height = least_height(width);
  const Vec2 below{foot.x - width / 2, foot.y + GAP};
  Vec2 place{top.x - width / 2, top.y - GAP - height};
  if (place.y < room.y && upright) {
    place = below;
  } else if (place.y < room.y) {
    const bool right = top.x + SIDE_GAP + width <= room.right();
    place.x = right ? top.x + SIDE_GAP : top.x - SIDE_GAP - width;
  }
  place = clear_of_hud(place, {width, height}, room);
  // Narrow views have no room beside the open drawer, which begins at the edge of the view.
  const auto under_drawer = [height](Vec2 place) {
    for (double y = place.y; y <= place.y + height; y += COVER_STEP) {
      if (UiCover::at({0, y}) && UiCover::at({place.x, y})) return true;
    }
    return false;
  };
  Rect card{place.x, place.y, width, height};
  if (under_drawer(place)) {
    const Vec2 other = clear_of_hud(below, {width, height}, room);
    const Rect slim = under_drawer(other) ? beside_drawer(below.y, room) : Rect();
    // Under a reward or a question it stays.
    if (!under_drawer(other)) {
      card = {other.x, other.y, width, height};
    } else if (!slim.empty()) {
      card = slim;
    }
  }
  this->place({std::round(card.x), std::round(card.y), card.w, card.h});
}

// Nearly square views have room for a slim card between drawer and rail. Empty where there is none.
Rect WorldPopup::beside_drawer(double top, const Rect& room) const {
  constexpr double STEP = 6;
  const double least = least_width(), highest = least_height(least);
  const auto place = [&](double height) { return std::min(top, room.bottom() - height); };
  const auto covered = [&](double x) {
    const double y = place(highest);
    for (double down = 0; down < highest + COVER_STEP; down += COVER_STEP) {
      if (UiCover::at({x, y + std::min(down, highest)})) return true;
    }
    return false;
  };
  double left = room.x, right = room.right();
  while (left + least < right && covered(left)) left += STEP;
  while (left + least < right && covered(right)) right -= STEP;
  if (covered(left) || covered(right)) return {};
  const double width = std::min(right - left, WIDTH), height = least_height(width);
  return {left, place(height), width, height};
}

// The drawer and the rail stick out from the sides of the view.
Vec2 WorldPopup::clear_of_hud(Vec2 place, Vec2 size, const Rect& room) {
  constexpr double STEP = 6;
  place.x = std::clamp(place.x, room.x, std::max(room.x, room.right() - size.x));
  place.y = std::clamp(place.y, room.y, std::max(room.y, room.bottom() - size.y));
  const auto covered = [&](double x) {
    for (double y = 0; y <= size.y; y += COVER_STEP) {
      if (UiCover::at({x, place.y + y})) return true;
    }
    return false;
  };
  double aside = place.x;
  while (aside + STEP + size.x <= room.right() && covered(aside)) aside += STEP;
  if (!covered(aside)) place.x = aside;
  while (place.x - STEP >= room.x && covered(place.x + size.x) && !covered(place.x - STEP)) {
    place.x -= STEP;
  }
  return place;
}

}  // namespace kelbrin
