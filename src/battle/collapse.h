// A building that falls: its picture sinks into the ground between two layers of dust. Ends by
// itself.
#pragma once

#include "content/fx.h"
#include "draw/material.h"
#include "duel/duel_atlas.h"
#include "engine/element.h"
#include "engine/loader.h"

namespace kelbrin {

class Collapse : public Element {
 public:
  // The picture as it was before; `base` is its corner's place from this element's position, before
  // the frame's own offset. Null when the content shows no collapse.
  static std::unique_ptr<Collapse> make(TextureRef sheet, const AtlasFrame& frame, Vec2 base);
  static Resources resources();
  Collapse(const FxCollapse& look, TextureRef sheet, const AtlasFrame& frame, Vec2 base);
  std::string_view kind() const override { return "Collapse"; }

 protected:
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  double sunk() const;  // 0 to 1
  void set_looks();

  FxCollapse look_;
  TextureRef sheet_;
  Rect region_;  // of the building's picture
  Vec2 corner_;
  Rect dust_;
  MaterialRef house_, behind_, before_;
  double clock_ = 0;
};

}  // namespace kelbrin
