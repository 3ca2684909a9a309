// The way from a field to the view.
#include "engine/camera.h"

#include <algorithm>

#include "engine/tree.h"

namespace kelbrin {

Camera::Camera() {
  add_kind(Kind::CAMERA);
}

void Camera::set_zoom(double zoom) {
  zoom_ = std::max(zoom, 1e-6);
}

void Camera::make_current() {
  if (tree()) tree()->camera_ = this;
}

Vec2 Camera::centre() const {
  const Vec2 place = canvas_position();
  if (!tree() || limits_.empty()) return place;
  const auto inside = [](double at, double half, double from, double to) {
    return to - from < 2 * half ? (from + to) / 2 : std::clamp(at, from + half, to - half);
  };
  const Vec2 half = tree()->view_size() / (2 * zoom_);
  return {inside(place.x, half.x, limits_.x, limits_.right()),
          inside(place.y, half.y, limits_.y, limits_.bottom())};
}

Rect Camera::seen_rect() const {
  return Rect::around(centre(), tree() ? tree()->view_size() / zoom_ : Vec2{});
}

Transform Camera::field_to_view() const {
  const Vec2 middle = tree() ? tree()->view_size() / 2 : Vec2{};
  return {{zoom_, 0}, {0, zoom_}, middle - (centre() + draw_offset_) * zoom_};
}

}  // namespace kelbrin
