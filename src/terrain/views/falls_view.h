// The waterfalls of one plateau tier. Edges that face the viewer get the painted curtain; of others
// one sees the water tip over, and foam and mist beyond. A second view, above the tier's top, draws
// only the crest.
#pragma once

#include "draw/mesh.h"
#include "engine/element.h"

namespace kelbrin {

class IsoV2FallsView : public Element {
 public:
  // How water tips over, in cells from the edge.
  static constexpr double LIP_NEAR = 1.6, LIP_FAR = 0.3, LIP_EXTEND = 0.4, GAP = 0.55,
                          FOAM_FROM = 0.35, FOAM_TO = 2, DROP = 0.7;
  static constexpr double MAX_RUN = 64;  // cells; longer chains look the same to the shader

  IsoV2FallsView(int level, bool crest_only);
  std::string_view kind() const override { return "IsoV2FallsView"; }

  // After a change of the terrain.
  void rebuild();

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
