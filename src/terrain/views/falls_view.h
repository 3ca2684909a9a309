// The waterfalls of one plateau tier. Edges that face the viewer get the painted curtain; of others
// one sees the water tip over, and foam and mist beyond. A second view, above the tier's top, draws
// only the crest. How the water tips over is tuned: IsoV2Tune::falls.
#pragma once

#include "draw/mesh.h"
#include "engine/element.h"
#include "fields/tune.h"

namespace kelbrin {

class IsoV2FallsView : public Element, public Tuned {
 public:
  static constexpr double MAX_RUN = 64;  // cells; longer chains look the same to the shader

  IsoV2FallsView(int level, bool crest_only);
  std::string_view kind() const override { return "IsoV2FallsView"; }

  // After a change of the terrain.
  void rebuild();
  void tune_changed() override { rebuild(); }

 protected:
  void on_enter() override;
  void on_draw(Canvas& canvas) override;

 private:
  int level_;
  bool crest_only_;
  Element* curtain_;
  MeshRef mesh_;  // of what has no picture
};

}  // namespace kelbrin
