#include "world/world_plate.h"

#include <array>

#include "core/projection.h"
#include "draw/canvas.h"

namespace kelbrin {

namespace {

constexpr double LEAST_ZOOM = 0.05;
constexpr double HEIGHT = 31, PAD = 6, END_PAD = 10, GAP = 6;
constexpr double BADGE_HEIGHT = 25, BADGE_PAD = 9, ICON = 24;
constexpr Color GROUND{0.02f, 0.07f, 0.12f, 0.82f}, EDGE{0.75f, 0.8f, 0.88f, 0.7f};
constexpr Color BADGE{0.04f, 0.1f, 0.17f, 0.95f}, INK{0.01f, 0.05f, 0.09f, 0.95f};

}  // namespace

void WorldPlate::setup(std::string level, std::string title, const Color& name_color,
                       TextureRef icon) {
  if (level == level_ && title == title_ && name_color == name_color_ && icon == icon_) return;
  level_ = std::move(level);
  title_ = std::move(title);
  name_color_ = name_color;
  icon_ = std::move(icon);
  redraw();
}

void WorldPlate::set_zoom(double zoom) {
  const bool titled = shows_title();
  zoom_ = std::max(zoom, LEAST_ZOOM);
  scale(1 / zoom_)->visible(zoom_ >= show_from_);
  if (titled != shows_title()) redraw();
}

void WorldPlate::on_draw(Canvas& canvas) {
  const TextLayout level(level_, {.font = &Font::bold(), .size = 19});
  const TextLayout title(shows_title() ? title_ : std::string(),
                         {.font = &Font::bold(), .size = 20, .outline = 2});
  const double badge = level_.empty() ? 0 : level.size().x + 2 * BADGE_PAD;
  double width = PAD + END_PAD + badge;
  if (icon_) width += (badge ? GAP : 0) + ICON;
  if (shows_title()) width += GAP + title.size().x;

  const Rect plate{std::round(-width / 2), -HEIGHT, width, HEIGHT};
  canvas.box(
      plate,
      {.fill = GROUND, .border_color = EDGE, .border = Edges::all(1), .radius = {10, 10, 10, 10}});
  double left = plate.x + PAD;
  const double middle = plate.centre().y;
  if (badge) {
    canvas.box({left, middle - BADGE_HEIGHT / 2, badge, BADGE_HEIGHT},
               {.fill = BADGE,
                .border_color = UiKit::GOLD,
                .border = Edges::all(2),
                .radius = {12, 12, 12, 12}});
    canvas.text(level, {left + BADGE_PAD, middle - level.size().y / 2}, UiKit::GOLD);
    left += badge + GAP;
  }
  if (icon_) {
    canvas.picture(icon_, Rect{left, middle - ICON / 2, ICON, ICON});
    left += ICON + GAP;
  }
  if (shows_title()) canvas.text(title, {left, middle - title.size().y / 2}, name_color_, INK);
}

// ── The chosen thing ────────────────────────────────────────────────────────────────────────────

void WorldMarks::select(const Rect& cells) {
  selected_ = cells;
  frame_steps(!cells.empty());
  redraw();
}

void WorldMarks::set_zoom(double zoom) {
  zoom_ = std::max(zoom, LEAST_ZOOM);
  redraw();
}

void WorldMarks::on_frame(double seconds) {
  clock_ += seconds;
  own_tint(Color{}.with_opacity(float(0.55 + 0.35 * std::sin(4 * clock_))));
}

void WorldMarks::on_draw(Canvas& canvas) {
  if (selected_.empty()) return;
  const Vec2 north = IsoV2Math::project(selected_.position()),
             east = IsoV2Math::project({selected_.right(), selected_.y}),
             south = IsoV2Math::project(selected_.end()),
             west = IsoV2Math::project({selected_.x, selected_.bottom()});
  canvas.polygon(std::array{north, east, south, west}, COLOR.with_opacity(0.12f));
  // Begins in the middle of a side, where the joint does not show.
  const Vec2 middle = north.lerp(east, 0.5);
  canvas.stroke(std::array{middle, east, south, west, north, middle}, COLOR, 3 / zoom_);
}

}  // namespace kelbrin
