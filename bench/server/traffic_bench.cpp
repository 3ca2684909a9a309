// What somebody is sent who only looks on, in a browser, while the others play: the bytes that his
// connection really takes in an hour, and what they are for. The server's clock runs as fast as it
// can, its links are real.
#include <cmath>
#include <cstdlib>
#include <map>

#include <benchmark/benchmark.h>
#include <linux/tcp.h>
#include <netinet/in.h>

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/files.h"
#include "core/format.h"
#include "core/log.h"
#include "game/rules/bot_brain.h"
#include "months_of_play.h"
#include "server/game_server.h"
#include "transport/certificate.h"
#include "transport/message_pack.h"
#include "transport/web_socket.h"

namespace kelbrin {
namespace {

// All that the system has taken from the other end.
double bytes_received(const WebSocket& socket) {
  tcp_info info{};
  socklen_t size = sizeof(info);
  getsockopt(socket.number(), IPPROTO_TCP, TCP_INFO, &info, &size);
  return static_cast<double>(info.tcpi_bytes_received);
}

void looking_on(benchmark::State& state) {
  const int people = static_cast<int>(state.range(0));
  constexpr double FRAME = 1.0 / 20, MEASURED = 900;  // seconds
  constexpr double ROUND = 600;                       // in which everybody does all he can once
  char folder[] = "/tmp/kelbrin-bench-XXXXXX";
  set_file_roots(BENCH_ASSETS, mkdtemp(folder));
  const LogSink quiet = replace_log_sink([](LogLevel, std::string_view) {});
  ManualClock time(1'900'000'000);
  const ClockInUse in_use(time);
  ServerSetup setup{.storage = user_files().full_path("server.sqlite"),
                    .links = {.port = 0, .web_port = 0, .certificate = make_certificate(TLS_NAME)}};
  {
    Storage storage;
    if (storage.open(setup.storage) || storage.save(months_of_play(people))) std::abort();
  }
  GameServer server;
  if (server.start(setup)) std::abort();
  const auto socket =
      WebSocket::connect(fill("ws://127.0.0.1:%d/ws?ip=10.0.0.7", {server.web_port()}));
  std::map<std::string, double> heard;  // bytes by kind of message
  int states = 0;
  double played = 0, pinged = 0;
  const auto run = [&](double seconds, double frame) {
    for (const double end = time.steady() + seconds; time.steady() < end; time.advance(frame)) {
      for (played += frame * people / ROUND; played > 1; --played) {
        const int who = 1 + static_cast<int>(std::fmod(time.steady() * 7919, people - 1));
        BotBrain::play(const_cast<GameCore&>(*server.game_of(id_of(who))));
      }
      server.frame();
      socket->poll();
      if (time.steady() - pinged > 5 && socket->state() == WebSocket::State::OPEN) {
        pinged = time.steady();
        socket->send(R"({"t":"ping"})");
      }
      while (socket->waiting() > 0) {
        const std::string message = socket->next();
        const std::string_view packed = pack_message(message);
        const std::string kind = parse_json_dict(message).value_or(Dict()).text("t");
        heard[kind] += static_cast<double>(packed.empty() ? message.size() : packed.size());
        states += kind == Wire::State::KIND;
      }
    }
  };
  while (socket->state() == WebSocket::State::CONNECTING) run(0.001, 0.001);
  socket->send(to_json(
      Wire::make<Wire::Hello>({{"id", id_of(0)}, {"key", "key" + id_of(0)}, {"device", "PC"}})));
  run(300, FRAME);
  for (auto _ : state) {
    heard.clear();
    states = 0;
    const double before = bytes_received(*socket);
    run(MEASURED, FRAME);
    const double an_hour = 3600 / MEASURED;
    state.counters["MB_an_hour"] = (bytes_received(*socket) - before) * an_hour / 1e6;
    state.counters["states_an_hour"] = states * an_hour;
    std::string label;
    for (const auto& [kind, bytes] : heard)
      label += fill("%s %d KB, ", {kind, std::round(bytes * an_hour / 1e3)});
    state.SetLabel(label.substr(0, label.size() - 2));
  }
  if (socket->state() != WebSocket::State::OPEN) state.SkipWithError("the link has ended");
  replace_log_sink(quiet);
  (void)Folder("/tmp").remove_tree(std::string(folder).substr(5));
}
BENCHMARK(looking_on)->Arg(50)->Arg(1000)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
}  // namespace kelbrin
