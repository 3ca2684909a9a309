#include "terrain/views/view_mode.h"

#include "engine/tree.h"
#include "terrain/cube_look.h"
#include "terrain/terrain.h"
#include "terrain/views/map_host.h"

namespace kelbrin::IsoV2ViewMode {

namespace {

// By mode.
constexpr IsoV2Cubes::Look LOOKS[] = {
    {.on = true, .sprites = true},
    {.on = true, .sprites = false, .smooth = true},
    {.on = true, .sprites = true, .overlay = true},
    {.on = false, .sprites = false},
};

}  // namespace

Mode current() {
  const IsoV2Cubes::Look& look = IsoV2Cubes::look;
  if (!look.on) return Mode::SOURCE;
  if (look.smooth) return Mode::PRIMITIVE;
  return look.overlay ? Mode::CUBES : Mode::GRAPHICS;
}

std::string_view label(Mode mode) {
  return mode == Mode::SOURCE ? "Исходник" : LABELS[int(mode)];
}

void apply(Mode mode, MapHost* field) {
  if (mode == current()) return;
  IsoV2Cubes::Look& look = IsoV2Cubes::look;
  const bool shells = look.shells, frames = look.frames;
  look = LOOKS[int(mode)];
  look.shells = shells;
  look.frames = frames;
  IsoV2Terrain::changed();
  if (field) field->rebuild_terrain();
}

Mode next(MapHost* field) {
  const Mode mode = current() == Mode::SOURCE ? Mode::GRAPHICS : Mode((int(current()) + 1) % 3);
  apply(mode, field);
  return mode;
}

MapHost* world_of(Tree& tree) {
  const std::vector<MapHost*> fields = tree.root().all_below<MapHost>();
  return fields.empty() ? nullptr : fields.front();
}

}  // namespace kelbrin::IsoV2ViewMode
