// The world with hills and lakes, for as long as this lives. Nothing may run that holds sites.
#pragma once

#include "game/rules/world_map.h"

namespace kelbrin {

class ReliefWorld {
 public:
  ReliefWorld() { WorldMap::set_flat(false); }
  ~ReliefWorld() { WorldMap::set_flat(true); }
  ReliefWorld(const ReliefWorld&) = delete;
  ReliefWorld& operator=(const ReliefWorld&) = delete;
};

}  // namespace kelbrin
