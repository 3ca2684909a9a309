// Help among the members of an alliance: in the shared world over a board in the alliance's record,
// offline from simulated allies.
#include "game/rules/alliance_help.h"

#include <algorithm>
#include <cmath>

#include "core/message_id.h"
#include "game/catalogue/bots.h"
#include "game/catalogue/buildings.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/item_rules.h"
#include "game/rules/research_rules.h"

namespace kelbrin {

namespace {

constexpr double FIRST_HELP = 8;      // seconds until a simulated ally answers
constexpr double OTHERS_EVERY = 240;  // seconds between simulated requests
constexpr int64_t OTHERS_MOST = 30;
using ItemRules::BUILD_TIMER;
using ItemRules::TRAIN_TIMER;

// Shared by all members.
ViewMap<HelpRequest> board(const GameCore& core) {
  return AllianceRules::guild(core).map<HelpRequest>("help");
}

EditMap<HelpRequest> own_board(GameCore& core) {
  return core.section<Guild>("guild").own_map<HelpRequest>("help");
}

// This player's, offline.
ViewMap<HelpRequest> requests(const GameCore& core) {
  return core.section<Membership>("alliance").map<HelpRequest>("requests");
}
EditMap<HelpRequest> own_requests(GameCore& core) {
  return core.section<Membership>("alliance").own_map<HelpRequest>("requests");
}

// Seconds that one help cuts from a job.
double cut_of(double total) {
  return std::max(60.0, total * 0.01);
}

std::string board_key(const GameCore& core, std::string_view timer) {
  return core.who + ":" + std::string(timer);
}

bool used_up(const GameCore& core, std::string_view timer, const View<HelpRequest>& request) {
  return request.whole("left") <= 0 || ItemRules::timer_state(core, timer).left <= 0;
}

bool can_help(const GameCore& core, const View<HelpRequest>& request) {
  return request.view("owner") != core.who && request.whole("left") > 0 &&
         !request.list("by").contains(core.who);
}

void help(const GameCore& core, Edit<HelpRequest> request) {
  request.set("left", request.whole("left") - 1);
  request.set("got", request.whole("got") + 1);
  request.set("fresh", request.whole("fresh") + 1);
  request.own_list("by").add(core.who);
  List names = request.own_list("names");
  names.add(AllianceRules::signature(core));
  while (names.size() > AllianceRules::HELPER_NAMES) names.remove(0);
}

void apply_board(GameCore& core) {
  if (board(core).empty()) return;
  EditMap<HelpRequest> requests = own_board(core);
  for (const std::string& key : requests.keys()) {
    Edit<HelpRequest> request = requests.own(key);
    if (request.view("owner") != core.who) continue;
    const std::string timer = request.text("timer");
    if (const int64_t fresh = request.whole("fresh"); fresh > 0) {
      ItemRules::speed_timer(core, timer,
                             cut_of(request.num("total")) * static_cast<double>(fresh));
      request.set("fresh", 0);
      core.touch(ChangeTopic::ALLIANCE);
    }
    if (used_up(core, timer, request)) {
      requests.remove(key);
      core.touch(ChangeTopic::ALLIANCE);
    }
  }
}

void simulate_help(GameCore& core) {
  if (requests(core).empty()) return;
  EditMap<HelpRequest> own = own_requests(core);
  for (const std::string& timer : own.keys()) {
    Edit<HelpRequest> request = own.own(timer);
    if (used_up(core, timer, request)) {
      own.remove(timer);
      core.touch(ChangeTopic::ALLIANCE);
    } else if (request.num("next") <= core.now()) {
      ItemRules::speed_timer(core, timer, cut_of(ItemRules::timer_state(core, timer).total));
      request.set("left", request.whole("left") - 1);
      request.set("got", request.whole("got") + 1);
      request.set("next", core.now() + 6 + 20 * Bots::unit(to_whole(core.now()), 3));
      core.touch(ChangeTopic::ALLIANCE);
    }
  }
}

void simulate_others(GameCore& core) {
  Edit<Membership> alliance = core.section<Membership>("alliance");
  if (!alliance["others_at"].is_number()) alliance.set("others_at", core.now());
  const double at = alliance.num("others_at");
  const int64_t grown = to_whole(std::floor((core.now() - at) / OTHERS_EVERY));
  if (grown <= 0) return;
  alliance.set("others", std::min(OTHERS_MOST, alliance.whole("others") + grown));
  alliance.set("others_at", at + OTHERS_EVERY * static_cast<double>(grown));
  core.touch(ChangeTopic::ALLIANCE);
}

}  // namespace

void AllianceHelp::tick(GameCore& core) {
  if (AllianceRules::live(core)) return apply_board(core);
  simulate_help(core);
  simulate_others(core);
}

void AllianceHelp::withdraw(GameCore& core) {
  if (board(core).empty()) return;
  EditMap<HelpRequest> requests = own_board(core);
  for (const std::string& key : requests.keys()) {
    if (requests[key].view("owner") == core.who) requests.remove(key);
  }
}

namespace AllianceRules {

std::vector<std::string> timers(const GameCore& core) {
  std::vector<std::string> running;
  for (const Value& job : core.list<Job>("builds")) {
    running.push_back(ItemRules::build_timer(job.dict().view("slot")));
  }
  for (auto [building, job] : core.map<Job>("training")) {
    running.push_back(ItemRules::train_timer(building));
  }
  if (!core.section<Job>("healing").empty()) running.emplace_back(ItemRules::HEAL_TIMER);
  if (!ResearchRules::active(core).empty()) running.emplace_back(ItemRules::RESEARCH_TIMER);
  return running;
}

std::string timer_name(std::string_view timer) {
  if (timer.starts_with(BUILD_TIMER)) {
    const std::string_view type = Buildings::type_of(timer.substr(BUILD_TIMER.size()));
    return I18n::fmt("Build: %s"_t, {MessageArg::building(type)});
  }
  if (timer.starts_with(TRAIN_TIMER)) {
    const std::string_view type = Buildings::type_of(timer.substr(TRAIN_TIMER.size()));
    return I18n::fmt("Training: %s"_t, {MessageArg::building(type)});
  }
  return I18n::text(timer == ItemRules::HEAL_TIMER ? "Healing"_t : "Research"_t);
}

View<HelpRequest> request_of(const GameCore& core, std::string_view timer) {
  if (!live(core)) return requests(core)[timer];
  return joined(core) ? board(core)[board_key(core, timer)] : View<HelpRequest>();
}

bool requested(const GameCore& core, std::string_view timer) {
  return !request_of(core, timer).empty();
}

bool can_request(const GameCore& core, std::string_view timer) {
  return joined(core) && BaseRules::level(core, "comms") >= 1 && !requested(core, timer) &&
         ItemRules::timer_state(core, timer).left > 0;
}

CommandResult request_help(GameCore& core, std::string_view timer) {
  if (!joined(core)) return CommandResult::refused("Join an alliance first"_t);
  const int64_t hub = BaseRules::level(core, "comms");
  if (hub <= 0) return CommandResult::refused("Requires the Comms Hub"_t);
  if (!can_request(core, timer)) return CommandResult::refused("Help already requested"_t);

  const int64_t limit = Buildings::help_limit(hub);
  if (live(core)) {
    own_board(core).set(board_key(core, timer),
                        Edit<HelpRequest>{{"owner", core.who},
                                          {"name", signature(core)},
                                          {"timer", timer},
                                          {"what", timer_name(timer)},
                                          {"total", ItemRules::timer_state(core, timer).total},
                                          {"left", limit},
                                          {"got", 0},
                                          {"fresh", 0},
                                          {"by", List()},
                                          {"names", List()}});
  } else {
    own_requests(core).set(
        timer, Edit<HelpRequest>{{"left", limit}, {"next", core.now() + FIRST_HELP}, {"got", 0}});
  }
  core.touch(ChangeTopic::ALLIANCE);
  return CommandResult::done();
}

Views<HelpRequest> asks(const GameCore& core) {
  List open;
  if (!live(core) || !joined(core)) return open;
  for (auto [key, request] : board(core)) {
    if (can_help(core, request)) open.add(request);
  }
  return open;
}

int64_t others(const GameCore& core) {
  if (live(core)) return static_cast<int64_t>(asks(core).size());
  return core.section<Membership>("alliance").whole("others");
}

int64_t paid_helps(const GameCore& core, int64_t helps) {
  const View<Membership> alliance = core.section<Membership>("alliance");
  const bool same_day = alliance.whole("helps_day", -1) == GameDays::day(core);
  const int64_t paid = same_day ? alliance.whole("helps_today") : 0;
  return std::min(helps, std::max<int64_t>(0, HELPS_PER_DAY - paid));
}

CommandResult help_all(GameCore& core) {
  Edit<Membership> alliance = core.section<Membership>("alliance");
  const int64_t today = GameDays::day(core);
  if (alliance.whole("helps_day", -1) != today) {
    alliance.set("helps_day", today);
    alliance.set("helps_today", 0);
  }
  const int64_t pending = others(core);
  if (pending <= 0) return CommandResult::refused("Nobody needs help"_t);

  if (live(core)) {
    for (auto [key, request] : own_board(core)) {
      if (can_help(core, request)) help(core, request);
    }
  }

  const int64_t rewarded = paid_helps(core, pending);
  alliance.set("others", 0);
  alliance.set("helps_today", alliance.whole("helps_today") + rewarded);
  alliance.set("points", points(core) + POINTS_PER_HELP * rewarded);
  add_xp(core, XP_PER_HELP * rewarded);
  core.count("helps_given", pending);
  core.touch(ChangeTopic::ALLIANCE);
  return CommandResult::done({{"helped", pending}, {"points", POINTS_PER_HELP * rewarded}});
}

}  // namespace AllianceRules
}  // namespace kelbrin
