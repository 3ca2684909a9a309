// How developers see the land of the generated base: painted, or its model in whole levels over or
// instead of that.
#pragma once

namespace kelbrin {

struct LandLook {
  bool on = true;        // off only for the plain set of cliff pictures
  bool sprites = true;   // painted cliffs are drawn
  bool overlay = false;  // see-through cubes over them
  bool smooth = false;   // a surface instead of steps
  bool shells = false;   // the room of every cliff, and the lines of slopes
  bool frames = false;   // frames round the pictures of cliffs
  bool operator==(const LandLook&) const = default;

  // The land is drawn plain: neither the painted plateaus nor their cliffs are seen.
  bool art_hidden() const { return on && !sprites; }
};

}  // namespace kelbrin
