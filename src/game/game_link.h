// How `Game` reaches a game server. The online client implements it.
#pragma once

#include <string>
#include <string_view>

#include "core/task.h"
#include "core/value.h"
#include "game/command_names.h"
#include "game/command_result.h"

namespace kelbrin {

class GameLink {
 public:
  virtual ~GameLink() = default;
  // From the server's welcome until the link is lost.
  virtual bool connected() const = 0;
  // The signed-in player; empty before.
  virtual std::string my_id() const = 0;
  // Sends and forgets. The link itself shows a refusal, unless the arguments say quiet.
  virtual void send_act(CommandName command, const Dict& args) = 0;
  // Waits for the server's answer. Nobody is shown anything.
  virtual Task<CommandResult> request(CommandName command, Dict args) = 0;
};

}  // namespace kelbrin
