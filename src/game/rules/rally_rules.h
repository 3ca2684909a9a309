// Joint attacks of the alliance: announced, gathering for ten minutes, then marching.
//
// State: "guild" {rallies: list of {id, leader, site, level, start, launch, arrive, power, in,
// with}, rally_log, rally_next, rally_id}; "alliance" {rally_marches: rally id → march id,
// rally_seen}.
#pragma once

#include <string>

#include "core/message_id.h"
#include "core/value.h"
#include "game/i18n.h"

namespace kelbrin {

class GameCore;

namespace RallyRules {

constexpr double GATHER = 600;  // seconds in which a rally can be joined
constexpr size_t LOG_SIZE = 6;

List list(const GameCore& core);
List log_list(const GameCore& core);
double next_at(const GameCore& core);
// The rally, or an empty record.
Dict find(const GameCore& core, int64_t rally);
bool gathering(const GameCore& core, const Dict& rally);
bool joined(const GameCore& core, const Dict& rally);
Dict target_army(const Dict& rally);
Message target_name(const GameCore& core, const Dict& rally);
// Empty when the player may join, else the reason.
MessageId can_join(const GameCore& core, int64_t rally);

void on_join(GameCore& core, int64_t rally, int64_t march);
// The joint battle when the player's march arrives; changes the march.
void battle(GameCore& core, Dict march);
CommandResult announce(GameCore& core);
void quit_all(GameCore& core);
void tick(GameCore& core);

}  // namespace RallyRules
}  // namespace kelbrin
