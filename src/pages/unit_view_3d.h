// A tank on a lit turntable: it turns slowly by itself, and by a sideways drag.
//
//   card->add<UnitView3D>(UnitView3D::tank("laser"))->least({0, 230});
#pragma once

#include "content/modules.h"
#include "engine/loader.h"
#include "engine/model_picture.h"

namespace kelbrin {

class UnitView3D : public Control {
 public:
  static constexpr double SPIN = 0.35;   // radians a second
  static constexpr double DRAG = 0.012;  // radians a view unit
  static constexpr double IDLE = 2.5;    // seconds without a touch until it turns again

  // The model that stands for a troop class; none for classes without one.
  static ModuleFile scene_for(std::string_view troop_class);
  // The model of a tank kind; none when it has none.
  static ModuleFile tank(std::string_view kind);

  // Takes the room that it gets. The model appears as soon as it has come.
  explicit UnitView3D(const ModuleFile& model);
  std::string_view kind() const override { return "UnitView3D"; }
  void cancel_press() override;

 protected:
  void on_draw(Canvas& canvas) override;
  void on_resized() override;
  void on_frame(double seconds) override;
  void on_input(InputEvent& event) override;

 private:
  void show(ModelRef model);
  double model_height() const;

  LoadingRef coming_;
  ModelPicture* picture_ = nullptr;
  double angle_ = -PI / 6;
  double idle_ = IDLE;
  bool down_ = false;
};

}  // namespace kelbrin
