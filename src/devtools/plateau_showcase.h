// Every shape that a plateau can have, on one map: rounded tops, ramps of all directions cut into
// tops or built outside them, a ring, plain corners. For looking at how cliffs and ramps join.
//
// "--shot=FILE" saves one picture of it and ends the program; "--at=", "--zoom=" and "--tank=" then
// say what it shows.
#pragma once

#include "base/iso_world.h"

namespace kelbrin {

class PlateauShowcase : public IsoWorld {
 public:
  static constexpr std::string_view SCENE = "iso_v2/plateau_showcase";

  PlateauShowcase();
  std::string_view kind() const override { return "PlateauShowcase"; }
  // Of the layout with a little land around it, in field px.
  static Rect world_bounds();

 protected:
  void on_ready() override;

 private:
  void add_controls();
  Task<> save_picture(std::string path);
};

}  // namespace kelbrin
