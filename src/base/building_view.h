// One building plot on the field: an empty lot with its stakes, a building site, or the building
// with everything that moves, smokes and shines on it.
#pragma once

#include <string>
#include <string_view>

#include "core/value.h"
#include "engine/chained.h"
#include "engine/sprite.h"

namespace kelbrin {

class BuildingView : public ChainedElement<BuildingView> {
 public:
  explicit BuildingView(std::string_view slot_id);
  std::string_view kind() const override { return "BuildingView"; }

  const std::string& slot_id() const { return slot_id_; }
  const CellRect& rect() const { return rect_; }
  // A map point at a height, in this view's coordinates.
  Vec2 local(Vec2 point, double height = 0) const;

  // Shows the plot as it is now; the job is the running build, empty for none.
  void apply(int64_t level, const Dict& job, double now, bool unlocked);

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  void build_body();
  void build_site();
  void raise_body();
  // Puts the art of a key on the footprint, with its parts; answers the body, null without art.
  Sprite* put_art(Element& holder, std::string_view key, int tier, bool with_parts);

  std::string slot_id_, type_id_;
  CellRect rect_;  // in cells
  int64_t level_ = 0;
  int tier_ = -1;  // of the art that stands there
  bool open_ = false, building_ = false, built_ = false;
  double progress_ = 0;  // of the build, 0 to 1

  Element* body_holder_;
  Element* site_holder_;
  Sprite* body_ = nullptr;
};

}  // namespace kelbrin
