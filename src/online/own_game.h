// The player's own game, which the server runs: commands with their answers, the states that it
// pushes, and its settings.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/task.h"
#include "game/command_names.h"
#include "game/command_result.h"
#include "online/net_part.h"

namespace kelbrin {

class OwnGame : public NetPart {
 public:
  static constexpr double ANSWER_SECONDS = 10;  // that a command waits

  explicit OwnGame(Session& session) : NetPart(session) {}
  ~OwnGame() override;

  Task<CommandResult> request(CommandName command, View<CommandArgs> args);
  // Is any command without its answer?
  bool awaits_answer() const { return !flights_.empty(); }

  bool on_message(const View<>& message);
  void on_lost();
  void frame(double seconds);

 private:
  struct Flight {
    int64_t id;
    double waited = 0;
    Answer<CommandResult> answer = {};
  };
  static const MessageRow<OwnGame> MESSAGES[];
  void on_result(const View<Wire::Result>& message);
  void on_state(const View<Wire::State>& message);
  void on_settings(const View<Wire::Settings>& message);
  void on_welcome(const View<Wire::Welcome>& message);
  void on_pong(const View<Wire::Pong>& message);

  std::vector<Flight> flights_;
  int64_t last_request_ = 0;
};

}  // namespace kelbrin
