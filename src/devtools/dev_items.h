// Picks things on a map under the finger, to shift their pictures, and shows the space that the
// chosen one takes.
#pragma once

#include <optional>
#include <string>

#include "engine/element.h"
#include "terrain/map_objects.h"

namespace kelbrin {

class DevSheet;
class Silhouette;

class DevItems {
 public:
  explicit DevItems(DevSheet& sheet) : sheet_(sheet) {}
  // Takes its drawing from the field.
  void drop();

  // At a point of the canvas; the next one below when it is nearly the same as before.
  void pick(Vec2 place);
  const std::string& chosen() const { return name_; }  // name of its picture
  // What was said of the last point, for reports; empty before the first tap.
  const View<>& last_point() const { return last_point_; }
  std::string title() const;

  // Whether the shift is for all variants of the picture, or for this one only.
  bool whole_kind() const { return whole_kind_; }
  void set_whole_kind(bool on) { whole_kind_ = on; }
  double shift(double Vec2::* axis) const;
  void set_shift(double Vec2::* axis, double px);

  bool shows_space() const { return shows_space_; }
  void show_space(bool on);
  void redraw();

 private:
  std::string key() const;

  DevSheet& sheet_;
  std::optional<IsoObject> item_;
  std::string name_;
  std::optional<Vec2> last_tap_;  // on the canvas
  size_t index_ = 0;              // among those under the finger
  Dict last_point_;
  Weak<Silhouette> silhouette_;
  bool whole_kind_ = false, shows_space_ = true;
};

}  // namespace kelbrin
