/*
 * Parses the sheet's description once and looks up frames in it by object id and damage stage.
 */
#include "duel/world3d_layer.h"

#include <optional>

#include "core/json_file.h"
#include "duel/duel_map.h"
#include "duel/world3d_objects.h"

namespace kelbrin::World3dLayer {

const DuelAtlas& atlas() {
  static std::optional<DuelAtlas> kept;
  static const DuelAtlas NONE;
  // A failed read leaves this empty and answers with NONE, so callers still get a valid reference.
  if (!kept) {
    const Result<Dict> data = read_json_dict(packaged_files(), DATA);
    if (!data) return NONE;
    kept = DuelAtlas::parse(*data);
  }
  return *kept;
}

const AtlasFrame* row_frame(const PlacedObject& row, int stage) {
  const AtlasFrame* frame = atlas().find(World3dObjects::frame(row.id, stage));
  return frame ? &frame->turned(row.turn) : nullptr;
}

}  // namespace kelbrin::World3dLayer
