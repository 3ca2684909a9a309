// The mailbox: letters with attachments and battle reports. Title and body are messages
// (I18n::TITLE_FIELDS, BODY_FIELDS).
#pragma once

#include <string_view>

#include "core/value.h"
#include "game/amounts.h"
#include "game/i18n.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace MailRules {

constexpr size_t MAX_MAIL = 60;  // archived letters included

// Answers the letter's id.
int64_t send(GameCore& core, const Message& title, const Message& body,
             const RewardBundle& attach = {}, std::string_view kind = "system",
             const View<BattleReport>& report = {});
// For news that lead to the letter.
Edit<NewsItem> link(int64_t letter);
// The letter, or an empty record.
View<Letter> find(const GameCore& core, int64_t id);
bool archived(const View<Letter>& letter);
// Letters neither read nor archived.
int64_t unread(const GameCore& core);

CommandResult read(GameCore& core, int64_t id);
CommandResult claim(GameCore& core, int64_t id);
CommandResult claim_all(GameCore& core);
// Archives a letter, or deletes an archived one.
CommandResult remove(GameCore& core, int64_t id);
CommandResult remove_all(GameCore& core, bool from_archive);

}  // namespace MailRules
}  // namespace kelbrin
