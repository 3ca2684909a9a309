// Channels of the server's chat: of alliances, groups and pairs of players.
#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/allowance.h"
#include "game/message_table.h"
#include "server/chat_world.h"
#include "server/records.h"

namespace kelbrin {

class ChatChannels {
 public:
  static constexpr size_t MOST_GROUPS = 50;          // that one player is in
  static constexpr size_t MOST_PAIRS = 100;          // the oldest one goes when another begins
  static constexpr size_t LIST_BYTES = 200 << 10;    // lines sent with the list of channels
  static constexpr size_t CHANNEL_BYTES = 64 << 10;  // and with one channel

  explicit ChatChannels(const ChatWorld& world) : world_(world) {}

  // Answers whether it was a message of channels.
  bool on_message(const std::string& player, const View<>& message);
  // Sends all channels of a player; those with many long lines follow, each `follow_up` sends one.
  void sync(const std::string& player);
  bool follows(const std::string& player) const { return later_.contains(player); }
  void follow_up(const std::string& player);
  // After a change of members or ranks.
  void sync_guild(const std::string& key);
  void forget_guild(const std::string& key);

  // Each channel is stored by itself, as they are many and long.
  const ViewMap<ChannelRecord>& all() const { return all_; }
  void load(const std::string& id, Edit<ChannelRecord> record);
  std::set<std::string> unsaved;  // also those that are gone
  int64_t last_group = 0;         // number of the newest one

 private:
  static const MessageRow<ChatChannels, const std::string&> MESSAGES[];
  void on_say(const std::string& player, const View<Wire::Say>& message);
  void on_read(const std::string& player, const View<Wire::Read>& message);
  void on_sync(const std::string& player, const View<Wire::Sync>& message);
  void on_group_new(const std::string& player, const View<Wire::GroupNew>& message);
  void on_group_rename(const std::string& player, const View<Wire::GroupRename>& message);
  void on_group_add(const std::string& player, const View<Wire::GroupAdd>& message);
  void on_group_leave(const std::string& player, const View<Wire::GroupLeave>& message);

  View<ChannelRecord> find(std::string_view id) const { return all_[id]; }
  Edit<ChannelRecord> open(const std::string& id);
  void remove(const std::string& id);
  std::vector<std::string> own_members(std::string_view channel) const;
  std::vector<std::string> members(std::string_view channel) const;
  bool may_write(std::string_view channel, const std::string& player) const;
  bool may_edit(const std::string& player, const std::string& group) const;
  std::vector<std::string> channels_of(const std::string& player) const;
  size_t count(const std::string& player, std::string_view kind) const;
  void make_room(const std::string& player);
  void add_people(const std::string& group, List people, const Views<>& ids);
  bool too_fast(const std::string& player, bool line = false);

  Edit<Wire::Channel> shown(const std::string& id, const std::string& player,
                            const Views<>& lines) const;
  void show(const std::string& id, const std::string& player) const;
  void show_all(const std::string& id) const;

  const ChatWorld& world_;
  EditMap<ChannelRecord> all_{Dict()};                              // by id
  std::unordered_map<std::string, std::set<std::string>> own_;      // player → groups and pairs
  std::unordered_map<std::string, std::deque<std::string>> later_;  // player → channels to follow
  Allowance pace_{20, 1};
};

}  // namespace kelbrin
