// What players cost the server: those who do nothing, those who give commands, and a state of 100
// KB on its way. Only the server's frames are measured; its players run in the same process over
// real links.
#include <chrono>
#include <cstdlib>

#include <benchmark/benchmark.h>

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/files.h"
#include "core/json.h"
#include "core/log.h"
#include "core/random.h"
#include "game/rules/mail_rules.h"
#include "server/game_server.h"
#include "transport/certificate.h"
#include "transport/message_pack.h"
#include "transport/net_link.h"

namespace kelbrin {
namespace {

constexpr double FRAME = 1.0 / 40;

class Party {
 public:
  explicit Party(int people) {
    set_file_roots(BENCH_ASSETS, mkdtemp(folder_));
    quiet_ = replace_log_sink([](LogLevel, std::string_view) {});
    const ServerCertificate certificate = make_certificate(TLS_NAME);
    if (user_files().write(NetLink::DEV_CERT, certificate.certificate)) std::abort();
    const Failure failure = server.start({.storage = user_files().full_path("server.sqlite"),
                                          .links = {.port = 0, .certificate = certificate},
                                          .password_cost = 16});
    if (failure) std::abort();
    for (int i = 0; i < people; ++i) {
      links.push_back(std::make_unique<NetLink>());
      NetLink& link = *links.back();
      link.connect_to("127.0.0.1:" + std::to_string(server.port()));
      while (link.state() != NetLink::State::OPEN) frame(), link.poll();
      const std::string number = std::to_string(i);
      const View<> form{{"name", "Player" + number}, {"password", "secret1"}};
      link.send_text(to_json(Dict{{"t", "hello"}, {"id", "p" + number}, {"reg", form}}));
      while (!server.game_of("p" + number)) frame(), link.poll();
    }
    for (int i = 0; i < 200; ++i) frame(), listen();
  }
  ~Party() {
    links.clear();
    replace_log_sink(quiet_);
    (void)Folder("/tmp").remove_tree(std::string(folder_).substr(5));
  }
  double frame(double passed = FRAME) {
    time_.advance(passed);
    const auto start = std::chrono::steady_clock::now();
    server.frame();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  }
  // How many messages came.
  int listen() {
    int heard = 0;
    for (auto& link : links) {
      link->poll();
      for (; link->waiting() > 0; ++heard) link->next_message();
    }
    return heard;
  }

  GameServer server;
  std::vector<std::unique_ptr<NetLink>> links;

 private:
  char folder_[32] = "/tmp/kelbrin-bench-XXXXXX";
  ManualClock time_;
  ClockInUse in_use_{time_};
  LogSink quiet_;
};

void idle_players(benchmark::State& state) {
  Party party(static_cast<int>(state.range(0)));
  double sum = 0;
  int64_t frames = 0;
  for (auto _ : state) {
    // Everybody pings every five seconds.
    if (frames % 200 == 0) {
      for (auto& link : party.links) link->send_text("{\"t\":\"ping\"}");
    }
    const double seconds = party.frame();
    state.SetIterationTime(seconds);
    sum += seconds;
    if (++frames % 40 == 0) party.listen();
  }
  state.counters["percent_of_a_core"] = 100 * sum / static_cast<double>(frames) / FRAME;
}
BENCHMARK(idle_players)->Arg(100)->UseManualTime()->Iterations(8000)->Unit(benchmark::kMicrosecond);

// The answer leaves in the frame in which the command arrives.
void command_on_the_loopback_link(benchmark::State& state) {
  Party party(1);
  int64_t late = 0;
  for (auto _ : state) {
    party.links[0]->send_text(R"({"t":"act","cmd":"quest_claim","args":{},"rid":1})");
    state.SetIterationTime(party.frame());
    late += party.listen() == 0;
  }
  state.counters["answers_after_the_frame"] = static_cast<double>(late);
}
BENCHMARK(command_on_the_loopback_link)->UseManualTime()->Unit(benchmark::kMicrosecond);

void changed_state_of_100_kb(benchmark::State& state) {
  Party party(1);
  auto& core = const_cast<GameCore&>(*party.server.game_of("p0"));
  // Reports of battles, the longest part of real states.
  Random random;
  const size_t letters = MailRules::MAX_MAIL, missing = 100'000 - to_json(core.state).size();
  for (size_t i = 0; i < letters; ++i) {
    Dict report;
    for (int round = 0; to_json(report).size() < missing / letters; ++round) {
      report.set("round_" + std::to_string(round), Dict{{"inf_1", random.below(400)},
                                                        {"tank_1", random.below(400)},
                                                        {"power", random.unit()}});
    }
    MailRules::send(core, "Victory: Raider camp Lv. 4"_t, "Loot travels home with the squad."_t, {},
                    "report", report);
  }
  int avatar = 0;
  int64_t frames = 0;
  for (auto _ : state) {
    const View<> args{{"index", ++avatar}};
    party.links[0]->send_text(
        to_json(Dict{{"t", "act"}, {"cmd", "avatar"}, {"args", args}, {"rid", 1}}));
    // The state and the answer behind it; a long one takes several round trips.
    double seconds = 0;
    for (int heard = 0; heard < 2; heard += party.listen(), ++frames) seconds += party.frame(1e-5);
    state.SetIterationTime(seconds);
  }
  state.counters["frames"] = static_cast<double>(frames) / static_cast<double>(state.iterations());
  const std::string text = to_json(core.state);
  state.counters["bytes"] = static_cast<double>(text.size());
  state.counters["bytes_to_browsers"] = static_cast<double>(pack_message(text).size());
}
BENCHMARK(changed_state_of_100_kb)->UseManualTime()->Iterations(200)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace kelbrin
