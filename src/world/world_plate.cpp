#include "world/world_plate.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <vector>

#include "draw/canvas.h"
#include "world/ground_point.h"

namespace kelbrin {

namespace {

constexpr double LEAST_ZOOM = 0.05;
constexpr double HEIGHT = 31, PAD = 6, END_PAD = 10, GAP = 6;
constexpr double BADGE_HEIGHT = 25, BADGE_PAD = 9, ICON = 24;
constexpr Color GROUND{0.02f, 0.07f, 0.12f, 0.82f}, EDGE{0.75f, 0.8f, 0.88f, 0.7f};
constexpr Color BADGE{0.04f, 0.1f, 0.17f, 0.95f}, INK{0.01f, 0.05f, 0.09f, 0.95f};

TextLayout level_text(const std::string& level) {
  return {level, {.font = &Font::bold(), .size = 19}};
}
TextLayout title_text(const std::string& title) {
  return {title, {.font = &Font::bold(), .size = 20, .outline = 2}};
}

}  // namespace

void WorldPlate::setup(std::string level, std::string title, const Color& name_color,
                       TextureRef icon) {
  if (level == level_ && title == title_ && name_color == name_color_ && icon == icon_) return;
  level_ = std::move(level);
  title_ = std::move(title);
  name_color_ = name_color;
  icon_ = std::move(icon);
  badge_width_ = level_.empty() ? 0 : level_text(level_).size().x + 2 * BADGE_PAD;
  title_width_ = title_text(title_).size().x;
  redraw();
}

void WorldPlate::set_zoom(double zoom) {
  change(std::max(zoom, LEAST_ZOOM), part_);
  scale(1 / zoom_);
}

void WorldPlate::show(Part part) {
  change(zoom_, part);
}

void WorldPlate::change(double zoom, Part part) {
  const bool titled = has_title(part_);
  zoom_ = zoom;
  part_ = part;
  visible(!room(part).empty());
  if (titled != has_title(part_)) redraw();
}

Rect WorldPlate::room(Part part) const {
  if (part == Part::NONE || zoom_ < show_from_) return {};
  double width = PAD + END_PAD + badge_width_;
  if (icon_) width += (badge_width_ > 0 ? GAP : 0) + ICON;
  if (has_title(part)) width += GAP + title_width_;
  return {std::round(-width / 2), -HEIGHT, width, HEIGHT};
}

void WorldPlate::on_draw(Canvas& canvas) {
  const Rect plate = room(part_);
  canvas.box(
      plate,
      {.fill = GROUND, .border_color = EDGE, .border = Edges::all(1), .radius = {10, 10, 10, 10}});
  double left = plate.x + PAD;
  const double middle = plate.centre().y;
  if (badge_width_ > 0) {
    canvas.box({left, middle - BADGE_HEIGHT / 2, badge_width_, BADGE_HEIGHT},
               {.fill = BADGE,
                .border_color = UiKit::GOLD,
                .border = Edges::all(2),
                .radius = {12, 12, 12, 12}});
    const TextLayout level = level_text(level_);
    canvas.text(level, {left + BADGE_PAD, middle - level.size().y / 2}, UiKit::GOLD);
    left += badge_width_ + GAP;
  }
  if (icon_) {
    canvas.picture(icon_, Rect{left, middle - ICON / 2, ICON, ICON});
    left += ICON + GAP;
  }
  if (!has_title(part_)) return;
  const TextLayout title = title_text(title_);
  canvas.text(title, {left, middle - title.size().y / 2}, name_color_, INK);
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
  const Vec2 north = selected_.position(), east{selected_.right(), selected_.y},
             south = selected_.end(), west{selected_.x, selected_.bottom()};
  // Begins in the middle of a side, where the joint does not show.
  const std::array round{north.lerp(east, 0.5), east, south, west, north, north.lerp(east, 0.5)};
  std::vector<Vec2> line;
  for (size_t i = 1; i < round.size(); ++i) {
    if (!line.empty()) line.pop_back();
    std::ranges::copy(way_on_ground(round[i - 1], round[i]), std::back_inserter(line));
  }
  canvas.polygon(std::span(line).first(line.size() - 1), COLOR.with_opacity(0.12f));
  canvas.stroke(line, COLOR, 3 / zoom_);
}

}  // namespace kelbrin
