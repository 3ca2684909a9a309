// How march columns look on the world map.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "core/geometry.h"
#include "core/message_id.h"

namespace kelbrin {

class GameCore;

struct MarchSkin {
  std::string_view id;
  MessageId name;
  std::string_view vehicle;  // set of vehicle pictures
  int64_t per = 300;         // units that one vehicle stands for
  int64_t max = 1;           // vehicles a column
  Color tint = {};
  bool dust = true;
  float spacing = 1.5f;  // cells between vehicles
};

namespace MarchSkins {

inline constexpr std::string_view DEFAULT = "armor";
inline constexpr std::string_view RAIDER = "raider";
inline constexpr std::string_view ALLIANCE = "alliance";
extern const std::array<MarchSkin, 3> SKINS;

// The default look for an unknown id.
const MarchSkin& of(std::string_view id);
std::string_view player(const GameCore& core);
int64_t vehicles(std::string_view id, int64_t units);

}  // namespace MarchSkins
}  // namespace kelbrin
