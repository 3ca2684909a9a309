#include "game/catalogue/march_skins.h"

#include <algorithm>

#include "core/message_id.h"
#include "game/game_core.h"

namespace kelbrin {

constinit const std::array<MarchSkin, 3> MarchSkins::SKINS = {{
    {"armor", "Armored column"_t, "tank_heavy", 300, 1, {1, 1, 1}, true, 1.5f},
    {"raider", "General's raiders"_t, "tank_heavy", 300, 1, {1, 0.68f, 0.6f}, true, 1.4f},
    {"alliance", "Alliance rally"_t, "tank_heavy", 400, 1, {0.8f, 0.9f, 1}, true, 1.3f},
}};

namespace MarchSkins {

const MarchSkin& of(std::string_view id) {
  for (const MarchSkin& skin : SKINS) {
    if (skin.id == id) return skin;
  }
  return SKINS[0];
}

std::string_view player(const GameCore& core) {
  return of(core.section<Profile>("profile").view("skin_march")).id;
}

int64_t vehicles(std::string_view id, int64_t units) {
  const MarchSkin& skin = of(id);
  return std::clamp<int64_t>(1 + std::max<int64_t>(0, units) / std::max<int64_t>(1, skin.per), 1,
                             skin.max);
}

}  // namespace MarchSkins
}  // namespace kelbrin
