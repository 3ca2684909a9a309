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

void add_line(List lines, const Dict& line) {
  lines.add(line);
  while (lines.size() > Chats::LINES) lines.remove(0);
}
}  // namespace

const MessageRow<Chats, const Dict&> Chats::MESSAGES[] = {
    {MessageKind::WORLD_CHAT, &Chats::on_world_chat},
    {MessageKind::WORLD_CHAT_ADD, &Chats::on_world_chat_add},
    {MessageKind::WORLD_CHAT_SLOW, &Chats::on_world_chat_slow},
    {MessageKind::CHAT_LIST, &Chats::on_chat_list},
    {MessageKind::CHAT_CHAN, &Chats::on_chat_chan},
    {MessageKind::CHAT_GONE, &Chats::on_chat_gone},
    {MessageKind::CHAT_ADD, &Chats::on_chat_add},
    {MessageKind::CHAT_ERROR, &Chats::on_chat_error},
    {MessageKind::ADMIN_CHAT, &Chats::on_admin_chat},
    {MessageKind::ADMIN_CHAT_ALL, &Chats::on_admin_chat_all},
    {MessageKind::ADMIN_REPLY, &Chats::on_admin_reply},
    {MessageKind::CALLS, &Chats::on_calls},
    {MessageKind::CALL_STATUS, &Chats::on_call_status},
    {MessageKind::CALL_RESULT, &Chats::on_call_result},
};

bool Chats::on_message(const Dict& message) {
  return hand_out(MESSAGES, *this, message.view("t"), message);
}

bool Chats::world_chat_send(std::string_view text) {
  return deliver({{"t", MessageKind::CHAT_WORLD}, {"text", text}});
}
bool Chats::chat_say(std::string_view channel, std::string_view text) {
  return deliver({{"t", MessageKind::CHAT_SAY}, {"c", channel}, {"text", text}});
}
void Chats::chat_sync() {
  send({{"t", MessageKind::CHAT_SYNC}});
}
bool Chats::chat_group_new(std::string_view title, const List& ids) {
  return deliver({{"t", MessageKind::CHAT_GROUP_NEW}, {"title", title}, {"ids", ids}});
}
bool Chats::chat_group_rename(std::string_view channel, std::string_view title) {
  return deliver({{"t", MessageKind::CHAT_GROUP_RENAME}, {"c", channel}, {"title", title}});
}
bool Chats::chat_group_add(std::string_view channel, const List& ids) {
  return deliver({{"t", MessageKind::CHAT_GROUP_ADD}, {"c", channel}, {"ids", ids}});
}
bool Chats::chat_group_leave(std::string_view channel) {
  return deliver({{"t", MessageKind::CHAT_GROUP_LEAVE}, {"c", channel}});
}

void Chats::chat_read(std::string_view channel) {
  Dict entry = chats.dict(channel);
  const List lines = entry.list("msgs");
  if (lines.empty()) return;
  const int64_t newest = lines[-1].dict().whole("id");
  if (entry.whole("read") >= newest) return;
  entry.set("read", newest);
  send({{"t", MessageKind::CHAT_READ}, {"c", channel}, {"id", newest}});
}

bool Chats::admin_chat_send(std::string_view text, std::string_view to) {
  Dict message{{"t", MessageKind::CHAT_ADMIN}, {"text", text}};
  if (!to.empty()) message.set("to", to);
  return deliver(message);
}
void Chats::admin_chat_read(std::string_view player) {
  send({{"t", MessageKind::CHAT_ADMIN_READ}, {"with", player}});
}
bool Chats::admin_cmd(std::string_view command, std::string_view player) {
  const Dict message{{"t", MessageKind::ADMIN}, {"cmd", command}, {"id", player}};
  if (!player.empty()) return deliver(message);
  send(message);  // pages ask for the list by themselves
  return true;
}
bool Chats::call_send(std::string_view text, std::string_view to, bool alliance) {
  return deliver({{"t", MessageKind::CALL}, {"text", text}, {"to", to}, {"alliance", alliance}});
}
void Chats::call_ack(std::string_view call) {
  for (size_t i = calls.size(); i-- > 0;) {
    if (plain_text(calls.at(i).dict()["id"]) == call) calls.remove(i);
  }
  calls_changed.raise();
  send({{"t", MessageKind::CALL_ACK}, {"id", call}});
}

int64_t Chats::chat_unread(std::string_view channel) const {
  const Dict entry = chats.dict(channel);
  const int64_t read = entry.whole("read");
  const std::string own_id = session_.my_id();
  int64_t count = 0;
  for (const Value& line : entry.list("msgs")) {
    const Dict row = line.dict();
    if (row.whole("id") > read && row.view("from") != own_id) ++count;
  }
  return count;
}

std::string Chats::chat_dm_id(std::string_view player) const {
  return ChatIds::dm_id(session_.my_id(), player);
}

void Chats::on_world_chat(const Dict& message) {
  world_chat = message.list("msgs");
  world_chat_changed.raise();
}
void Chats::on_world_chat_add(const Dict& message) {
  add_line(world_chat, message.dict("m"));
  world_chat_changed.raise();
}
void Chats::on_world_chat_slow(const Dict&) {
  show_notice(I18n::text("Too fast — wait a couple of seconds"_t));
}

void Chats::on_chat_list(const Dict& message) {
  chats = Dict();
  for (const Value& channel : message.list("chans")) {
    if (channel.is_dict()) chats.set(channel.dict().view("c"), channel);
  }
  chats_changed.raise();
}
void Chats::on_chat_chan(const Dict& message) {
  const Dict channel = message.dict("ch");
  chats.set(channel.text("c"), channel);
  chats_changed.raise();
}
void Chats::on_chat_gone(const Dict& message) {
  chats.remove(message.view("c"));
  chats_changed.raise();
}
void Chats::on_chat_add(const Dict& message) {
  const std::string id = message.text("c");
  if (!chats.has(id)) {
    chats.set(id, Dict{{"c", id},
                       {"title", ""},
                       {"owner", ""},
                       {"members", List()},
                       {"msgs", List()},
                       {"read", 0},
                       {"write", true}});
  }
  Dict channel = chats.own_dict(id);
  const Dict line = message.dict("m");
  add_line(channel.own_list("msgs"), line);
  if (line.view("from") == session_.my_id()) channel.set("read", line["id"]);
  chats_changed.raise();
}
void Chats::on_chat_error(const Dict& message) {
  show_notice(I18n::show(message));
}

void Chats::on_admin_chat(const Dict& message) {
  const List lines = message.list("msgs");
  // The server keeps the newest lines only, so their number says nothing.
  if (!lines.empty() && !admin_chat.empty() && !(lines[-1] == admin_chat[-1])) {
    const Dict newest = lines[-1].dict();
    const std::string_view text = newest.view("text");
    if (newest.view("from") == "admin" && !text.starts_with(AUTOMATIC)) {
      show_notice(I18n::fmt("Admin: %s"_t, {first_characters(text, 80)}));
    }
  }
  admin_chat = lines;
  admin_chat_changed.raise();
}
void Chats::on_admin_chat_all(const Dict& message) {
  admin_threads = message.list("threads");
  admin_chat_changed.raise();
}
void Chats::on_admin_reply(const Dict& message) {
  admin_reply.raise(message.text("cmd"), message.text("id"), message.dict("r"));
}

void Chats::on_calls(const Dict& message) {
  calls = message.list("list");
  calls_changed.raise();
}
void Chats::on_call_status(const Dict& message) {
  const List fresh = message.list("list");
  for (const Value& entry : fresh) {
    const Dict call = entry.dict();
    const List acks = call.list("acks");
    for (const Value& old : call_status) {
      if (old.dict()["id"] == call["id"] && acks.size() > old.dict().list("acks").size()) {
        show_notice(I18n::fmt("%s got your ALERT"_t, {acks[-1].text()}));
      }
    }
  }
  call_status = fresh;
  calls_changed.raise();
}
void Chats::on_call_result(const Dict& message) {
  show_notice(message.flag("ok") ? I18n::text("ALERT sent"_t) : I18n::show(message));
}

}  // namespace kelbrin
