// Commands and their answers, and the states that the server pushes.
#include "online/own_game.h"

#include <algorithm>

#include "core/message_id.h"
#include "game/change_topic.h"
#include "game/game.h"
#include "game/i18n.h"
#include "game/remote_settings.h"
#include "online/session.h"

namespace kelbrin {

const MessageRow<OwnGame> OwnGame::MESSAGES[] = {
    on<&OwnGame::on_result>,  on<&OwnGame::on_state>, on<&OwnGame::on_settings>,
    on<&OwnGame::on_welcome>, on<&OwnGame::on_pong>,
};

// Waiting tasks hold on to members.
OwnGame::~OwnGame() {
  drop_tasks();
}

bool OwnGame::on_message(const View<>& message) {
  return hand_out(MESSAGES, *this, message);
}

Task<CommandResult> OwnGame::request(CommandName command, View<CommandArgs> args) {
  Flight flight{++last_request_};
  flights_.push_back(flight);
  session_.expect_answer();
  say<Wire::Act>({{"cmd", std::string_view(command)}, {"args", args}, {"rid", flight.id}});
  co_return co_await flight.answer;
}

void OwnGame::frame(double seconds) {
  std::vector<Answer<CommandResult>> late;
  for (Flight& flight : flights_) {
    if ((flight.waited += seconds) >= ANSWER_SECONDS) late.push_back(flight.answer);
  }
  if (late.empty()) return;
  std::erase_if(flights_, [](const Flight& flight) { return flight.waited >= ANSWER_SECONDS; });
  for (const auto& answer : late)
    answer.give(CommandResult::refused("The server did not respond"_t));
}

void OwnGame::on_lost() {
  for (const Flight& flight : std::exchange(flights_, {})) {
    flight.answer.give(
        CommandResult::refused("Connection dropped — the action may not have arrived"_t));
  }
}

void OwnGame::on_result(const View<Wire::Result>& message) {
  const int64_t id = message.whole("rid");
  const auto place = std::find_if(flights_.begin(), flights_.end(),
                                  [id](const Flight& flight) { return flight.id == id; });
  if (place == flights_.end()) return;
  const Flight flight = *place;
  flights_.erase(place);
  flight.answer.give(CommandResult(message["result"].dict()));
}

void OwnGame::on_state(const View<Wire::State>& message) {
  if (!game_) return;
  game_->apply_server({message["state"].dict(), message.list("topics"), message.list("notices"),
                       message.records<GivenReward>("rewards"), message.records<NewsItem>("news"),
                       message.list("notice_keys")});
}

void OwnGame::on_settings(const View<Wire::Settings>& message) {
  remote_settings().store(message["v"]);
}

void OwnGame::on_welcome(const View<Wire::Welcome>& message) {
  remote_settings().store(message["settings"]);
  if (game_ && message["state"].is_dict())
    game_->apply_server({message["state"].dict(), List{ChangeTopic::ALL}, {}, {}, {}, {}});
}

// In browsers a clock that somebody sets looks like a sleep, and the server's may run a little
// slower or faster for a while. A newer ping can hide how long the answer was under way.
void OwnGame::on_pong(const View<Wire::Pong>& message) {
  if (!game_ || !session_.connected()) return;
  const double sent = message.num("now");
  game_->set_clock_within(sent, sent + session_.ping_ms / 1000.0 + Session::PING_SECONDS);
}

}  // namespace kelbrin
