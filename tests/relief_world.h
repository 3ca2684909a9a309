// Tests in the world with hills and lakes. No game, view or server may live while it comes or goes.
#pragma once

#include <gtest/gtest.h>

#include "game/rules/world_map.h"

namespace kelbrin {

// For as long as this lives.
class ReliefWorld {
 public:
  explicit ReliefWorld(bool on = true) { WorldMap::set_flat(!on); }
  ~ReliefWorld() { WorldMap::set_flat(true); }
  ReliefWorld(const ReliefWorld&) = delete;
  ReliefWorld& operator=(const ReliefWorld&) = delete;
};

// The first base of fixtures whose tests are played in both worlds:
//
//   INSTANTIATE_TEST_SUITE_P(InBothWorlds, Marches, testing::Bool());
class InBothWorlds : public testing::WithParamInterface<bool> {
 private:
  ReliefWorld world_{GetParam()};
};

}  // namespace kelbrin
