// The client's side of the game server, as one whole of its parts:
//
//   net().session   signing in, reconnecting, ping and silence      session.h
//   net().others    the other players and their marches             other_players.h
//   net().chat      chats, support, moderation, urgent calls        chats.h
//   net().duels     arena and duels                                 duel_client.h
//
// Commands go through `game()`. Everything is sent and forgotten or awaited, nothing blocks a
// frame; without an open link a message is simply not sent.
#pragma once

#include <string>
#include <string_view>

#include "game/game_link.h"
#include "online/chats.h"
#include "online/duel_client.h"
#include "online/other_players.h"
#include "online/own_game.h"
#include "online/session.h"

namespace kelbrin {

// The scenes that the client asks for; a program without pictures leaves it out.
class NetScreens {
 public:
  virtual ~NetScreens() = default;
  // Is the player where signing in happens anyway, or in a scene that has nothing to do with the
  // server?
  virtual bool stays_for_sign_in() const = 0;
  // False while another change of scene runs: the wish is repeated.
  virtual bool change_scene(std::string_view scene) = 0;
};

class Net : public Owner, public GameLink {
 public:
  static constexpr std::string_view SIGN_IN_SCENE = "screens/splash";
  static constexpr std::string_view DUEL_SCENE = "duel/duel_screen";

  explicit Net(const CommandLine& line);
  ~Net() override;

  Session session;
  OtherPlayers others{session};
  Chats chat{session};
  DuelClient duels{session, others};

  Signal<> changed;  // connected or lost, players or marches

  // The game that plays over this client, and its scenes; set once, before the first frame.
  void set_game(Game* game);
  void set_screens(NetScreens* screens) { screens_ = screens; }
  // Every frame, also while the game is paused.
  void frame();

  bool enabled() const { return session.enabled(); }
  bool connected() const override { return session.connected(); }
  std::string my_id() const override { return session.my_id(); }
  // The duel screen has taken up the newest duel.
  void duel_opens();
  // Seconds of silence as the player shall see them: a duel shows its own countdown.
  double shown_silence() const;

  Task<CommandResult> request(CommandName command, View<CommandArgs> args) override;

 private:
  static const MessageRow<Net> MESSAGES[];
  bool on_message(const View<>& message);
  void on_welcome(const View<Wire::Welcome>& message);
  void on_duel_start(const View<Wire::DuelStart>& message);
  void on_state(const View<Wire::State>& message);
  void on_lost(bool was_connected);
  void open_sign_in();
  void ask_for_scene();

  OwnGame own_game_{session};
  Game* game_ = nullptr;
  NetScreens* screens_ = nullptr;
  std::string_view wanted_scene_;
  std::string player_;  // who was welcomed last
  double last_frame_ = -1;
  bool quiet_ = false, demo_ = false, demo_march_ = false;
  FrameWaits waits_;
};

}  // namespace kelbrin
