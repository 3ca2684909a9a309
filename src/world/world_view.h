// The field of the world: open country that can be looked around in. Sites, borders and marches are
// not on it yet.
#pragma once

#include "engine/chained.h"
#include "fields/field_camera.h"
#include "shell/field_protocol.h"

namespace kelbrin {

class WorldView : public ChainedElement<WorldView>, public KeepsView, public AsksHud {
 public:
  static constexpr std::string_view SCENE = "world/world_view";

  WorldView();
  std::string_view kind() const override { return "WorldView"; }
  FieldCamera& camera() { return *camera_; }

  FieldState save_state() const override { return camera_->view_state(); }
  void restore_state(const FieldState& state) override { camera_->restore_view(state); }

 protected:
  void on_ready() override;

 private:
  FieldCamera* camera_;
};

// Registers the fields of this folder.
void add_world_scenes();

}  // namespace kelbrin
