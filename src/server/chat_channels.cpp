// Who is in which channel, who may write there, and what he gets to see.
#include "server/chat_channels.h"

#include <algorithm>

#include "game/rules/guild_rules.h"
#include "online/chat_ids.h"
#include "server/chat_lines.h"

namespace kelbrin {

const MessageRow<ChatChannels, const std::string&> ChatChannels::MESSAGES[] = {
    on<&ChatChannels::on_say>,          on<&ChatChannels::on_read>,
    on<&ChatChannels::on_sync>,         on<&ChatChannels::on_group_new>,
    on<&ChatChannels::on_group_rename>, on<&ChatChannels::on_group_add>,
    on<&ChatChannels::on_group_leave>,
};

namespace {

constexpr size_t MOST_PEOPLE = 50;
constexpr std::string_view OF_ALLIANCES[] = {ChatIds::ALLIANCE, ChatIds::NOTICE, ChatIds::OFFICERS};

std::string rest_of(std::string_view channel) {
  return std::string(channel.substr(std::min(channel.find(':') + 1, channel.size())));
}

bool holds(const std::vector<std::string>& list, std::string_view id) {
  return std::ranges::find(list, id) != list.end();
}

}  // namespace

bool ChatChannels::on_message(const std::string& player, const View<>& message) {
  return hand_out(MESSAGES, *this, message, player);
}

// ── Members ─────────────────────────────────────────────────────────────────────────────────────

// Of groups and pairs, which stand for themselves.
std::vector<std::string> ChatChannels::own_members(std::string_view channel) const {
  if (ChatIds::kind_of(channel) == ChatIds::PRIVATE) return split(rest_of(channel), '~');
  std::vector<std::string> all;
  for (const Value& id : find(channel).list("members")) all.push_back(id.text());
  return all;
}

std::vector<std::string> ChatChannels::members(std::string_view channel) const {
  const std::string_view kind = ChatIds::kind_of(channel);
  const std::string rest = rest_of(channel);
  std::vector<std::string> all;
  if (kind == ChatIds::GROUP) return own_members(channel);
  if (kind == ChatIds::PRIVATE) {
    const auto pair = own_members(channel);
    const bool good = pair.size() == 2 && pair[0] < pair[1] && !world_.name_of(pair[0]).empty() &&
                      !world_.name_of(pair[1]).empty();
    return good ? pair : all;
  }
  if (std::ranges::find(OF_ALLIANCES, kind) == std::end(OF_ALLIANCES)) return all;
  const View<Guild> guild = world_.guild(rest);
  for (auto [id, person] : guild.dict("people")) {
    if (kind != ChatIds::OFFICERS || GuildRules::rank(guild, id) >= GuildRules::OFFICER)
      all.emplace_back(id);
  }
  return all;
}

bool ChatChannels::may_write(std::string_view channel, const std::string& player) const {
  if (!holds(members(channel), player)) return false;
  return ChatIds::kind_of(channel) != ChatIds::NOTICE ||
         GuildRules::rank(world_.guild(rest_of(channel)), player) >= GuildRules::OFFICER;
}

bool ChatChannels::may_edit(const std::string& player, const std::string& group) const {
  if (find(group).view("owner") == player) return true;
  world_.refuse(player, "You are not allowed to do this"_t);
  return false;
}

std::vector<std::string> ChatChannels::channels_of(const std::string& player) const {
  std::vector<std::string> ids;
  if (const std::string key = world_.guild_of(player); !key.empty()) {
    for (const std::string_view kind : OF_ALLIANCES) {
      const std::string id = ChatIds::id_of(kind, key);
      if (holds(members(id), player)) ids.push_back(id);
    }
  }
  if (const auto own = own_.find(player); own != own_.end())
    ids.insert(ids.end(), own->second.begin(), own->second.end());
  return ids;
}

size_t ChatChannels::count(const std::string& player, std::string_view kind) const {
  const auto own = own_.find(player);
  if (own == own_.end()) return 0;
  return static_cast<size_t>(std::ranges::count(own->second, kind, ChatIds::kind_of));
}

// ── The records ─────────────────────────────────────────────────────────────────────────────────

void ChatChannels::load(const std::string& id, Edit<ChannelRecord> record) {
  ChatLines::seal(record.own_list("msgs"));
  all_.set(id, record);
  for (const std::string& member : own_members(id)) own_[member].insert(id);
}

Edit<ChannelRecord> ChatChannels::open(const std::string& id) {
  if (!all_.has(id)) {
    load(id, Edit<ChannelRecord>{
                 {"title", ""}, {"owner", ""}, {"msgs", List()}, {"last", 0}, {"read", Dict()}});
  }
  unsaved.insert(id);
  return all_.own(id);
}

void ChatChannels::remove(const std::string& id) {
  for (const std::string& member : own_members(id)) own_[member].erase(id);
  if (all_.remove(id)) unsaved.insert(id);
}

// The next alliance may get the same key.
void ChatChannels::forget_guild(const std::string& key) {
  for (const std::string_view kind : OF_ALLIANCES) remove(ChatIds::id_of(kind, key));
}

// Anybody can write to anybody: the oldest talk goes, first of all one that he never looked at.
void ChatChannels::make_room(const std::string& player) {
  while (count(player, ChatIds::PRIVATE) >= MOST_PAIRS) {
    std::string oldest;
    std::pair<bool, double> least;
    for (const std::string& id : own_[player]) {
      if (ChatIds::kind_of(id) != ChatIds::PRIVATE) continue;
      const View<ChannelRecord> channel = find(id);
      const std::pair worth(channel.dict("read").has(player),
                            channel.records<Wire::ChatLine>("msgs")[-1].num("at"));
      if (oldest.empty() || worth < least) oldest = id, least = worth;
    }
    for (const std::string& member : members(oldest))
      world_.say<Wire::ChatGone>(member, {{"c", oldest}});
    remove(oldest);
  }
}

// ── What a player sees ──────────────────────────────────────────────────────────────────────────

Edit<Wire::Channel> ChatChannels::shown(const std::string& id, const std::string& player,
                                        const Views<>& lines) const {
  const View<ChannelRecord> channel = find(id);
  List people;
  for (const std::string& member : members(id)) people.add(world_.member(member));
  return {{"c", id},
          {"title", channel.text("title")},
          {"owner", channel.text("owner")},
          {"members", people},
          {"msgs", lines},
          {"read", channel.dict("read").whole(player)},
          {"write", may_write(id, player)}};
}

void ChatChannels::show(const std::string& id, const std::string& player) const {
  const Views<> lines = ChatLines::newest(find(id).list("msgs"), CHANNEL_BYTES);
  world_.say<Wire::ChatChannel>(player, {{"ch", shown(id, player, lines)}});
}

void ChatChannels::show_all(const std::string& id) const {
  for (const std::string& member : members(id)) show(id, member);
}

void ChatChannels::sync(const std::string& player) {
  List channels;
  std::deque<std::string> later;
  size_t room = LIST_BYTES;
  for (const std::string& id : channels_of(player)) {
    Views<> lines = find(id).list("msgs");
    const size_t bytes = ChatLines::bytes_of(lines);
    if (bytes > room) {
      later.push_back(id);
      lines = {};
    } else {
      room -= bytes;
    }
    channels.add(shown(id, player, lines));
  }
  world_.say<Wire::ChatList>(player, {{"chans", channels}});
  if (later.empty()) {
    later_.erase(player);
  } else {
    later_[player] = std::move(later);
  }
}

void ChatChannels::follow_up(const std::string& player) {
  const auto later = later_.find(player);
  if (later == later_.end()) return;
  const std::string id = later->second.front();
  later->second.pop_front();
  if (later->second.empty()) later_.erase(later);
  if (all_.has(id) && holds(members(id), player)) show(id, player);
}

void ChatChannels::sync_guild(const std::string& key) {
  for (auto [id, person] : world_.guild(key).dict("people")) sync(std::string(id));
}

// ── Lines ───────────────────────────────────────────────────────────────────────────────────────

bool ChatChannels::too_fast(const std::string& player, bool line) {
  if (world_.is_admin(player) || pace_.take(player)) return false;
  world_.refuse(player, "Too fast — wait a couple of seconds"_t, line);
  return true;
}

void ChatChannels::on_sync(const std::string& player, const View<Wire::Sync>&) {
  sync(player);
}

void ChatChannels::on_say(const std::string& player, const View<Wire::Say>& message) {
  const std::string id = message.text("c"), text = ChatLines::clean(message.view("text"));
  if (text.empty()) return;
  if (!may_write(id, player))
    return world_.refuse(player, "You are not allowed to do this"_t, true);
  if (too_fast(player, true)) return;
  const bool fresh = !all_.has(id);
  if (fresh && ChatIds::kind_of(id) == ChatIds::PRIVATE) {
    for (const std::string& member : members(id)) make_room(member);
  }
  Edit<ChannelRecord> channel = open(id);
  const Edit<Wire::ChatLine> line{{"id", channel.add("last", 1)},
                                  {"from", player},
                                  {"name", world_.name_of(player)},
                                  {"text", text},
                                  {"at", world_.now()}};
  ChatLines::add(channel.own_list("msgs"), line);
  channel.own_dict("read").set(player, line["id"]);
  for (const std::string& member : members(id)) {
    // A first private line brings the whole channel, with its members.
    if (fresh) {
      show(id, member);
    } else {
      world_.say<Wire::ChatAdd>(member, {{"c", id}, {"m", line}});
    }
  }
}

void ChatChannels::on_read(const std::string& player, const View<Wire::Read>& message) {
  const std::string id = message.text("c");
  if (!all_.has(id) || !holds(members(id), player)) return;
  Edit<ChannelRecord> channel = open(id);
  Dict read = channel.own_dict("read");
  read.set(player,
           std::clamp<int64_t>(message.whole("id"), read.whole(player), channel.whole("last")));
}

// ── Groups ──────────────────────────────────────────────────────────────────────────────────────

// Anybody can put anybody into a group.
void ChatChannels::add_people(const std::string& group, List people, const Views<>& ids) {
  for (size_t i = 0; i < std::min(ids.size(), MOST_PEOPLE); ++i) {
    const std::string id = ids[static_cast<int64_t>(i)].text();
    if (people.size() >= MOST_PEOPLE || people.contains(id) || world_.name_of(id).empty() ||
        count(id, ChatIds::GROUP) >= MOST_GROUPS)
      continue;
    people.add(id);
    own_[id].insert(group);
  }
}

void ChatChannels::on_group_new(const std::string& player, const View<Wire::GroupNew>& message) {
  if (too_fast(player)) return;
  if (count(player, ChatIds::GROUP) >= MOST_GROUPS)
    return world_.refuse(player, "Leave another group first"_t);
  const std::string id = ChatIds::id_of(ChatIds::GROUP, std::to_string(last_group + 1));
  List people;
  add_people(id, people, List{player});
  add_people(id, people, message.list("ids"));
  if (people.size() < 2) {
    own_[player].erase(id);
    return world_.refuse(player, "Pick at least one player"_t);
  }
  ++last_group;
  Edit<ChannelRecord> channel = open(id);
  channel.set("title", ChatLines::clean(message.view("title"), Chats::MOST_TITLE));
  channel.set("owner", player);
  channel.set("members", people);
  show_all(id);
}

void ChatChannels::on_group_rename(const std::string& player,
                                   const View<Wire::GroupRename>& message) {
  const std::string id = message.text("c");
  if (!may_edit(player, id) || too_fast(player)) return;
  open(id).set("title", ChatLines::clean(message.view("title"), Chats::MOST_TITLE));
  show_all(id);
}

void ChatChannels::on_group_add(const std::string& player, const View<Wire::GroupAdd>& message) {
  const std::string id = message.text("c");
  if (!may_edit(player, id) || too_fast(player)) return;
  add_people(id, open(id).own_list("members"), message.list("ids"));
  show_all(id);
}

void ChatChannels::on_group_leave(const std::string& player,
                                  const View<Wire::GroupLeave>& message) {
  const std::string id = message.text("c");
  if (ChatIds::kind_of(id) != ChatIds::GROUP || !holds(members(id), player)) return;
  Edit<ChannelRecord> channel = open(id);
  List people = channel.own_list("members");
  people.remove(static_cast<size_t>(people.find(player)));
  own_[player].erase(id);
  world_.say<Wire::ChatGone>(player, {{"c", id}});
  if (people.empty()) return remove(id);
  if (channel.view("owner") == player) channel.set("owner", people[0].text());
  show_all(id);
}

}  // namespace kelbrin
