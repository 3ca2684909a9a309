// How `Game` reaches a game server. The online client implements it.
#pragma once

#include <string>
#include <string_view>

#include "core/message_id.h"
#include "core/task.h"
#include "core/value.h"
#include "game/command_names.h"
#include "game/command_result.h"

namespace kelbrin {

class GameLink {
 public:
  // What the player is told when something cannot be sent.
  static constexpr MessageId LOST = "Connection lost: you can only look around for now"_t;

  virtual ~GameLink() = default;
  // From the server's welcome until the link is lost.
  virtual bool connected() const = 0;
  // The signed-in player; empty before.
  virtual std::string my_id() const = 0;
  // Sends, and waits for the server's answer, the end of the link or the time limit. Nobody is
  // shown anything.
  virtual Task<CommandResult> request(CommandName command, View<CommandArgs> args) = 0;
};

}  // namespace kelbrin
