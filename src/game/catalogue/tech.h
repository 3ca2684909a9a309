// The duel tanks as companions of a march: each kind gives the squad its expedition bonuses.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/messages.h"

namespace kelbrin::Tech {

// In the order of the content registry.
std::vector<std::string> kinds();
bool known(std::string_view kind);
// An unknown kind is shown as the first one.
Text name_of(std::string_view kind);
// 0 for an unknown kind, an empty one (no tank) and a missing key.
double bonus(std::string_view kind, std::string_view key);

struct Row {
  Text label;
  std::string value;  // "+15 %"
};
std::vector<Row> expedition_rows(std::string_view kind);

}  // namespace kelbrin::Tech
