// Ids of chat channels: a kind, a colon and the rest.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace kelbrin::ChatIds {

inline constexpr std::string_view ALLIANCE = "ally", NOTICE = "notice", OFFICERS = "officers",
                                  GROUP = "group", PRIVATE = "dm";
// Only its owner may rename a group or add players; everybody may leave.
inline constexpr bool GROUP_EDIT_OWNER_ONLY = true;

inline std::string_view kind_of(std::string_view id) {
  return id.substr(0, id.find(':'));
}
inline std::string id_of(std::string_view kind, std::string_view rest) {
  return std::string(kind) + ":" + std::string(rest);
}

// The same whichever of the two players asks.
inline std::string dm_id(std::string_view a, std::string_view b) {
  return id_of(PRIVATE, std::string(std::min(a, b)) + "~" + std::string(std::max(a, b)));
}

}  // namespace kelbrin::ChatIds
