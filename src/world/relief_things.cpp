#include "world/relief_things.h"

#include <map>
#include <string>
#include <vector>

#include "core/files.h"
#include "core/json_file.h"
#include "core/log.h"
#include "core/point_of.h"

namespace kelbrin::ReliefThings {

namespace {

using Groups = std::map<std::string, std::vector<Picture>, std::less<>>;

Groups read_table() {
  Groups groups;
  Result<Dict> table = read_json_dict(packaged_files(), TABLE);
  if (!table) log_warning("world", "no pictures of the land: " + table.failure().reason());
  for (const auto& [name, value] : std::move(table).value_or(Dict{})) {
    const View<> entry = value.dict();
    const Views<> area = entry.list("area");
    groups[std::string(entry.text("group"))].push_back(
        {{area[0].num(), area[1].num(), area[2].num(), area[3].num()}, point_of(entry["foot"])});
  }
  return groups;
}

std::string_view group_of(WorldDecor::Kind kind) {
  using Kind = WorldDecor::Kind;
  switch (kind) {
    case Kind::TREE:
      return "trees";
    case Kind::ROCK:
      return "rocks";
    case Kind::CRAG:
      return "crags";
    case Kind::REED:
      return "reed";
    case Kind::PEBBLES:
      return "pebbles";
    case Kind::STONE:
      return "rock";
    case Kind::BUSH:
      return "bush";
    case Kind::RUIN:
    case Kind::WRECK:
      break;
  }
  return {};
}

}  // namespace

// The flat world has none of them, and browsers fetch no table for it.
const Picture* picture_of(const WorldDecor& decor) {
  const std::string_view group = group_of(decor.kind);
  if (group.empty()) return nullptr;
  static const Groups groups = read_table();
  const auto found = groups.find(group);
  if (found == groups.end()) return nullptr;
  return &found->second[size_t(modulo(decor.variant, int64_t(found->second.size())))];
}

}  // namespace kelbrin::ReliefThings
