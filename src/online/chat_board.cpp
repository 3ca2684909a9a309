// Chat rows and seen marks.
#include "online/chat_board.h"

#include <algorithm>

#include "core/files.h"
#include "core/format.h"
#include "core/message_id.h"
#include "core/settings_file.h"
#include "core/side_files.h"
#include "core/text.h"
#include "game/game.h"
#include "game/i18n.h"
#include "online/chat_ids.h"
#include "online/net.h"

namespace kelbrin {

namespace {
// Turns the chat state held by Net into rows for display, and tracks what the player has seen and
// typed. The has_ methods compare lines with the seen marks, the seen_ methods move the marks and
// save them; both load the player's marks first through read_marks(). Drafts are kept in memory by
// player and place. A message that comes back waits there until draft() puts it before the typed
// text.
constexpr const char* SEEN_FILE = "chat_seen.cfg";
constexpr std::u32string_view MARKS = U"@＠";
}  // namespace

ChatBoard::ChatBoard(Net& net, Game& game) : net_(net), game_(game) {
  net.chat.returned.connect(*this, [this](const std::string& place, const std::string& text) {
    // Stored before came_back is raised, so that a listener who asks for the draft already finds
    // the text.
    drafts_[{net_.my_id(), place}].waiting.push_back(text);
    came_back(place);
  });
}

std::string ChatBoard::me() const {
  return game_.core.section<Profile>("profile").text("name", I18n::text("General"_t));
}

std::string ChatBoard::author_of(const View<Wire::ChatLine>& line) const {
  const std::string from = line.text("from");
  // Own lines carry the present profile name, not the one they were sent with. For others the name
  // in the line is the fallback.
  return from == net_.my_id()
             ? me()
             : net_.others.name_of(from, line.text("name", I18n::text("General"_t)));
}

std::vector<ChatLine> ChatBoard::world() const {
  std::vector<ChatLine> lines;
  const std::string own_id = net_.my_id(), own_name = me();
  for (const View<Wire::ChatLine> row : net_.chat.world_chat) {
    // The "w" keeps these ids apart from those of channels, which begin with the channel's id and
    // a dot.
    ChatLine line{"w" + plain_text(row["id"]), row.text("from"), author_of(row), row.text("text")};
    line.mine = line.from == own_id;
    line.mention = !line.mine && mentions(line.text, own_name);
    line.avatar = net_.others.avatar_of(line.from);
    line.at = row.num("at");
    lines.push_back(std::move(line));
  }
  return lines;
}

std::vector<ChatLine> ChatBoard::channel(std::string_view id) const {
  std::vector<ChatLine> lines;
  const View<Wire::Channel> entry = net_.chat.chats[id];
  const std::string own_id = net_.my_id();
  const auto avatar_of = [&](const std::string& player) {
    // Known players come first, then the channel's member list; a sender found in neither gets 0.
    if (net_.others.players.has(player)) return net_.others.avatar_of(player);
    for (const View<Wire::ChatMember> member : entry.records<Wire::ChatMember>("members")) {
      if (member.view("id") == player) return member.whole("avatar");
    }
    return int64_t{0};
  };
  for (const View<Wire::ChatLine> row : entry.records<Wire::ChatLine>("msgs")) {
    ChatLine line{std::string(id) + "." + plain_text(row["id"]), row.text("from"), author_of(row),
                  row.text("text")};
    line.mine = line.from == own_id;
    line.avatar = avatar_of(line.from);
    line.at = row.num("at");
    lines.push_back(std::move(line));
  }
  return lines;
}

bool ChatBoard::has_chat_unread(std::initializer_list<std::string_view> kinds) const {
  for (auto [id, entry] : net_.chat.chats) {
    // An empty list of kinds asks about every chat.
    const bool asked = kinds.size() == 0 ||
                       std::find(kinds.begin(), kinds.end(), ChatIds::kind_of(id)) != kinds.end();
    if (asked && net_.chat.chat_unread(id) > 0) return true;
  }
  return false;
}

std::vector<ChatBoard::BarLine> ChatBoard::latest(size_t count) const {
  constexpr size_t MOST_NAME = 24, MOST_TEXT = 120;
  const Views<Wire::ChatLine>& lines = net_.chat.world_chat;
  if (lines.empty()) {
    const MessageId state = net_.connected() ? "Quiet here — say hi to other generals"_t
                                             : "No connection to the server"_t;
    return {{trimmed(I18n::fmt("[World] %s"_t, {""})), I18n::text(state)}};
  }
  std::vector<BarLine> latest;
  // The lesser of the two is subtracted because the sizes are unsigned: 5 wanted of 3 lines starts
  // at 0 instead of wrapping round.
  for (size_t i = lines.size() - std::min(count, lines.size()); i < lines.size(); ++i) {
    const View<Wire::ChatLine> row = lines[static_cast<int64_t>(i)];
    const std::string name = harmless(author_of(row), MOST_NAME);
    latest.push_back({trimmed(I18n::fmt("[World] %s: %s"_t, {name, ""})),
                      harmless(row.view("text"), MOST_TEXT)});
  }
  return latest;
}

bool ChatBoard::mentions(std::string_view text, std::string_view name) {
  const std::u32string wanted = to_characters(to_lower(name)), in = to_characters(to_lower(text));
  // An empty name would match any at sign that no letter, digit or underscore follows.
  if (trimmed(name).empty()) return false;
  for (size_t at = 0; at < in.size(); ++at) {
    if (MARKS.find(in[at]) == std::u32string_view::npos ||
        in.compare(at + 1, wanted.size(), wanted) != 0)
      continue;
    // The name must end here: for "Ann", "@ann!" counts and "@anna" does not. The search then goes
    // on, as a later mark may still fit.
    const size_t behind = at + 1 + wanted.size();
    if (behind >= in.size() ||
        !(is_letter(in[behind]) || is_digit(in[behind]) || in[behind] == '_'))
      return true;
  }
  return false;
}

bool ChatBoard::has_mention() {
  read_marks();
  const std::string own_id = net_.my_id(), own_name = me();
  for (const View<Wire::ChatLine> row : net_.chat.world_chat) {
    if (row.whole("id") > world_seen_ && row.view("from") != own_id &&
        mentions(row.view("text"), own_name))
      return true;
  }
  return false;
}

bool ChatBoard::has_admin_unread() {
  // Admins go by the unread counts of the threads; everyone else compares the times of the admin's
  // lines with their own mark.
  if (net_.session.admin) {
    return std::ranges::any_of(
        net_.chat.admin_threads,
        [](const View<Wire::SupportThread>& thread) { return thread.num("unread") > 0; });
  }
  read_marks();
  return std::ranges::any_of(net_.chat.admin_chat, [this](const View<Wire::SupportLine>& line) {
    return line.view("from") == "admin" && line.num("at") > admin_seen_;
  });
}

bool ChatBoard::has_new() {
  return has_mention() || has_admin_unread() || has_chat_unread();
}

void ChatBoard::seen_world() {
  if (net_.chat.world_chat.empty()) return;
  read_marks();
  const int64_t newest = net_.chat.world_chat[-1].whole("id");
  // Nothing new, so the file is not written again.
  if (newest == world_seen_) return;
  world_seen_ = newest;
  save_marks();
}

void ChatBoard::seen_admin() {
  if (net_.chat.admin_chat.empty()) return;
  read_marks();
  const double newest = net_.chat.admin_chat[-1].num("at");
  if (newest == admin_seen_) return;
  admin_seen_ = newest;
  save_marks();
}

std::string ChatBoard::draft(const std::string& place) {
  Draft& draft = drafts_[{net_.my_id(), place}];
  // Returned texts go in front, oldest first: "hi" and "ok" before a typed "yo" give "hi ok yo".
  // The first that would pass the limit stops the loop and waits with those after it, which keeps
  // their order.
  while (!draft.waiting.empty()) {
    // Whoever types on blindly begins a new word.
    const std::string back = draft.back + draft.waiting.front() + " ";
    const std::string all = trimmed(back + draft.typed);
    if (character_count(all) > Chats::MOST_TEXT) break;
    draft.back = back;
    draft.waiting.erase(draft.waiting.begin());
  }
  return draft.back + draft.typed;
}

void ChatBoard::keep_draft(const std::string& place, const std::string& text) {
  Draft& draft = drafts_[{net_.my_id(), place}];
  // Undoes what draft() joined. With "hi " in front, "hi yo" leaves "yo" as typed; if the front
  // was edited, as in "h yo", the whole text counts as typed.
  if (!text.starts_with(draft.back)) draft.back.clear();
  draft.typed = text.substr(draft.back.size());
}

// Another player on the same device has marks of their own.
void ChatBoard::read_marks() {
  const std::string player = net_.my_id();
  // A mark below zero means not read yet. The max below lifts it to at least 0, so the file is
  // read once per player.
  if (world_seen_ >= 0 && marks_of_ == player) return;
  marks_of_ = player;
  SideFiles::finish();
  const SettingsFile file = SettingsFile::read(user_files(), SEEN_FILE);
  const std::string section = "chat_" + player;
  world_seen_ = std::max<int64_t>(0, to_whole(file.num(section, "world")));
  admin_seen_ = file.num(section, "admin");
}

void ChatBoard::save_marks() {
  SideFiles::finish();
  // Read afresh and changed in one section only, so the marks of other players in the file
  // survive.
  SettingsFile file = SettingsFile::read(user_files(), SEEN_FILE);
  // Filed under the player the marks were read for, which need not be the one signed in by now.
  const std::string section = "chat_" + marks_of_;
  file.set(section, "world", world_seen_);
  file.set(section, "admin", admin_seen_);
  SideFiles::write(SEEN_FILE, file.written());
}

}  // namespace kelbrin
