// Sending chat lines, and keeping the copies that the server fills.
#include "online/chats.h"

#include "core/format.h"
#include "core/message_id.h"
#include "core/text.h"
#include "game/i18n.h"
#include "online/chat_ids.h"
#include "online/session.h"

namespace kelbrin {

namespace {
// The admin's automatic lines begin with this sign and disturb nobody.
constexpr std::string_view AUTOMATIC = "⚡";

// The newest of these lines, with one more behind them.
List followed_by(const Views<Wire::ChatLine>& lines, const View<Wire::ChatLine>& line) {
  List newest;
  for (size_t i = lines.size() - std::min(lines.size(), Chats::LINES - 1); i < lines.size(); ++i)
    newest.add(lines[static_cast<int64_t>(i)]);
  newest.add(line);
  return newest;
}

// What an admin and this player have written to each other.
Views<Wire::SupportLine> lines_with(const Views<Wire::SupportThread>& threads,
                                    std::string_view player) {
  for (const View<Wire::SupportThread> thread : threads) {
    if (thread.view("id") == player) return thread.records<Wire::SupportLine>("msgs");
  }
  return {};
}
}  // namespace

const MessageRow<Chats> Chats::MESSAGES[] = {
    on<&Chats::on_world_chat>,     on<&Chats::on_world_chat_add>, on<&Chats::on_world_chat_slow>,
    on<&Chats::on_chat_list>,      on<&Chats::on_chat_chan>,      on<&Chats::on_chat_gone>,
    on<&Chats::on_chat_add>,       on<&Chats::on_chat_error>,     on<&Chats::on_admin_chat>,
    on<&Chats::on_admin_chat_all>, on<&Chats::on_admin_reply>,    on<&Chats::on_calls>,
    on<&Chats::on_call_status>,    on<&Chats::on_call_result>,
};

bool Chats::on_message(const View<>& message) {
  return hand_out(MESSAGES, *this, message);
}

bool Chats::world_chat_send(std::string_view text) {
  return deliver_line(WORLD, text, Wire::make<Wire::SayWorld>({{"text", text}}));
}
bool Chats::chat_say(std::string_view channel, std::string_view text) {
  return deliver_line(channel, text, Wire::make<Wire::Say>({{"c", channel}, {"text", text}}));
}
void Chats::chat_sync() {
  say<Wire::Sync>({});
}
bool Chats::chat_group_new(std::string_view title, const Views<>& ids) {
  return deliver<Wire::GroupNew>({{"title", title}, {"ids", ids}});
}
bool Chats::chat_group_rename(std::string_view channel, std::string_view title) {
  return deliver<Wire::GroupRename>({{"c", channel}, {"title", title}});
}
bool Chats::chat_group_add(std::string_view channel, const Views<>& ids) {
  return deliver<Wire::GroupAdd>({{"c", channel}, {"ids", ids}});
}
bool Chats::chat_group_leave(std::string_view channel) {
  return deliver<Wire::GroupLeave>({{"c", channel}});
}

void Chats::chat_read(std::string_view channel) {
  if (!chats.has(channel)) return;
  Edit<Wire::Channel> entry = chats.own(channel);
  const auto lines = entry.records<Wire::ChatLine>("msgs");
  if (lines.empty()) return;
  const int64_t newest = lines[-1].whole("id");
  if (entry.whole("read") >= newest) return;
  entry.set("read", newest);
  say<Wire::Read>({{"c", channel}, {"id", newest}});
}

bool Chats::admin_chat_send(std::string_view text, std::string_view to) {
  Edit<Wire::SaySupport> message = Wire::make<Wire::SaySupport>({{"text", text}});
  if (!to.empty()) message.set("to", to);
  return deliver_line(to.empty() ? ADMIN : to, text, message);
}
void Chats::admin_chat_read(std::string_view player) {
  say<Wire::ReadSupport>({{"with", player}});
}
bool Chats::admin_cmd(std::string_view command, std::string_view player) {
  const auto message = Wire::make<Wire::Admin>({{"cmd", command}, {"id", player}});
  if (!player.empty()) return deliver(message);
  send(message);  // pages ask for the list by themselves
  return true;
}
bool Chats::call_send(std::string_view text, std::string_view to, bool alliance) {
  return deliver<Wire::Call>({{"text", text}, {"to", to}, {"alliance", alliance}});
}
void Chats::call_ack(std::string_view call) {
  List others;
  for (const View<Wire::OpenCall> open : calls) {
    if (plain_text(open["id"]) != call) others.add(open);
  }
  calls = others;
  calls_changed.raise();
  say<Wire::CallAck>({{"id", call}});
}

int64_t Chats::chat_unread(std::string_view channel) const {
  const View<Wire::Channel> entry = chats[channel];
  const int64_t read = entry.whole("read");
  const std::string own_id = session_.my_id();
  int64_t count = 0;
  for (const View<Wire::ChatLine> line : entry.records<Wire::ChatLine>("msgs"))
    count += line.whole("id") > read && line.view("from") != own_id;
  return count;
}

std::string Chats::chat_dm_id(std::string_view player) const {
  return ChatIds::dm_id(session_.my_id(), player);
}

// ── Own lines on their way ──────────────────────────────────────────────────────────────────────

bool Chats::deliver_line(std::string_view place, std::string_view text, const View<>& message) {
  if (!deliver(message)) return false;
  said_.push_back(
      {std::string(kind_of(message)), std::string(place), std::string(text), session_.my_id()});
  return true;
}

void Chats::line_shown(std::string_view place, std::string_view text) {
  const auto line = std::ranges::find_if(
      said_, [&](const Said& said) { return said.place == place && said.text == text; });
  if (line != said_.end()) said_.erase(line);
}

// The server answers in the order in which it was asked, so it is the oldest one there.
void Chats::line_refused(bool in_world) {
  const auto line = std::ranges::find_if(
      said_, [in_world](const Said& said) { return (said.place == WORLD) == in_world; });
  if (line == said_.end()) return;
  const Said said = std::move(*line);
  said_.erase(line);
  returned.raise(said.place, said.text);
}

void Chats::on_lost() {
  for (Said& said : std::exchange(said_, {})) {
    said.known = newest_at(said);
    lost_.push_back(std::move(said));
  }
}

double Chats::newest_at(const Said& said) const {
  if (said.place == WORLD) return world_chat[-1].num("at");
  if (said.kind == Wire::Say::KIND)
    return chats[said.place].records<Wire::ChatLine>("msgs")[-1].num("at");
  return (said.place == ADMIN ? admin_chat : lines_with(admin_threads, said.place))[-1].num("at");
}

// What he has said there and the server does not show comes back. Lines that were known before are
// older, even if they read the same.
template <class Line>
void Chats::settle_lost(std::string_view place, const Views<Line>& lines, std::string_view author) {
  std::vector<Said> missing;
  std::erase_if(lost_, [&](const Said& said) {
    const bool told = said.place == place && said.by == session_.my_id();
    if (told) missing.push_back(said);
    return told;
  });
  for (const View<Line> line : lines) {
    if (line.view("from") != author) continue;
    const auto arrived = std::ranges::find_if(missing, [&line](const Said& said) {
      return said.text == line.view("text") && said.known < line.num("at");
    });
    if (arrived != missing.end()) missing.erase(arrived);
  }
  for (const Said& said : missing) returned.raise(said.place, said.text);
}

// ── What the server tells ───────────────────────────────────────────────────────────────────────

void Chats::on_world_chat(const View<Wire::WorldChat>& message) {
  world_chat = message.records<Wire::ChatLine>("msgs");
  settle_lost(WORLD, world_chat, session_.my_id());
  world_chat_changed.raise();
}
void Chats::on_world_chat_add(const View<Wire::WorldChatAdd>& message) {
  const auto line = message.record<Wire::ChatLine>("m");
  world_chat = followed_by(world_chat, line);
  if (line.view("from") == session_.my_id()) line_shown(WORLD, line.view("text"));
  world_chat_changed.raise();
}
void Chats::on_world_chat_slow(const View<Wire::WorldChatSlow>&) {
  show_notice(I18n::text("Too fast — wait a couple of seconds"_t));
  line_refused(true);
}

void Chats::on_chat_list(const View<Wire::ChatList>& message) {
  chats = EditMap<Wire::Channel>(Dict());
  for (const View<Wire::Channel> channel : message.records<Wire::Channel>("chans")) {
    if (channel.has("c")) chats.set(channel.view("c"), channel);
  }
  for (const Said& said : std::vector(lost_)) {
    if (said.kind != Wire::Say::KIND) continue;
    const View<Wire::Channel> channel = chats[said.place];
    const auto lines = channel.records<Wire::ChatLine>("msgs");
    // Whoever has written there has read it: its lines follow later.
    if (lines.empty() && channel.whole("read") > 0) continue;
    settle_lost(said.place, lines, session_.my_id());
  }
  chats_changed.raise();
}
void Chats::on_chat_chan(const View<Wire::ChatChannel>& message) {
  const auto channel = message.record<Wire::Channel>("ch");
  const std::string id = channel.text("c");
  // The first line brings its channel along.
  const auto lines = channel.records<Wire::ChatLine>("msgs");
  const View<Wire::ChatLine> newest = lines[-1];
  if (newest.view("from") == session_.my_id() &&
      !(newest == chats[id].records<Wire::ChatLine>("msgs")[-1]))
    line_shown(id, newest.view("text"));
  settle_lost(id, lines, session_.my_id());
  chats.set(id, channel);
  chats_changed.raise();
}
void Chats::on_chat_gone(const View<Wire::ChatGone>& message) {
  chats.remove(message.view("c"));
  chats_changed.raise();
}
void Chats::on_chat_add(const View<Wire::ChatAdd>& message) {
  const std::string id = message.text("c");
  if (!chats.has(id)) {
    chats.set(id, Edit<Wire::Channel>{{"c", id},
                                      {"title", ""},
                                      {"owner", ""},
                                      {"members", List()},
                                      {"msgs", List()},
                                      {"read", 0},
                                      {"write", true}});
  }
  Edit<Wire::Channel> channel = chats.own(id);
  const auto line = message.record<Wire::ChatLine>("m");
  channel.set("msgs", followed_by(channel.records<Wire::ChatLine>("msgs"), line));
  if (line.view("from") == session_.my_id()) {
    channel.set("read", line["id"]);
    line_shown(id, line.view("text"));
  }
  chats_changed.raise();
}
void Chats::on_chat_error(const View<Wire::ChatError>& message) {
  show_notice(I18n::show(message));
  if (message.flag("line", true)) line_refused(false);
}

void Chats::on_admin_chat(const View<Wire::SupportChat>& message) {
  const auto lines = message.records<Wire::SupportLine>("msgs");
  const View<Wire::SupportLine> newest = lines[-1];
  // The server keeps the newest lines only, so their number says nothing.
  if (!lines.empty() && !admin_chat.empty() && !(newest == admin_chat[-1])) {
    const std::string_view text = newest.view("text");
    if (newest.view("from") == "admin" && !text.starts_with(AUTOMATIC)) {
      show_notice(I18n::fmt("Admin: %s"_t, {first_characters(text, 80)}));
    }
  }
  if (newest.view("from") == session_.my_id()) line_shown(ADMIN, newest.view("text"));
  admin_chat = lines;
  settle_lost(ADMIN, lines, session_.my_id());
  admin_chat_changed.raise();
}
void Chats::on_admin_chat_all(const View<Wire::SupportThreads>& message) {
  const auto before = std::exchange(admin_threads, message.records<Wire::SupportThread>("threads"));
  for (const View<Wire::SupportThread> thread : admin_threads) {
    // They come again whenever somebody writes in any of them.
    const std::string_view player = thread.view("id");
    const auto newest = thread.records<Wire::SupportLine>("msgs")[-1];
    if (newest.view("from") == ADMIN && !(newest == lines_with(before, player)[-1]))
      line_shown(player, newest.view("text"));
  }
  for (const Said& said : std::vector(lost_)) {
    if (said.kind == Wire::SaySupport::KIND && said.place != ADMIN)
      settle_lost(said.place, lines_with(admin_threads, said.place), ADMIN);
  }
  admin_chat_changed.raise();
}
void Chats::on_admin_reply(const View<Wire::AdminReply>& message) {
  admin_reply.raise(message.text("cmd"), message.text("id"),
                    message.record<Wire::AdminResult>("r"));
}

void Chats::on_calls(const View<Wire::Calls>& message) {
  calls = message.records<Wire::OpenCall>("list");
  calls_changed.raise();
}
void Chats::on_call_status(const View<Wire::CallStatus>& message) {
  for (const View<Wire::OwnCall> call : message.records<Wire::OwnCall>("list")) {
    const Views<> acks = call.list("acks");
    for (const View<Wire::OwnCall> old : call_status) {
      if (old["id"] == call["id"] && acks.size() > old.list("acks").size())
        show_notice(I18n::fmt("%s got your ALERT"_t, {acks[-1].text()}));
    }
  }
  call_status = message.records<Wire::OwnCall>("list");
  calls_changed.raise();
}
void Chats::on_call_result(const View<Wire::CallResult>& message) {
  show_notice(message.flag("ok") ? I18n::text("ALERT sent"_t) : I18n::show(message));
}

}  // namespace kelbrin
