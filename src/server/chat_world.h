// What the server's chats ask about the players.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "core/message_id.h"
#include "game/wire.h"

namespace kelbrin {

struct ChatWorld {
  std::function<bool(const std::string& id, const View<>& message)> send;
  std::function<void(const View<>& message)> send_to_all;
  std::function<double()> now;                              // on the games' clock
  std::function<std::string(std::string_view id)> name_of;  // empty: no such player
  std::function<Value(std::string_view id)> member;         // a Wire::ChatMember, sealed
  std::function<bool(std::string_view id)> is_admin, is_online;
  std::function<std::vector<std::string>()> admins;
  std::function<std::string(std::string_view id)> guild_of;  // key, empty when none
  std::function<View<Guild>(std::string_view key)> guild;

  template <class M>
  bool say(const std::string& player, Wire::Fields<M> fields) const {
    return send(player, Wire::make<M>(fields));
  }
  // A line goes back to whoever has said it.
  void refuse(const std::string& player, MessageId text, bool line = false) const {
    say<Wire::ChatError>(player, {{"error", text.id()}, {"line", line}});
  }
};

}  // namespace kelbrin
