#include "game/rules/mail_rules.h"

#include "core/message_id.h"
#include "game/game_core.h"

namespace kelbrin::MailRules {

namespace {

int64_t position(const Views<Letter>& letters, int64_t id) {
  for (size_t i = 0; i < letters.size(); ++i) {
    if (letters[i].whole("id") == id) return static_cast<int64_t>(i);
  }
  return -1;
}

// Empty when there is none.
Edit<Letter> own_letter(GameCore& core, int64_t id) {
  Edits<Letter> letters = core.list<Letter>("mail");
  const int64_t place = position(letters, id);
  return place < 0 ? Edit<Letter>{} : letters[place];
}

bool claimed(const View<Letter>& letter) {
  return letter.flag("claimed");
}

// Read and claimed letters go first, the oldest of them; else the oldest of all.
void drop_one(Edits<Letter> letters) {
  for (size_t i = letters.size(); i-- > 0;) {
    const View<Letter> letter = letters[i];
    if (letter.flag("read") && claimed(letter)) return letters.remove(i);
  }
  letters.remove(letters.size() - 1);
}

}  // namespace

int64_t send(GameCore& core, const Message& title, const Message& body, const RewardBundle& attach,
             std::string_view kind, const View<BattleReport>& report) {
  Edit<SavedGame> game = core.state;
  const int64_t id = game.whole("mail_seq") + 1;
  game.set("mail_seq", id);
  Edit<Letter> letter{{"id", id},      {"kind", kind},     {"time", core.now()},
                      {"read", false}, {"attach", attach}, {"claimed", attach.empty()}};
  title.write(letter, I18n::TITLE_FIELDS);
  body.write(letter, I18n::BODY_FIELDS);
  if (!report.empty()) letter.set("report", report);
  Edits<Letter> letters = core.list<Letter>("mail");
  letters.insert(0, letter);
  while (letters.size() > MAX_MAIL) drop_one(letters);
  core.touch(ChangeTopic::MAIL);
  return id;
}

Edit<NewsItem> link(int64_t letter) {
  return {{"target", "mail:" + std::to_string(letter)}};
}

View<Letter> find(const GameCore& core, int64_t id) {
  const Views<Letter> letters = core.list<Letter>("mail");
  const int64_t place = position(letters, id);
  return place < 0 ? View<Letter>() : letters[place];
}

bool archived(const View<Letter>& letter) {
  return letter.flag("archived");
}

int64_t unread(const GameCore& core) {
  int64_t count = 0;
  for (const View<Letter> letter : core.list<Letter>("mail")) {
    if (!letter.flag("read") && !archived(letter)) ++count;
  }
  return count;
}

CommandResult read(GameCore& core, int64_t id) {
  Edit<Letter> letter = own_letter(core, id);
  if (letter.empty()) return CommandResult::refused("No such mail"_t);
  letter.set("read", true);
  core.touch(ChangeTopic::MAIL);
  return CommandResult::done();
}

CommandResult claim(GameCore& core, int64_t id) {
  Edit<Letter> letter = own_letter(core, id);
  if (letter.empty() || claimed(letter)) return CommandResult::refused("Nothing to claim"_t);
  letter.set("claimed", true);
  letter.set("read", true);
  core.grant(letter.dict("attach"), Message::read(letter, I18n::TITLE_FIELDS));
  core.touch(ChangeTopic::MAIL);
  return CommandResult::done();
}

CommandResult claim_all(GameCore& core) {
  Dict all;
  for (Edit<Letter> letter : core.list<Letter>("mail")) {
    letter.set("read", true);
    if (claimed(letter)) continue;
    letter.set("claimed", true);
    for (auto [id, amount] : letter.dict("attach"))
      all.set(id, capped_add(all.whole(id), amount.whole()));
  }
  if (!all.empty()) core.grant(all, "Mail attachments"_t);
  core.touch(ChangeTopic::MAIL);
  return CommandResult::done();
}

CommandResult remove(GameCore& core, int64_t id) {
  Edits<Letter> letters = core.list<Letter>("mail");
  const int64_t place = position(letters, id);
  if (place < 0) return CommandResult::refused("No such mail"_t);
  Edit<Letter> letter = letters[place];
  if (!claimed(letter)) return CommandResult::refused("Claim the attachment first"_t);
  if (archived(letter)) {
    letters.remove(place);
  } else {
    letter.set("archived", true);
    letter.set("read", true);
  }
  core.touch(ChangeTopic::MAIL);
  return CommandResult::done();
}

CommandResult remove_all(GameCore& core, bool from_archive) {
  Edits<Letter> letters = core.list<Letter>("mail");
  for (size_t i = letters.size(); i-- > 0;) {
    Edit<Letter> letter = letters[i];
    if (!claimed(letter) || archived(letter) != from_archive) continue;
    if (from_archive) {
      letters.remove(i);
    } else {
      letter.set("archived", true);
      letter.set("read", true);
    }
  }
  core.touch(ChangeTopic::MAIL);
  return CommandResult::done();
}

}  // namespace kelbrin::MailRules
