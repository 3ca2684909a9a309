// Reading conversations and players.
#include "pages/chat_talks.h"

#include <algorithm>

#include "core/text.h"
#include "game/i18n.h"
#include "kit/chrome.h"
#include "online/chat_ids.h"
#include "shell/client.h"

namespace kelbrin::ChatTalks {

namespace {

constexpr size_t MOST_PLAYERS = 40;
constexpr size_t MOST_NOTE = 60;  // characters of the last line

struct Talk {
  double at;  // of the last line
  TileRow row;
};

std::string general() {
  return I18n::text("General"_t);
}

std::string short_note(const std::string& text) {
  return harmless(text, MOST_NOTE);
}

std::string count_text(int64_t count) {
  return count > 0 ? std::to_string(count) : std::string();
}

bool holds(std::string_view name, std::string_view lower_part) {
  return to_lower(name).find(lower_part) != std::string::npos;
}

bool lists(std::string_view filter, std::string_view kind) {
  if (kind == ChatIds::GROUP) return filter != "private";
  return filter != "group" && (kind == ChatIds::PRIVATE || kind == ADMIN);
}

void add_support(std::vector<Talk>& talks) {
  const Views<Wire::SupportLine>& lines = net().chat.admin_chat;
  const View<Wire::SupportLine> last = lines[-1];
  const std::string note =
      lines.empty() ? I18n::text("Write to the game admin"_t) : short_note(last.text("text"));
  talks.push_back({last.num("at"),
                   {.id = std::string(ADMIN),
                    .title = "Admin"_t,
                    .texture = face_of(ADMIN, {}),
                    .note = note,
                    .unread = Client::get().chat_board.has_admin_unread()}});
}

void add_threads(std::vector<Talk>& talks, const std::string& search,
                 const std::set<std::string>& banned) {
  for (const View<Wire::SupportThread> thread : net().chat.admin_threads) {
    const std::string id = thread.text("id");
    const std::string name = net().others.name_of(id, thread.text("name", general()));
    const auto lines = thread.records<Wire::SupportLine>("msgs");
    if (id == net().my_id()) continue;
    if (search.empty() ? lines.empty() : !holds(name, search)) continue;
    std::string title = harmless(name);
    if (thread.flag("online")) title += I18n::text("  · online"_t);
    if (banned.contains(id)) title += I18n::text("  · banned"_t);
    const View<Wire::SupportLine> last = lines[-1];
    const int64_t unread = thread.whole("unread");
    talks.push_back({last.num("at"),
                     {.id = id,
                      .title = title,
                      .texture = face_of(id, name),
                      .note = lines.empty() ? I18n::text("No messages — write first"_t)
                                            : short_note(last.text("text")),
                      .unread = unread > 0,
                      .value = count_text(unread)}});
  }
  if (search.empty()) return;
  // Who never wrote has no thread yet.
  for (TileRow& player : players(search)) {
    if (!support_thread(player.id).empty()) continue;
    player.note = I18n::text("No messages — write first"_t);
    talks.push_back({0, std::move(player)});
  }
}

void add_channels(std::vector<Talk>& talks, std::string_view filter) {
  for (const auto& [id, channel] : net().chat.chats) {
    const std::string_view kind = ChatIds::kind_of(id);
    if ((kind != ChatIds::GROUP && kind != ChatIds::PRIVATE) || !lists(filter, kind)) continue;
    const auto lines = channel.records<Wire::ChatLine>("msgs");
    if (kind == ChatIds::PRIVATE && lines.empty()) continue;
    const View<Wire::ChatLine> last = lines[-1];
    const std::string title = title_of(id);
    const int64_t unread = net().chat.chat_unread(id);
    talks.push_back(
        {last.num("at"),
         {.id = std::string(id),
          .title = harmless(title),
          .texture = face_of(partner_of(id), title),
          .note = lines.empty() ? I18n::fmt("%d players"_t, {channel.list("members").size()})
                                : short_note(Client::get().chat_board.author_of(last) + ": " +
                                             last.text("text")),
          .unread = unread > 0,
          .value = count_text(unread)}});
  }
}

}  // namespace

std::string partner_of(std::string_view channel) {
  if (ChatIds::kind_of(channel) != ChatIds::PRIVATE) return {};
  const std::vector<std::string> both = split(channel.substr(channel.find(':') + 1), '~');
  if (both.size() > 1 && !both[1].empty() && both[1] != net().my_id()) return both[1];
  return both.empty() ? std::string() : both[0];
}

std::string title_of(std::string_view channel) {
  const View<Wire::Channel> entry = net().chat.chats[channel];
  if (ChatIds::kind_of(channel) != ChatIds::PRIVATE) {
    const std::string title = entry.text("title");
    return title.empty() ? I18n::text("chat.group"_t) : title;
  }
  const std::string partner = partner_of(channel);
  const ViewMap<OtherPlayer>& players = net().others.players;
  if (players.has(partner)) return players[partner].text("name", general());
  for (const View<Wire::ChatLine> line : entry.records<Wire::ChatLine>("msgs")) {
    if (line.view("from") == partner) return line.text("name", general());
  }
  return general();
}

int64_t avatar_of(std::string_view player) {
  return player == ADMIN ? Chrome::avatar_index("Admin") + 1 : net().others.avatar_of(player);
}

TextureRef face_of(std::string_view player, std::string_view name) {
  return Chrome::avatar(name, player.empty() ? 0 : avatar_of(player));
}

std::string about(std::string_view player) {
  const View<OtherPlayer> entry = net().others.players[player];
  if (entry.empty()) return {};
  const MessageId presence = entry.flag("online") ? "online"_t : "offline"_t;
  return I18n::fmt("HQ %d · %s"_t, {entry.whole("hq", 1), I18n::text(presence)});
}

View<Wire::SupportThread> support_thread(std::string_view player) {
  for (const View<Wire::SupportThread> thread : net().chat.admin_threads) {
    if (thread.view("id") == player) return thread;
  }
  return {};
}

std::vector<TileRow> players(std::string_view name, std::string_view channel) {
  const std::string wanted = to_lower(trimmed(name));
  std::set<std::string, std::less<>> members;
  const View<Wire::Channel> talk = net().chat.chats[channel];
  for (const View<Wire::ChatMember> member : talk.records<Wire::ChatMember>("members")) {
    members.insert(member.text("id"));
  }
  std::vector<std::pair<std::string, std::string>> found;  // name, id
  for (const auto& [id, player] : net().others.players) {
    const std::string called = player.text("name", general());
    if (player.flag("bot") || id == net().my_id() || members.contains(id)) continue;
    if (holds(called, wanted)) found.emplace_back(called, id);
  }
  std::ranges::stable_sort(
      found, [](const auto& a, const auto& b) { return natural_less(a.first, b.first); });
  found.resize(std::min(found.size(), MOST_PLAYERS));
  std::vector<TileRow> rows;
  for (const auto& [called, id] : found) {
    rows.push_back(
        {.id = id, .title = harmless(called), .texture = face_of(id, called), .note = about(id)});
  }
  return rows;
}

std::vector<TileRow> talks(std::string_view filter, std::string_view search,
                           const std::set<std::string>& banned) {
  const bool admin = net().session.admin;
  const std::string wanted = to_lower(trimmed(search));
  if (!admin && !wanted.empty()) return players(wanted);
  std::vector<Talk> talks;
  if (lists(filter, ADMIN)) admin ? add_threads(talks, wanted, banned) : add_support(talks);
  if (wanted.empty()) add_channels(talks, filter);
  std::ranges::stable_sort(talks, std::greater(), &Talk::at);
  std::vector<TileRow> rows;
  for (Talk& talk : talks) rows.push_back(std::move(talk.row));
  return rows;
}

}  // namespace kelbrin::ChatTalks
