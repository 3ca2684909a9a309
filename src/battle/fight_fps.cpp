/*
 * Adds up real frame times during a duel and, when told to finish, posts a small JSON report.
 * Frames feed a running total and a window of about a second, whose slowest rate becomes the
 * minimum. The sending element hangs on the tree's root and frees itself after the answer, so the
 * request does not depend on the duel's elements.
 */
#include "battle/fight_fps.h"

#include <algorithm>
#include <cmath>

#include "content/build_info.h"
#include "core/build_facts.h"
#include "core/json.h"
#include "core/log.h"
#include "engine/app.h"
#include "engine/waits.h"
#include "transport/http.h"

namespace kelbrin {

namespace {

double tenths(double number) {
  return std::round(number * 10) / 10;
}

// Lives beside the scenes until its message has arrived or failed.
class Post : public Element {
 public:
  Post(std::string address, std::string body)
      : address_(std::move(address)), body_(std::move(body)) {
    pause(Pause::RUNS);
    frame_steps(true);
  }

 protected:
  void on_ready() override { start(send()); }
  void on_frame(double) override { http_.poll(); }

 private:
  Task<> send() {
    constexpr double TIMEOUT = 8;  // seconds
    const auto transfer = http_.post(
        address_, body_, {.timeout = TIMEOUT, .headers = {{"Content-Type", "application/json"}}});
    const HttpAnswer answer = co_await transfer->answer;
    if (answer.not_started) log_warning("fps", "не отправить итог боя");
    free();
  }
  std::string address_, body_;
  HttpClient http_;
};

}  // namespace

FightFps::FightFps(std::string host) : host_(std::move(host)) {
  frame_steps(true);
}

void FightFps::on_frame(double) {
  constexpr double PAUSE = 2;  // seconds; the program slept
  const double frame = tree()->time().real;
  if (skip_ > 0) {
    skip_ -= frame;
    return;
  }
  // A longer frame is left out of both counts, so a sleep does not drag down the average or the
  // minimum.
  if (frame > PAUSE) return;
  all_.add(frame);
  window_.add(frame);
  if (window_.seconds < 1) return;
  // Zero means that no window has closed yet; the first one must replace it, not be compared with
  // it.
  worst_ = worst_ == 0 ? window_.rate() : std::min(worst_, window_.rate());
  window_ = {};
}

void FightFps::finish(std::string_view why) {
  // Enough counted seconds also mean that at least one window has closed, so the minimum is set.
  if (sent_ || all_.seconds < LEAST) return;
  sent_ = true;
  frame_steps(false);
  App* app = App::current();
  const View<> report{{"avg", tenths(all_.rate())},
                      {"min", tenths(worst_)},
                      {"seconds", std::llround(all_.seconds)},
                      {"device", device_model()},
                      {"os", system_name()},
                      {"gpu", app ? app->screen().adapter() : ""},
                      {"version", BuildInfo::version()},
                      {"why", why}};
  tree()->root().add<Post>(host_ + "/fps", to_json(report));
}

}  // namespace kelbrin
