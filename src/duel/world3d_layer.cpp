#include "duel/world3d_layer.h"

#include <optional>

#include "core/files.h"
#include "core/json.h"
#include "duel/duel_map.h"
#include "duel/world3d_objects.h"

namespace kelbrin::World3dLayer {

const DuelAtlas& atlas() {
  static std::optional<DuelAtlas> kept;
  static const DuelAtlas NONE;
  if (!kept) {
    const auto text = packaged_files().read(DATA);
    const auto data = text ? parse_json_dict(*text) : std::nullopt;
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
