// A server with a thousand stored players, grown games, alliances and full chats, reached like from
// browsers: how long signing in takes, what the server holds, and what floods of strangers cost a
// player. The server runs on a thread of its own, in real time.
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <thread>

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <unistd.h>

#include "core/build_facts.h"
#include "core/files.h"
#include "core/format.h"
#include "core/json.h"
#include "core/log.h"
#include "core/text.h"
#include "months_of_play.h"
#include "server/game_server.h"
#include "transport/certificate.h"

namespace kelbrin {
namespace {

constexpr int PEOPLE = 1000;

// Seconds for which this thread worked, and for which it waited for a free processor: the machine
// may be busy with other things.
struct ThreadTime {
  double worked = 0, starved = 0;
  static ThreadTime now(const std::string& thread = "thread-self") {
    std::ifstream file("/proc/" + thread + "/schedstat");
    ThreadTime time;
    file >> time.worked >> time.starved;
    return {time.worked * 1e-9, time.starved * 1e-9};
  }
};

double megabytes() {
  malloc_trim(0);
  std::ifstream status("/proc/self/statm");
  double size = 0, resident = 0;
  status >> size >> resident;
  return resident * 4096 / 1e6;
}

class Town {
 public:
  Town() {
    set_file_roots(BENCH_ASSETS, mkdtemp(folder_));
    quiet_ = replace_log_sink([](LogLevel level, std::string_view line) {
      if (level == LogLevel::ERROR) std::fprintf(stderr, "%s\n", std::string(line).c_str());
    });
    ServerSetup setup{
        .storage = user_files().full_path("server.sqlite"),
        .links = {.port = 0, .web_port = 0, .certificate = make_certificate(TLS_NAME)}};
    {
      Storage storage;
      if (storage.open(setup.storage) || storage.save(months_of_play(PEOPLE))) std::abort();
    }
    const double before = megabytes();
    if (server_.start(setup)) std::abort();
    server_.frame();
    held = megabytes() - before;
    port_ = server_.web_port();
    thread_ = std::thread([this] {
      thread_name_ = "self/task/" + std::to_string(gettid());
      running_ = true;
      running_.notify_all();
      while (!stopped_) {
        const double start = clock().steady();
        const ThreadTime before = ThreadTime::now();
        server_.frame();
        if (const double worked = ThreadTime::now().worked - before.worked; worked > longest_frame)
          longest_frame = worked;
        server_.wait(1.0 / 40 - (clock().steady() - start));
      }
    });
    running_.wait(false);
  }
  ~Town() {
    stopped_ = true;
    thread_.join();
    replace_log_sink(quiet_);
    (void)Folder("/tmp").remove_tree(std::string(folder_).substr(5));
  }
  std::unique_ptr<WebSocket> browser(int address) const {
    return WebSocket::connect(
        fill("ws://127.0.0.1:%d/ws?ip=10.%d.%d.7", {port_, address / 250, address % 250}));
  }
  static std::string hello(int player) {
    return to_json(Wire::make<Wire::Hello>(
        {{"id", id_of(player)}, {"key", "key" + id_of(player)}, {"device", "PC"}}));
  }

  // Of the server.
  ThreadTime time() const { return ThreadTime::now(thread_name_); }

  double held = 0;                        // MB
  std::atomic<double> longest_frame = 0;  // seconds of work

 private:
  char folder_[32] = "/tmp/kelbrin-bench-XXXXXX";
  LogSink quiet_;
  GameServer server_;
  int port_ = 0;
  std::string thread_name_;
  std::atomic<bool> running_ = false, stopped_ = false;
  std::thread thread_;
};

// Signs in and waits until the game is there.
class Visitor {
 public:
  Visitor(const Town& town, int player) : socket_(town.browser(player)), player_(player) {}
  bool here() const { return welcome_ > 0; }
  double waited() const { return welcome_ - start_; }
  void poll() {
    socket_->poll();
    if (!asked_ && socket_->state() == WebSocket::State::OPEN) {
      asked_ = true;
      socket_->send(Town::hello(player_));
      socket_->poll();
    }
    while (socket_->waiting() > 0) {
      const std::string message = socket_->next();
      if (!here() && message.starts_with(R"({"t":"welcome")")) welcome_ = clock().steady();
      answered_ |= message.starts_with(R"({"t":"result")");
    }
  }
  void ask() { socket_->send(R"({"t":"act","cmd":"avatar","args":{"index":2},"rid":1})"); }
  // Seconds until a command is answered.
  double command() {
    const double start = clock().steady();
    answered_ = false;
    ask();
    while (!answered_ && clock().steady() - start < 10 &&
           socket_->state() != WebSocket::State::CLOSED) {
      poll();
      std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    return answered_ ? clock().steady() - start : 10;
  }

 private:
  std::unique_ptr<WebSocket> socket_;
  int player_;
  bool asked_ = false, answered_ = false;
  double start_ = clock().steady(), welcome_ = 0;
};

void sign_in(benchmark::State& state) {
  Town town;
  const auto count = static_cast<int>(state.range(0));
  for (auto _ : state) {
    const ThreadTime before = town.time();
    const ThreadTime began = ThreadTime::now();
    std::vector<std::unique_ptr<Visitor>> visitors;
    for (int i = 0; i < count; ++i) visitors.push_back(std::make_unique<Visitor>(town, i));
    size_t here = 0;
    for (const double end = clock().steady() + 60;
         here < visitors.size() && clock().steady() < end;) {
      here = 0;
      for (auto& visitor : visitors) visitor->poll(), here += visitor->here();
    }
    double sum = 0, worst = 0;
    for (auto& visitor : visitors) {
      const double waited = visitor->here() ? visitor->waited() : 60;
      sum += waited;
      worst = std::max(worst, waited);
    }
    state.SetIterationTime(worst);
    const ThreadTime after = town.time();
    state.counters["busy_ms"] = 1000 * (after.worked - before.worked);
    state.counters["starved_ms"] = 1000 * (after.starved - before.starved);
    state.counters["visitors_starved_ms"] = 1000 * (ThreadTime::now().starved - began.starved);
    state.counters["mean_ms"] = 1000 * sum / count;
    state.counters["worst_ms"] = 1000 * worst;
  }
  state.counters["MB"] = town.held;
  state.counters["frame_ms"] = 1000 * town.longest_frame;
}
BENCHMARK(sign_in)->Arg(1)->Arg(100)->Arg(PEOPLE)->UseManualTime()->Iterations(1)->Unit(
    benchmark::kMillisecond);

// All of them are there and do something every five seconds: what a second costs, and the longest
// frame, while games go on and are saved.
void evening(benchmark::State& state) {
  Town town;
  std::vector<std::unique_ptr<Visitor>> visitors;
  for (int i = 0; i < PEOPLE; ++i) visitors.push_back(std::make_unique<Visitor>(town, i));
  double asked = 1e18;  // so far, since the system's start
  const auto poll = [&](double seconds) {
    const double end = clock().steady() + seconds;
    for (double now = 0; now < end; now = clock().steady()) {
      for (; asked < now * PEOPLE / 5; ++asked)
        visitors[static_cast<size_t>(asked) % PEOPLE]->ask();
      for (auto& visitor : visitors) visitor->poll();
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
  };
  while (!std::ranges::all_of(visitors, [](const auto& visitor) { return visitor->here(); }))
    poll(0.1);
  asked = std::floor(clock().steady() * PEOPLE / 5);
  poll(6);
  for (auto _ : state) {
    constexpr double SECONDS = 12;
    town.longest_frame = 0;
    const ThreadTime before = town.time();
    poll(SECONDS);
    const double worked = (town.time().worked - before.worked) / SECONDS;
    state.SetIterationTime(worked);
    state.counters["busy_ms"] = 1000 * worked;
    state.counters["frame_ms"] = 1000 * town.longest_frame;
  }
}
BENCHMARK(evening)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

// Each sends as fast as it can, on many links.
struct Flood {
  const char* name;
  std::function<std::string(int turn)> message;  // empty: a new link each time
  bool signed_in = false;
};
const Flood FLOODS[] = {
    {"calm", {}, true},
    {"pings", [](int) { return std::string(R"({"t":"ping"})"); }},
    {"nonsense", [](int) { return std::string(60'000, '['); }},
    {"guesses",
     [](int i) {
       return R"({"t":"login","name":"Player)" + std::to_string(i % 1000) +
              R"(","password":"secret"})";
     }},
    {"accounts",
     [](int i) {
       const std::string name = "eve" + std::to_string(i);
       return R"({"t":"hello","id":")" + name + R"(","reg":{"name":")" + name +
              R"(","password":"secret1"}})";
     }},
    {"greetings", [](int i) { return Town::hello(900 + i % 50); }},
    {"commands",
     [](int i) {
       return R"({"t":"act","cmd":"avatar","args":{"index":)" + std::to_string(i % 5) +
              R"(},"rid":1})";
     },
     true},
    {"lines",
     [](int) {
       return R"({"t":"chat_say","c":"ally:100","text":")" + std::string(290, 'x') + "\"}";
     },
     true},
    {"groups",
     [](int) {
       return std::string(
           R"({"t":"chat_group_new","title":"x","ids":["p0","p1","p2","p3","p4","p5"]})");
     },
     true},
    {"support", [](int) { return R"({"t":"chat_admin","text":")" + std::string(290, 'x') + "\"}"; },
     true},
    {"challenges", [](int) { return std::string(R"({"t":"duel_call","to":"p0","tank":"heavy"})"); },
     true},
    {"rankings", [](int) { return std::string(R"({"t":"arena_top"})"); }, true},
    {"new_links", {}},
};

void flood(benchmark::State& state) {
  constexpr int LINKS = 50;
  Town town;
  const Flood& kind = FLOODS[state.range(0)];
  state.SetLabel(kind.name);
  std::atomic<bool> over = false;
  std::atomic<int64_t> sent = 0;
  std::thread attackers([&] {
    std::vector<std::unique_ptr<WebSocket>> links(LINKS);
    std::vector<std::unique_ptr<WebSocket>> idle;
    for (int turn = 0; !over; ++turn) {
      if (!kind.message) {
        if (kind.signed_in) break;  // calm
        idle.push_back(town.browser(5000));
        for (auto& socket : idle) socket->poll();
        std::erase_if(idle, [](auto& s) { return s->state() == WebSocket::State::CLOSED; });
        ++sent;
        continue;
      }
      auto& link = links[turn % LINKS];
      if (!link || link->state() == WebSocket::State::CLOSED) {
        link = town.browser(5000 + turn % 3);
        while (link->state() == WebSocket::State::CONNECTING && !over) link->poll();
        if (kind.signed_in)
          link->send(Town::hello(40 * (turn % LINKS % 20) + 1 + turn % LINKS / 20));
      }
      for (int i = 0; i < 20; ++i, ++sent) link->send(kind.message(turn * 20 + i));
      link->poll();
      while (link->waiting() > 0) link->next();
    }
  });
  std::this_thread::sleep_for(std::chrono::seconds(1));
  town.longest_frame = 0;
  Visitor honest(town, 0);
  while (!honest.here() && honest.waited() < 0) honest.poll();
  double worst = 0, worst_net = 0, sum = 0;
  constexpr int TRIES = 60;
  for (auto _ : state) {
    for (int i = 0; i < TRIES; ++i) {
      const double starved = town.time().starved + ThreadTime::now().starved;
      const double seconds = honest.command();
      const double net = seconds - (town.time().starved + ThreadTime::now().starved - starved);
      worst_net = std::max(worst_net, net);
      worst = std::max(worst, seconds);
      sum += seconds;
      std::this_thread::sleep_for(std::chrono::milliseconds(60));
    }
    state.SetIterationTime(worst);
  }
  over = true;
  attackers.join();
  state.counters["sign_in_ms"] = 1000 * honest.waited();
  state.counters["mean_ms"] = 1000 * sum / TRIES;
  state.counters["worst_ms"] = 1000 * worst;
  state.counters["unstarved_ms"] = 1000 * worst_net;  // as on a machine with nothing else to do
  state.counters["frame_ms"] = 1000 * town.longest_frame;
  state.counters["sent"] = static_cast<double>(sent);
}
BENCHMARK(flood)
    ->DenseRange(0, std::size(FLOODS) - 1)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kelbrin
