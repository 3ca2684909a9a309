// Joint attacks of the alliance: announced, gathering for ten minutes, then marching.
#pragma once

#include <string>

#include "core/message_id.h"
#include "core/value.h"
#include "game/i18n.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace RallyRules {

constexpr double GATHER = 600;  // seconds in which a rally can be joined
constexpr size_t LOG_SIZE = 6;

Views<Rally> list(const GameCore& core);
Views<RallyLogEntry> log_list(const GameCore& core);
double next_at(const GameCore& core);
// The rally, or an empty record.
View<Rally> find(const GameCore& core, int64_t rally);
bool gathering(const GameCore& core, const View<Rally>& rally);
bool joined(const GameCore& core, const View<Rally>& rally);
Edit<BattleSide> target_army(const View<Rally>& rally);
Message target_name(const GameCore& core, const View<Rally>& rally);
// Empty when the player may join, else the reason.
MessageId can_join(const GameCore& core, int64_t rally);

// The joint battle of that squad and the allies. The losses are the squad's own.
Edit<BattleReport> fight(const GameCore& core, const View<Rally>& rally, const View<>& squad,
                         const Views<>& heroes, std::string_view tank);
void on_join(GameCore& core, int64_t rally, int64_t march);
// The joint battle when the player's march arrives; changes the march.
void battle(GameCore& core, Edit<March> march);
CommandResult announce(GameCore& core);
void quit_all(GameCore& core);
// Another world has other targets.
void forget(Edit<Guild> guild);
void tick(GameCore& core);

}  // namespace RallyRules
}  // namespace kelbrin
