// Chats of the server: the world's, support threads with the game admins, and urgent calls with
// their acknowledgements. Channels stand by themselves (chat_channels.h).
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "server/chat_channels.h"

namespace kelbrin {

class ServerChat {
 public:
  static constexpr double WORLD_PAUSE = 2;  // seconds between two world lines of one player
  // Between two urgent calls of one player to the same one.
  static constexpr double CALL_PAUSE = 60;
  // Lines of all support threads that an admin is sent at once.
  static constexpr size_t THREADS_BYTES = 300 << 10;

  void set_world(ChatWorld world) { world_ = std::move(world); }
  ChatChannels channels{world_};

  // Answers whether it was one of the chat's messages.
  bool on_message(const std::string& player, const View<>& message);
  // Everything a player needs after signing in.
  void greet(const std::string& player);
  void on_lost() { threads_changed_ = true; }
  // The admins hear of players' new support lines and of who is online together, once a second:
  // whoever writes a lot must not drown them.
  void tell_admins();

  // Each support thread is stored by itself, like the channels; all the rest is one record.
  const ViewMap<SupportRecord>& threads() const { return threads_; }
  void load_thread(const std::string& player, Edit<SupportRecord> record);
  std::set<std::string> unsaved_threads;
  Dict record() const;
  void load(const View<ChatRecord>& record);
  bool unsaved = false;

 private:
  static const MessageRow<ServerChat, const std::string&> MESSAGES[];
  void on_world_line(const std::string& player, const View<Wire::SayWorld>& message);
  void on_support(const std::string& player, const View<Wire::SaySupport>& message);
  void on_support_read(const std::string& player, const View<Wire::ReadSupport>& message);
  void on_call(const std::string& player, const View<Wire::Call>& message);
  void on_call_ack(const std::string& player, const View<Wire::CallAck>& message);

  void send_support(const std::string& player);
  void send_threads(const std::string& admin);
  void send_calls(const std::string& player);
  double call_pause(const std::string& player, const std::string& called);

  ChatWorld world_;
  List world_lines_;
  int64_t last_world_line_ = 0;
  EditMap<SupportRecord> threads_{Dict()};  // by player
  bool threads_changed_ = false;
  std::map<std::string, std::string> reading_;  // admin → the player whose thread he has open
  List calls_;                                  // of CallRecord
  int64_t last_call_ = 0;
  Allowance world_pace_{1, WORLD_PAUSE}, support_pace_{20, 1};
  // By caller and called, on the steady clock.
  std::map<std::pair<std::string, std::string>, double> last_call_at_;
};

}  // namespace kelbrin
