// Chats of the server: the world's, channels of alliances, groups and pairs, support threads with
// the game admin, and urgent calls with their acknowledgements.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core/message_id.h"
#include "core/value.h"
#include "game/message_table.h"

namespace kelbrin {

class ServerChat {
 public:
  static constexpr size_t LINES = 100;      // kept in the world chat and in each channel
  static constexpr size_t MOST_TEXT = 300;  // characters
  static constexpr int MOST_GROUPS = 50;    // that one player is in
  static constexpr double WORLD_PAUSE = 2;  // seconds between two world lines of one player
  static constexpr double CALL_PAUSE = 60;  // seconds between two urgent calls of one player

  // What the chat asks about the players.
  struct World {
    std::function<bool(const std::string& id, const Dict& message)> send;
    std::function<void(const Dict& message)> send_to_all;
    std::function<std::string(std::string_view id)> name_of;  // empty: no such player
    std::function<int64_t(std::string_view id)> avatar_of;
    std::function<bool(std::string_view id)> is_admin, is_online;
    std::function<std::vector<std::string>()> people;  // all players but bots
    std::function<std::vector<std::string>()> admins;
    std::function<std::string(std::string_view id)> guild_of;  // key, empty when none
    std::function<Dict(std::string_view key)> guild;
  };
  void set_world(World world) { world_ = std::move(world); }

  // Answers whether it was one of the chat's messages.
  bool on_message(const std::string& player, const Dict& message, double now);
  // Everything a player needs after signing in.
  void greet(const std::string& player);
  void on_lost() { threads_changed_ = true; }
  // The admins hear of players' new support lines and of who is online together, once a second:
  // whoever writes a lot must not drown them.
  void tell_admins();
  // Send the channel lists again, after a change of alliance or rank.
  void sync(const std::string& player);
  void sync_guild(const std::string& key);
  void forget_guild(const std::string& key);

  // Each channel is a record of its own, as they are many and long; all the rest is another one.
  Dict record() const;
  void load(const Dict& record);
  bool unsaved = false;
  const Dict& channels() const { return channels_; }
  void load_channel(const std::string& id, const Dict& record) { channels_.set(id, record); }
  std::set<std::string> unsaved_channels;  // also those that are gone

 private:
  static const MessageRow<ServerChat, const std::string&, const Dict&, double> MESSAGES[];
  void on_world_line(const std::string& player, const Dict& message, double now);
  void on_say(const std::string& player, const Dict& message, double now);
  void on_read(const std::string& player, const Dict& message, double now);
  void on_sync(const std::string& player, const Dict& message, double now);
  void on_group_new(const std::string& player, const Dict& message, double now);
  void on_group_rename(const std::string& player, const Dict& message, double now);
  void on_group_add(const std::string& player, const Dict& message, double now);
  void on_group_leave(const std::string& player, const Dict& message, double now);
  void on_support(const std::string& player, const Dict& message, double now);
  void on_support_read(const std::string& player, const Dict& message, double now);
  void on_call(const std::string& player, const Dict& message, double now);
  void on_call_ack(const std::string& player, const Dict& message, double now);

  std::vector<std::string> channels_of(const std::string& player) const;
  std::vector<std::string> members(std::string_view channel) const;
  bool has_room(std::string_view player) const;
  void add_people(List people, const List& ids) const;
  bool may_write(std::string_view channel, const std::string& player) const;
  Dict channel_for(const std::string& id, const std::string& player) const;
  Dict open_channel(const std::string& id);
  void add_line(Dict channel, const std::string& player, const std::string& text, double now);
  void refuse(const std::string& player, MessageId text);
  void send_support(const std::string& player);
  List threads() const;
  void send_calls(const std::string& player);

  World world_;
  List world_lines_;
  int64_t last_world_line_ = 0;
  Dict channels_;  // id → {title, owner, members (of groups), msgs, last, read: player → line}
  int64_t last_group_ = 0;
  Dict support_;  // player → {msgs, unread}
  bool threads_changed_ = false;
  List calls_;  // {id, from, text, role, to, acks: [names], open: [ids]}
  int64_t last_call_ = 0;
  std::map<std::string, double> last_world_post_, last_call_at_;  // on the steady clock
};

}  // namespace kelbrin
