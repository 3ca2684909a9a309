// Signs for everything on the map, seen from so far that nothing else could be told apart. They are
// drawn in view units and keep their size.
#pragma once

#include "engine/element.h"

namespace kelbrin {

class Camera;

class WorldIcons : public Element {
 public:
  explicit WorldIcons(const Camera& camera) : camera_(camera) {}
  std::string_view kind() const override { return "WorldIcons"; }
  // The game or the view has changed.
  void refresh();
  static Color alliance_color(int64_t alliance);

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  const Camera& camera_;
};

}  // namespace kelbrin
