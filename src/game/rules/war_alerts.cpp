#include "game/rules/war_alerts.h"

#include <algorithm>

#include "core/format.h"
#include "core/message_id.h"
#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/battle.h"
#include "game/rules/rally_rules.h"
#include "game/rules/war_rules.h"

namespace kelbrin {

std::vector<UrgentCall> urgent_calls(const Views<Wire::OpenCall>& records) {
  std::vector<UrgentCall> calls;
  for (const View<Wire::OpenCall> call : records) {
    calls.push_back({plain_text(call["id"]), call.text("role"), call.text("name"),
                     call.text("text"), call.num("at")});
  }
  return calls;
}

}  // namespace kelbrin

namespace kelbrin::WarAlerts {

namespace {

constexpr MessageId RAID_TITLE = "A squad is marching on your base"_t;

WarAlert raid_row(const GameCore& core, const View<Raid>& raid) {
  WarAlert row;
  row.id = raid.whole("id");
  row.title = RAID_TITLE;
  const auto power = static_cast<double>(Battle::army_power(raid.dict("troops")));
  row.text = I18n::fmt("%s Lv. %d · power %s"_t, {WarRules::attacker_name(core, raid),
                                                  raid.whole("level", 1), Res::short_text(power)});
  row.end = raid.num("arrive");
  return row;
}

WarAlert rally_row(const GameCore& core, const View<Rally>& rally) {
  WarAlert row;
  row.rally = true;
  row.id = rally.whole("id");
  row.joined = RallyRules::joined(core, rally);
  row.title = ("Alliance rally: "_t + RallyRules::target_name(core, rally)).text();
  row.text = I18n::fmt(row.joined ? "Your squad is in the rally · led by %s"_t
                                  : "Led by %s · join with your squad"_t,
                       {rally["leader"]});
  row.end = RallyRules::gathering(core, rally) ? rally.num("launch") : rally.num("arrive");
  return row;
}

}  // namespace

std::vector<WarAlert> list(const GameCore& core) {
  std::vector<WarAlert> rows;
  for (const View<Raid> raid : WarRules::attacks(core)) rows.push_back(raid_row(core, raid));
  if (!AllianceRules::joined(core)) return rows;
  for (const View<Rally> rally : RallyRules::list(core)) {
    if (RallyRules::gathering(core, rally) || RallyRules::joined(core, rally)) {
      rows.push_back(rally_row(core, rally));
    }
  }
  return rows;
}

std::vector<AlarmEntry> blinking(const GameCore& core, const std::vector<UrgentCall>& calls,
                                 const DuelInvitation& invitation) {
  std::vector<AlarmEntry> rows;
  if (!invitation.from.empty()) {
    rows.push_back({"duel:" + invitation.from,
                    I18n::fmt("%s challenges you to a duel"_t, {invitation.name}),
                    0,
                    {},
                    true});
  }
  for (const UrgentCall& call : calls) {
    rows.push_back({"call:" + call.id, "Urgent ALERT"_t, 0, call.id, false});
  }
  for (const View<Raid> raid : WarRules::attacks(core)) {
    rows.push_back(
        {"attack:" + std::to_string(raid.whole("id")), RAID_TITLE, raid.num("arrive"), {}, false});
  }
  return rows;
}

std::string call_line(const UrgentCall& call) {
  const std::string caller =
      call.role == "admin" ? I18n::text("Admin: "_t) : call.role + " " + call.name + ": ";
  return caller + call.text;
}

bool urgent(const GameCore& core) {
  if (!WarRules::attacks(core).empty()) return true;
  if (!AllianceRules::joined(core)) return false;
  return std::ranges::any_of(RallyRules::list(core), [&](const View<Rally>& rally) {
    return RallyRules::gathering(core, rally) && !RallyRules::joined(core, rally);
  });
}

}  // namespace kelbrin::WarAlerts
