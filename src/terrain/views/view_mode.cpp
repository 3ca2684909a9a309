#include "terrain/views/view_mode.h"

#include "kit/dev_mode.h"
#include "terrain/cube_look.h"

namespace kelbrin::IsoV2ViewMode {

namespace {

// By mode.
constexpr LandLook LOOKS[] = {
    {.on = true, .sprites = true},
    {.on = true, .sprites = false, .smooth = true},
    {.on = true, .sprites = true, .overlay = true},
    {.on = false, .sprites = false},
};

}  // namespace

Mode current() {
  const LandLook look = IsoV2Cubes::chosen_look();
  if (!look.on) return Mode::SOURCE;
  if (look.smooth) return Mode::PRIMITIVE;
  return look.overlay ? Mode::CUBES : Mode::GRAPHICS;
}

std::string_view label(Mode mode) {
  return mode == Mode::SOURCE ? "Исходник" : LABELS[int(mode)];
}

void apply(Mode mode) {
  DevMode* switches = DevMode::find();
  if (!switches || mode == current()) return;
  LandLook look = switches->land_look();
  const LandLook& wanted = LOOKS[int(mode)];
  look.on = wanted.on;
  look.sprites = wanted.sprites;
  look.overlay = wanted.overlay;
  look.smooth = wanted.smooth;
  switches->set_land_look(look);
}

Mode next() {
  const Mode mode = current() == Mode::SOURCE ? Mode::GRAPHICS : Mode((int(current()) + 1) % 3);
  apply(mode);
  return mode;
}

}  // namespace kelbrin::IsoV2ViewMode
