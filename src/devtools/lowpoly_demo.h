// Shows the low-poly land, which uses nothing of the game.
//
// "--shot=FILE" saves a picture of it and ends the program; "--frames=COUNT" adds as many more, a
// tenth of a second apart.
#pragma once

#include <string>

#include "core/task.h"
#include "draw/mesh.h"
#include "engine/element.h"

namespace kelbrin {

class LowpolyDemo : public Element {
 public:
  static constexpr std::string_view SCENE = "iso_v2/lowpoly/lowpoly_demo";

  LowpolyDemo();
  std::string_view kind() const override { return "LowpolyDemo"; }

 protected:
  void on_enter() override;
  void on_ready() override;
  void on_leave() override;
  void on_draw(Canvas& canvas) override;

 private:
  Task<> save_pictures(std::string path, int more);

  MeshRef land_;
  Color background_before_;
};

}  // namespace kelbrin
