// The client's copy of all chats: the world's, channels of alliances, groups and pairs, the support
// thread with the game admin, and urgent calls; and the admin's moderation commands. `ChatBoard`
// turns them into rows for views.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/signal.h"
#include "online/net_part.h"

namespace kelbrin {

class Chats : public NetPart {
 public:
  static constexpr size_t LINES = 100;  // kept of the world chat and of each channel
  // Characters of a line and of a group's name: the server cuts longer ones.
  static constexpr size_t MOST_TEXT = 300, MOST_TITLE = 40;

  explicit Chats(Session& session) : NetPart(session) {}

  Views<Wire::ChatLine> world_chat;          // oldest first
  EditMap<Wire::Channel> chats{Dict()};      // by channel id
  Views<Wire::SupportLine> admin_chat;       // the own thread with the game admin
  Views<Wire::SupportThread> admin_threads;  // for admins
  Views<Wire::OpenCall> calls;               // to this player, not yet acknowledged
  Views<Wire::OwnCall> call_status;          // own ones, newest first

  // What the player says or does: false, and he is told, when it cannot be sent now.
  // A line that could be sent comes back by `returned` when it is refused or has not arrived.
  bool world_chat_send(std::string_view text);
  bool chat_say(std::string_view channel, std::string_view text);
  void chat_read(std::string_view channel);
  void chat_sync();
  bool chat_group_new(std::string_view title, const Views<>& players);
  bool chat_group_rename(std::string_view channel, std::string_view title);
  bool chat_group_add(std::string_view channel, const Views<>& players);
  bool chat_group_leave(std::string_view channel);
  int64_t chat_unread(std::string_view channel) const;
  // The channel of this player and another one.
  std::string chat_dm_id(std::string_view player) const;

  // An admin names the player to write to.
  bool admin_chat_send(std::string_view text, std::string_view to = {});
  void admin_chat_read(std::string_view player);
  // "players", "card", "ban" or "unban"; answered by `admin_reply`.
  bool admin_cmd(std::string_view command, std::string_view player = {});
  bool call_send(std::string_view text, std::string_view to = {}, bool alliance = false);
  void call_ack(std::string_view call);

  Signal<> world_chat_changed, chats_changed, admin_chat_changed, calls_changed;
  // The player's own line, his to say again; of several the oldest first. Its place is a channel,
  // WORLD, or the thread's player; ADMIN for the own one.
  static constexpr std::string_view WORLD = "world", ADMIN = "admin";
  Signal<std::string, std::string> returned;                              // place, text
  Signal<std::string, std::string, View<Wire::AdminResult>> admin_reply;  // command, player, answer

  bool on_message(const View<>& message);
  void on_lost();  // the link

 private:
  struct Said {
    std::string kind, place, text, by;  // kind of the message
    double known = 0;  // when the newest line was said that had come from there before the loss
  };
  bool deliver_line(std::string_view place, std::string_view text, const View<>& message);
  void line_shown(std::string_view place, std::string_view text);
  void line_refused(bool in_world);
  double newest_at(const Said& said) const;
  template <class Line>
  void settle_lost(std::string_view place, const Views<Line>& lines, std::string_view author);

  static const MessageRow<Chats> MESSAGES[];
  void on_world_chat(const View<Wire::WorldChat>& message);
  void on_world_chat_add(const View<Wire::WorldChatAdd>& message);
  void on_world_chat_slow(const View<Wire::WorldChatSlow>& message);
  void on_chat_list(const View<Wire::ChatList>& message);
  void on_chat_chan(const View<Wire::ChatChannel>& message);
  void on_chat_gone(const View<Wire::ChatGone>& message);
  void on_chat_add(const View<Wire::ChatAdd>& message);
  void on_chat_error(const View<Wire::ChatError>& message);
  void on_admin_chat(const View<Wire::SupportChat>& message);
  void on_admin_chat_all(const View<Wire::SupportThreads>& message);
  void on_admin_reply(const View<Wire::AdminReply>& message);
  void on_calls(const View<Wire::Calls>& message);
  void on_call_status(const View<Wire::CallStatus>& message);
  void on_call_result(const View<Wire::CallResult>& message);

  std::vector<Said> said_;  // neither shown nor refused yet, oldest first
  // They were when the link was lost. Some may have arrived all the same: the next list of what is
  // said in their place tells.
  std::vector<Said> lost_;
};

}  // namespace kelbrin
