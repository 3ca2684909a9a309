// Raids, rallies, urgent calls and the duel invitation as rows for the alerts page, the march
// drawer and the alarm lamp.
#pragma once

#include <string>

#include "core/value.h"

namespace kelbrin {

class GameCore;

namespace WarAlerts {

constexpr const char* ATTACK_ICON = "ui/hud_icons_actions/alarm.png";
constexpr const char* RALLY_ICON = "ui/hud_icons_actions/activity.png";

// Raids first, then rallies: {kind "attack" or "rally", id, title, text, end, joined?}.
List list(GameCore& core);
// Rows of the alarm lamp {key, text, end, call?, quiet?}. Calls are {id, role, name, text}; the
// invitation is {from, name} or empty.
List blinking(GameCore& core, const List& calls, const Dict& invitation = {});
std::string call_line(const Dict& call);
// A raid, or a rally that the player has not joined?
bool urgent(GameCore& core);

}  // namespace WarAlerts
}  // namespace kelbrin
