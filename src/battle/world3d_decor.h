// The small things strewn over a duel map: tufts and pebbles that lie flat under its shadows, or
// all that stands. Drawn once, in one go.
#pragma once

#include "duel/duel_map.h"
#include "engine/element.h"

namespace kelbrin {

class World3dDecor : public Element {
 public:
  static constexpr std::string_view SHADER = "world3d/world3d_decor";  // of what lies flat

  World3dDecor(const DuelMap& map, bool flat);
  std::string_view kind() const override { return "World3dDecor"; }

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  const DuelMap& map_;
  bool flat_;
  TextureRef sheet_;
};

}  // namespace kelbrin
