// What the march drawer lists: running work, what is worth doing, alarms and squads on their way.
#pragma once

#include <string>
#include <vector>

#include "core/geometry.h"

namespace kelbrin {

class GameCore;

struct DrawerRow {
  std::string head = {};    // a heading; then nothing else
  std::string target = {};  // where a tap leads
  std::string title = {}, text = {};
  std::string time = {};  // that is left
  double share = -1;      // of the way; below 0: no bar
  std::string icon = {};
  Color color = {};  // of the bar
};

namespace DrawerRows {
std::vector<DrawerRow> base(const GameCore& core);
std::vector<DrawerRow> world(const GameCore& core);
}  // namespace DrawerRows

}  // namespace kelbrin
