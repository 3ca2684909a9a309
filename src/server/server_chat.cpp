// Chats, support threads and urgent calls.
#include "server/server_chat.h"

#include <algorithm>

#include "core/clock.h"
#include "core/format.h"
#include "core/message_id.h"
#include "core/text.h"
#include "game/i18n.h"
#include "game/message_kinds.h"
#include "game/rules/guild_rules.h"
#include "online/chat_ids.h"

namespace kelbrin {

const MessageRow<ServerChat, const std::string&, const Dict&, double> ServerChat::MESSAGES[] = {
    {MessageKind::CHAT_WORLD, &ServerChat::on_world_line},
    {MessageKind::CHAT_SAY, &ServerChat::on_say},
    {MessageKind::CHAT_READ, &ServerChat::on_read},
    {MessageKind::CHAT_SYNC, &ServerChat::on_sync},
    {MessageKind::CHAT_GROUP_NEW, &ServerChat::on_group_new},
    {MessageKind::CHAT_GROUP_RENAME, &ServerChat::on_group_rename},
    {MessageKind::CHAT_GROUP_ADD, &ServerChat::on_group_add},
    {MessageKind::CHAT_GROUP_LEAVE, &ServerChat::on_group_leave},
    {MessageKind::CHAT_ADMIN, &ServerChat::on_support},
    {MessageKind::CHAT_ADMIN_READ, &ServerChat::on_support_read},
    {MessageKind::CALL, &ServerChat::on_call},
    {MessageKind::CALL_ACK, &ServerChat::on_call_ack},
};

namespace {

constexpr size_t MOST_TITLE = 40, MOST_GROUP = 50, CALLS_KEPT = 20;

std::string clean(const Dict& message, std::string_view field = "text",
                  size_t most = ServerChat::MOST_TEXT) {
  return trimmed(harmless(message.view(field), most));
}

std::string rest_of(std::string_view channel) {
  return std::string(channel.substr(std::min(channel.find(':') + 1, channel.size())));
}

std::vector<std::string> texts(const List& list) {
  std::vector<std::string> all;
  for (const Value& value : list) all.push_back(value.text());
  return all;
}

bool holds(const std::vector<std::string>& list, std::string_view id) {
  return std::find(list.begin(), list.end(), id) != list.end();
}

void keep_newest(List lines, size_t most) {
  while (lines.size() > most) lines.remove(0);
}

}  // namespace

bool ServerChat::on_message(const std::string& player, const Dict& message, double now) {
  return hand_out(MESSAGES, *this, message.view("t"), player, message, now);
}

void ServerChat::refuse(const std::string& player, MessageId text) {
  world_.send(player, {{"t", MessageKind::CHAT_ERROR}, {"error", text.id()}});
}

// ── World ───────────────────────────────────────────────────────────────────────────────────────

void ServerChat::on_world_line(const std::string& player, const Dict& message, double now) {
  const std::string text = clean(message);
  if (text.empty()) return;
  const double moment = clock().steady();
  if (const auto last = last_world_post_.find(player);
      last != last_world_post_.end() && moment - last->second < WORLD_PAUSE) {
    world_.send(player, {{"t", MessageKind::WORLD_CHAT_SLOW}});
    return;
  }
  last_world_post_[player] = moment;
  const Dict line{{"id", ++last_world_line_},
                  {"from", player},
                  {"name", world_.name_of(player)},
                  {"text", text},
                  {"at", now}};
  world_lines_.add(line);
  keep_newest(world_lines_, LINES);
  unsaved = true;
  world_.send_to_all({{"t", MessageKind::WORLD_CHAT_ADD}, {"m", line}});
}

// ── Channels ────────────────────────────────────────────────────────────────────────────────────

std::vector<std::string> ServerChat::members(std::string_view channel) const {
  const std::string_view kind = ChatIds::kind_of(channel);
  const std::string rest = rest_of(channel);
  if (kind == ChatIds::PRIVATE) {
    const auto pair = split(rest, '~');
    const bool good = pair.size() == 2 && pair[0] < pair[1] && !world_.name_of(pair[0]).empty() &&
                      !world_.name_of(pair[1]).empty();
    return good ? pair : std::vector<std::string>();
  }
  if (kind == ChatIds::GROUP) return texts(channels_.dict(channel).list("members"));
  if (kind != ChatIds::ALLIANCE && kind != ChatIds::NOTICE && kind != ChatIds::OFFICERS) return {};
  const Dict guild = world_.guild(rest);
  std::vector<std::string> all;
  for (auto [id, person] : guild.dict("people")) {
    if (kind != ChatIds::OFFICERS || GuildRules::rank(guild, id) >= GuildRules::OFFICER)
      all.emplace_back(id);
  }
  return all;
}

bool ServerChat::may_write(std::string_view channel, const std::string& player) const {
  if (!holds(members(channel), player)) return false;
  return ChatIds::kind_of(channel) != ChatIds::NOTICE ||
         GuildRules::rank(world_.guild(rest_of(channel)), player) >= GuildRules::OFFICER;
}

std::vector<std::string> ServerChat::channels_of(const std::string& player) const {
  std::vector<std::string> ids;
  if (const std::string key = world_.guild_of(player); !key.empty()) {
    for (const std::string_view kind : {ChatIds::ALLIANCE, ChatIds::NOTICE, ChatIds::OFFICERS}) {
      const std::string id = ChatIds::id_of(kind, key);
      if (holds(members(id), player)) ids.push_back(id);
    }
  }
  for (auto [id, channel] : channels_) {
    const std::string_view kind = ChatIds::kind_of(id);
    if ((kind == ChatIds::GROUP || kind == ChatIds::PRIVATE) && holds(members(id), player))
      ids.emplace_back(id);
  }
  return ids;
}

Dict ServerChat::open_channel(const std::string& id) {
  Dict channel = channels_.own_dict(id);
  if (!channel.has("msgs"))
    channel.merge({{"title", ""}, {"owner", ""}, {"msgs", List()}, {"last", 0}, {"read", Dict()}});
  return channel;
}

Dict ServerChat::channel_for(const std::string& id, const std::string& player) const {
  const Dict channel = channels_.dict(id);
  List people;
  for (const std::string& member : members(id)) {
    people.add(Dict{
        {"id", member}, {"name", world_.name_of(member)}, {"avatar", world_.avatar_of(member)}});
  }
  return {{"c", id},
          {"title", channel.text("title")},
          {"owner", channel.text("owner")},
          {"members", people},
          {"msgs", channel.list("msgs")},
          {"read", channel.dict("read").whole(player)},
          {"write", may_write(id, player)}};
}

void ServerChat::sync(const std::string& player) {
  List channels;
  for (const std::string& id : channels_of(player)) channels.add(channel_for(id, player));
  world_.send(player, {{"t", MessageKind::CHAT_LIST}, {"chans", channels}});
}
void ServerChat::sync_guild(const std::string& key) {
  for (auto [id, person] : world_.guild(key).dict("people")) sync(std::string(id));
}

// The next alliance may get the same key.
void ServerChat::forget_guild(const std::string& key) {
  for (const std::string_view kind : {ChatIds::ALLIANCE, ChatIds::NOTICE, ChatIds::OFFICERS}) {
    const std::string id = ChatIds::id_of(kind, key);
    if (channels_.remove(id)) unsaved_channels.insert(id);
  }
}

void ServerChat::on_sync(const std::string& player, const Dict&, double) {
  sync(player);
}

void ServerChat::on_say(const std::string& player, const Dict& message, double now) {
  const std::string id = message.text("c"), text = clean(message);
  if (text.empty()) return;
  if (!may_write(id, player)) return refuse(player, "not allowed"_t);
  const bool fresh = !channels_.has(id);
  Dict channel = open_channel(id);
  const Dict line{{"id", channel.add("last", 1)},
                  {"from", player},
                  {"name", world_.name_of(player)},
                  {"text", text},
                  {"at", now}};
  List lines = channel.own_list("msgs");
  lines.add(line);
  keep_newest(lines, LINES);
  channel.own_dict("read").set(player, line["id"]);
  unsaved_channels.insert(id);
  for (const std::string& member : members(id)) {
    // A first private line brings the whole channel, with its members.
    world_.send(member, fresh ? Dict{{"t", MessageKind::CHAT_CHAN}, {"ch", channel_for(id, member)}}
                              : Dict{{"t", MessageKind::CHAT_ADD}, {"c", id}, {"m", line}});
  }
}

void ServerChat::on_read(const std::string& player, const Dict& message, double) {
  const std::string id = message.text("c");
  if (!channels_.has(id) || !holds(members(id), player)) return;
  Dict channel = open_channel(id), read = channel.own_dict("read");
  read.set(player,
           std::clamp<int64_t>(message.whole("id"), read.whole(player), channel.whole("last")));
  unsaved_channels.insert(id);
}

// ── Groups ──────────────────────────────────────────────────────────────────────────────────────

// Anybody can put anybody into a group.
bool ServerChat::has_room(std::string_view player) const {
  int groups = 0;
  for (auto [id, channel] : channels_) groups += channel.dict().list("members").contains(player);
  return groups < MOST_GROUPS;
}

void ServerChat::add_people(List people, const List& ids) const {
  // Each id is looked for in all groups: a list of thousands would hold up the server.
  for (size_t i = 0; i < std::min(ids.size(), MOST_GROUP); ++i) {
    const Value& id = ids[static_cast<int64_t>(i)];
    if (people.size() < MOST_GROUP && !people.contains(id) && !world_.name_of(id.view()).empty() &&
        has_room(id.view()))
      people.add(id);
  }
}

void ServerChat::on_group_new(const std::string& player, const Dict& message, double) {
  if (!has_room(player)) return refuse(player, "Leave another group first"_t);
  List people{player};
  add_people(people, message.list("ids"));
  if (people.size() < 2) return refuse(player, "Pick at least one player"_t);
  const std::string id = ChatIds::id_of(ChatIds::GROUP, std::to_string(++last_group_));
  Dict channel = open_channel(id);
  channel.set("title", clean(message, "title", MOST_TITLE));
  channel.set("owner", player);
  channel.set("members", people);
  unsaved_channels.insert(id);
  unsaved = true;  // the number of groups
  for (const std::string& member : members(id))
    world_.send(member, {{"t", MessageKind::CHAT_CHAN}, {"ch", channel_for(id, member)}});
}

void ServerChat::on_group_rename(const std::string& player, const Dict& message, double) {
  const std::string id = message.text("c");
  if (channels_.dict(id).view("owner") != player) return refuse(player, "not allowed"_t);
  channels_.own_dict(id).set("title", clean(message, "title", MOST_TITLE));
  unsaved_channels.insert(id);
  for (const std::string& member : members(id))
    world_.send(member, {{"t", MessageKind::CHAT_CHAN}, {"ch", channel_for(id, member)}});
}

void ServerChat::on_group_add(const std::string& player, const Dict& message, double) {
  const std::string id = message.text("c");
  if (channels_.dict(id).view("owner") != player) return refuse(player, "not allowed"_t);
  add_people(channels_.own_dict(id).own_list("members"), message.list("ids"));
  unsaved_channels.insert(id);
  for (const std::string& member : members(id))
    world_.send(member, {{"t", MessageKind::CHAT_CHAN}, {"ch", channel_for(id, member)}});
}

void ServerChat::on_group_leave(const std::string& player, const Dict& message, double) {
  const std::string id = message.text("c");
  if (ChatIds::kind_of(id) != ChatIds::GROUP || !holds(members(id), player)) return;
  Dict channel = channels_.own_dict(id);
  List people = channel.own_list("members");
  people.remove(static_cast<size_t>(people.find(player)));
  if (people.empty()) {
    channels_.remove(id);
  } else if (channel.view("owner") == player) {
    channel.set("owner", people[0]);
  }
  unsaved_channels.insert(id);
  world_.send(player, {{"t", MessageKind::CHAT_GONE}, {"c", id}});
  for (const std::string& member : members(id))
    world_.send(member, {{"t", MessageKind::CHAT_CHAN}, {"ch", channel_for(id, member)}});
}

// ── Support ─────────────────────────────────────────────────────────────────────────────────────

void ServerChat::send_support(const std::string& player) {
  world_.send(player,
              {{"t", MessageKind::ADMIN_CHAT}, {"msgs", support_.dict(player).list("msgs")}});
}

// One for each player, so that the admin can write first.
List ServerChat::threads() const {
  List threads;
  for (const std::string& id : world_.people()) {
    const Dict thread = support_.dict(id);
    threads.add(Dict{{"id", id},
                     {"name", world_.name_of(id)},
                     {"msgs", thread.list("msgs")},
                     {"unread", thread.whole("unread")},
                     {"online", world_.is_online(id)}});
  }
  return threads;
}

void ServerChat::tell_admins() {
  if (!std::exchange(threads_changed_, false)) return;
  const auto admins = world_.admins();
  if (admins.empty()) return;
  const Dict message{{"t", MessageKind::ADMIN_CHAT_ALL}, {"threads", threads()}};
  for (const std::string& admin : admins) world_.send(admin, message);
}

void ServerChat::on_support(const std::string& player, const Dict& message, double now) {
  const std::string text = clean(message), to = message.text("to");
  const bool from_admin = !to.empty();
  if (text.empty()) return;
  if (from_admin && (!world_.is_admin(player) || world_.name_of(to).empty()))
    return refuse(player, "not allowed"_t);
  const std::string& owner = from_admin ? to : player;
  Dict thread = support_.own_dict(owner);
  List lines = thread.own_list("msgs");
  lines.add(
      Dict{{"from", from_admin ? std::string("admin") : player}, {"text", text}, {"at", now}});
  keep_newest(lines, LINES);
  thread.set("unread", from_admin ? 0 : thread.whole("unread") + 1);
  unsaved = true;
  send_support(owner);
  threads_changed_ = true;
  if (from_admin) tell_admins();
}

void ServerChat::on_support_read(const std::string& player, const Dict& message, double) {
  const std::string with = message.text("with");
  if (!world_.is_admin(player) || !support_.has(with)) return;
  support_.own_dict(with).set("unread", 0);
  unsaved = true;
  threads_changed_ = true;
  tell_admins();
}

// ── Urgent calls ────────────────────────────────────────────────────────────────────────────────

void ServerChat::send_calls(const std::string& player) {
  List open, own;
  for (size_t i = calls_.size(); i-- > 0;) {
    const Dict call = calls_.at(i).dict();
    if (call.list("open").contains(player)) {
      open.add(Dict{{"id", call["id"]},
                    {"role", call["role"]},
                    {"name", world_.name_of(call.view("from"))},
                    {"text", call["text"]}});
    }
    if (call.view("from") == player) {
      own.add(Dict{{"id", call["id"]},
                   {"text", call["text"]},
                   {"total", call["total"]},
                   {"acks", call["acks"]}});
    }
  }
  world_.send(player, {{"t", MessageKind::CALLS}, {"list", open}});
  world_.send(player, {{"t", MessageKind::CALL_STATUS}, {"list", own}});
}

void ServerChat::on_call(const std::string& player, const Dict& message, double) {
  const auto answer = [&](const CommandResult& result) {
    Dict record = result.record().copy();
    record.set("t", MessageKind::CALL_RESULT);
    world_.send(player, record);
  };
  const std::string text = trimmed(harmless(message.view("text"), 160)), to = message.text("to");
  const std::string guild = world_.guild_of(player);
  const bool officer =
      !guild.empty() && GuildRules::rank(world_.guild(guild), player) >= GuildRules::OFFICER;
  const bool admin = world_.is_admin(player);

  List recipients;
  if (message.flag("alliance")) {
    if (!officer) return answer(I18n::err("Requires rank R%d"_t, {GuildRules::OFFICER}));
    for (const std::string& member : members(ChatIds::id_of(ChatIds::ALLIANCE, guild))) {
      if (member != player) recipients.add(member);
    }
  } else if (admin || (officer && world_.guild_of(to) == guild)) {
    if (!world_.name_of(to).empty() && to != player) recipients.add(to);
  } else {
    return answer(CommandResult::refused("not allowed"_t));
  }
  if (text.empty()) return answer(CommandResult::refused("Write what to say first"_t));
  if (recipients.empty()) return answer(CommandResult::refused("offline"_t));
  const double moment = clock().steady();
  if (const auto last = last_call_at_.find(player);
      !admin && last != last_call_at_.end() && moment - last->second < CALL_PAUSE) {
    return answer(I18n::err("You can call again in %s"_t,
                            {MessageArg::duration(CALL_PAUSE - (moment - last->second))}));
  }
  last_call_at_[player] = moment;
  const std::string role = admin ? "admin" : GuildRules::info(world_.guild(guild)).text("tag");
  calls_.add(Dict{{"id", std::to_string(++last_call_)},
                  {"from", player},
                  {"role", role},
                  {"text", text},
                  {"total", recipients.size()},
                  {"acks", List()},
                  {"open", recipients}});
  keep_newest(calls_, CALLS_KEPT);
  unsaved = true;
  answer(CommandResult::done());
  for (const std::string& id : texts(recipients)) send_calls(id);
  send_calls(player);
}

void ServerChat::on_call_ack(const std::string& player, const Dict& message, double) {
  for (const Value& value : calls_) {
    Dict call = value.dict();
    List open = call.own_list("open");
    if (call["id"] != message["id"] || !open.contains(player)) continue;
    open.remove(static_cast<size_t>(open.find(player)));
    call.own_list("acks").add(world_.name_of(player));
    unsaved = true;
    send_calls(player);
    send_calls(call.text("from"));
    return;
  }
}

// ── All together ────────────────────────────────────────────────────────────────────────────────

void ServerChat::greet(const std::string& player) {
  world_.send(player, {{"t", MessageKind::WORLD_CHAT}, {"msgs", world_lines_}});
  sync(player);
  send_support(player);
  threads_changed_ = true;
  send_calls(player);
}

Dict ServerChat::record() const {
  return {{"world", world_lines_},     {"world_last", last_world_line_},
          {"group_last", last_group_}, {"support", support_},
          {"calls", calls_},           {"call_last", last_call_}};
}

void ServerChat::load(const Dict& record) {
  world_lines_ = record.list("world");
  last_world_line_ = record.whole("world_last");
  last_group_ = record.whole("group_last");
  support_ = record.dict("support");
  calls_ = record.list("calls");
  last_call_ = record.whole("call_last");
}

}  // namespace kelbrin
