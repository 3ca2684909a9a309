// What a player does inside an alliance: joining, help, gifts, technology and the alliance store.
//
// Offline the allies are simulated. In the shared world the state section "guild" is one record for
// all members, and help and gifts travel through it.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "core/message_id.h"
#include "core/value.h"
#include "game/catalogue/bonuses.h"
#include "game/command_result.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace AllianceRules {

constexpr int64_t JOIN_HQ = 4;
constexpr int64_t DONATES_PER_DAY = 20;
constexpr int64_t HELPS_PER_DAY = 50;  // helps that earn points
constexpr int64_t POINTS_PER_HELP = 10;
constexpr int64_t POINTS_PER_DONATE = 20;
constexpr int64_t LEVEL_MAX = 20;
constexpr int64_t XP_PER_DONATE = 40;
constexpr int64_t XP_PER_HELP = 10;
constexpr double GIFT_HOURS = 2;  // between simulated gifts
constexpr size_t GIFTS_KEPT = 20;
constexpr size_t HELPER_NAMES = 5;

struct Tech {
  std::string_view id;
  MessageId name;
  BonusName key;       // that it feeds
  double step = 0.01;  // bonus a level
  int64_t max = 10;
};
extern const std::array<Tech, 6> TECH;
// Null for an unknown id.
const Tech* tech(std::string_view id);

struct StoreRow {
  std::string_view item;
  int64_t points = 0;
};
extern const std::array<StoreRow, 10> STORE;

// In the shared world, with a player of its own?
bool live(const GameCore& core);
bool joined(const GameCore& core);
View<Guild> guild(const GameCore& core);
// The alliance id, -1 when none.
int64_t index(const GameCore& core);
int64_t points(const GameCore& core);
std::string alliance_name(const GameCore& core);
std::string alliance_tag(const GameCore& core);

// The player's name as other members see it.
std::string signature(const GameCore& core);

// How many ask to join and wait for this player's answer.
int64_t applications(const GameCore& core);

// Brings records of older saves up to date.
void migrate(GameCore& core);
CommandResult join(GameCore& core, int64_t alliance);
// Makes the player a member; the guild record must be in the state already.
void enter(GameCore& core, int64_t alliance);
// A reason, when given, is mailed to the player.
void leave(GameCore& core, MessageId reason = {});

// The player's running jobs that allies can speed up.
std::vector<std::string> timers(const GameCore& core);
std::string timer_name(std::string_view timer);
// The player's help request on that timer, empty when none.
View<HelpRequest> request_of(const GameCore& core, std::string_view timer);
bool requested(const GameCore& core, std::string_view timer);
bool can_request(const GameCore& core, std::string_view timer);
CommandResult request_help(GameCore& core, std::string_view timer);
// Requests of other members that this player can help; empty offline.
Views<HelpRequest> asks(const GameCore& core);
int64_t others(const GameCore& core);
// How many of so many helps still earn points today.
int64_t paid_helps(const GameCore& core, int64_t helps);
CommandResult help_all(GameCore& core);

int64_t level(const GameCore& core);
int64_t xp(const GameCore& core);
int64_t level_need(int64_t level);
void add_xp(GameCore& core, int64_t amount);

int64_t tech_level(const GameCore& core, std::string_view tech);
int64_t tech_xp(const GameCore& core, std::string_view tech);
int64_t tech_need(int64_t level);
Dict donate_cost(const GameCore& core, std::string_view tech);
int64_t donates_left(const GameCore& core);
// Those that help nobody in this build are not offered.
bool is_of_use(const Tech& tech);
// Is there a technology left that can rise?
bool tech_can_rise(const GameCore& core);
CommandResult donate(GameCore& core, std::string_view tech);
// The alliance's share in a bonus, 0 outside an alliance.
double tech_bonus(const GameCore& core, std::string_view key);

Views<AllianceGift> gifts(const GameCore& core);
// A purchase gives every other member a chest by its price.
void gift_purchase(GameCore& core, std::string_view price);
std::string gift_kind(std::string_view price);
CommandResult open_gifts(GameCore& core);
CommandResult store_buy(GameCore& core, int64_t index);

void tick(GameCore& core);

}  // namespace AllianceRules
}  // namespace kelbrin
