// What runs beside the scenes and outlives them: content updates, the link to the game server, and
// the game itself. Every element of the running program reaches them by name:
//
//   game().changed.connect(this, &TroopsPage::refresh);
//   game().act("collect_all");
#pragma once

#include "content/content_pack.h"
#include "engine/tree.h"
#include "game/game.h"
#include "online/chat_board.h"
#include "online/net.h"
#include "shell/net_status.h"

namespace kelbrin {

class Client : public Element, private NetScreens {
 public:
  explicit Client(const CommandLine& line);
  ~Client() override;
  std::string_view kind() const override { return "Client"; }
  static Client& get();

  ContentPack content;
  Net net;
  Game game;
  ChatBoard chat_board;

 protected:
  void on_enter() override;
  void on_frame(double seconds) override;
  void on_early_input(InputEvent& event) override;

 private:
  NetStatus* status_;
  void hear(Notice notice);
  Task<> follow(Answer<CommandResult> answer);
  // What the session asks of the scenes.
  bool stays_for_sign_in() const override;
  bool change_scene(std::string_view scene) override;
};

inline Game& game() {
  return Client::get().game;
}
inline Net& net() {
  return Client::get().net;
}

}  // namespace kelbrin
