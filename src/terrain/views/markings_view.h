// Dashed lines along the middle of the generated base's roads: those on level ground, or those that
// run over a plateau.
#pragma once

#include "engine/element.h"

namespace kelbrin {

class IsoV2MarkingsView : public Element {
 public:
  explicit IsoV2MarkingsView(bool on_plateau = false) : on_plateau_(on_plateau) {}
  std::string_view kind() const override { return "IsoV2MarkingsView"; }

 protected:
  void on_enter() override { join("iso_v2_redraw"); }
  void on_draw(Canvas& canvas) override;

 private:
  bool on_plateau_;
};

}  // namespace kelbrin
