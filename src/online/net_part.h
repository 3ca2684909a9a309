// What the parts of the online client have in common: the session that carries their messages, and
// the game that they serve.
#pragma once

#include <string>

#include "core/owner.h"
#include "core/value.h"
#include "game/message_table.h"
#include "game/wire.h"

namespace kelbrin {

class Game;
class Session;

class NetPart : public Owner {
 public:
  // Once, before the first frame; a program without a game leaves it out.
  void set_game(Game* game) { game_ = game; }

 protected:
  explicit NetPart(Session& session) : session_(session) {}
  void send(const View<>& message);
  template <class M>
  void say(Wire::Fields<M> fields) {
    send(Wire::make<M>(fields));
  }
  // For what the player says or does himself: when it cannot be sent, he is told, and the answer is
  // false.
  bool deliver(const View<>& message);
  template <class M>
  bool deliver(Wire::Fields<M> fields) {
    return deliver(Wire::make<M>(fields));
  }
  void show_notice(const std::string& text);

  Session& session_;
  Game* game_ = nullptr;
};

}  // namespace kelbrin
