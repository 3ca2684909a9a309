// Raids, rallies, urgent calls and the duel invitation as rows for the alerts page, the march
// drawer and the alarm lamp.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "core/messages.h"
#include "game/wire.h"

namespace kelbrin {

class GameCore;

// An urgent call and a duel invitation, as the online client keeps them.
struct UrgentCall {
  std::string id;
  std::string role;  // "admin" for an administrator
  std::string name;
  std::string text;
  double at = 0;  // server time; 0: not known
};
// From the records of the server.
std::vector<UrgentCall> urgent_calls(const Views<Wire::OpenCall>& records);
struct DuelInvitation {
  std::string from;  // player id, empty when there is no invitation
  std::string name;
};

struct WarAlert {
  bool rally = false;  // else a raid on the base
  int64_t id = 0;
  Text title;
  std::string text;
  double end = 0;       // game time of the arrival; of the launch while a rally gathers
  bool joined = false;  // rallies only
};

// A row of the alarm lamp.
struct AlarmEntry {
  std::string key;  // the lamp remembers which ones the player has seen
  Text text;
  double end = 0;      // game time to count down to, or 0
  std::string call;    // id of the call, on call rows
  bool quiet = false;  // does not make the lamp spin
};

namespace WarAlerts {

inline constexpr std::string_view ATTACK_ICON = "ui/hud_icons_actions/alarm.png";
inline constexpr std::string_view RALLY_ICON = "ui/hud_icons_actions/activity.png";

// Raids first, then rallies.
std::vector<WarAlert> list(const GameCore& core);
// The invitation, then the calls, then the raids.
std::vector<AlarmEntry> blinking(const GameCore& core, const std::vector<UrgentCall>& calls,
                                 const DuelInvitation& invitation = {});
std::string call_line(const UrgentCall& call);
// A raid, or a rally that the player has not joined?
bool urgent(const GameCore& core);

}  // namespace WarAlerts
}  // namespace kelbrin
