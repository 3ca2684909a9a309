// The client's copy of the shared world: the other players and their marches. It stays while the
// link is down, so the map goes on showing the last known world.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/signal.h"
#include "online/net_part.h"

namespace kelbrin {

class GameCore;

class OtherPlayers : public NetPart {
 public:
  explicit OtherPlayers(Session& session) : NetPart(session) {}

  EditMap<OtherPlayer> players{Dict()};  // by id, never the own one
  Dict marches;                          // player id → list of marches, never the own ones
  int64_t avatar_of(std::string_view player) const;
  // Players may change their names: the one of today, for whoever is known here, and else as it is
  // written where he is named.
  std::string name_of(std::string_view player, const std::string& written) const;
  // Who works at a field; empty: no other player. Their squads are known at once, what has changed
  // in the record of a field far away only after a while, and with it their strength ("side").
  View<FieldHolder> holder_of(const GameCore& core, std::string_view field) const;
  // A moment of the server's clock on the game clock.
  double game_time(double server_time) const;

  // Raised from `frame`, a few times a second at most: a whole world arrives player by player.
  Signal<> changed;        // players or marches
  Signal<> looks_changed;  // somebody's name or avatar

  bool on_message(const View<>& message);
  void frame(double seconds);

 private:
  static const MessageRow<OtherPlayers> MESSAGES[];
  void on_welcome(const View<Wire::Welcome>& message);
  void on_player(const View<Wire::Player>& message);
  void on_player_gone(const View<Wire::PlayerGone>& message);
  void on_marches(const View<Wire::Marches>& message);
  void store_player(const View<OtherPlayer>& entry);

  bool changed_ = false, looks_changed_ = false;
  double rest_ = 0;  // seconds until the next signal
};

}  // namespace kelbrin
