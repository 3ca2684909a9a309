// A game server and its players in one process, over real links on this machine.
#pragma once

#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "core/build_facts.h"
#include "core/files.h"
#include "core/json.h"
#include "core/log.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/troops.h"
#include "game/change_topic.h"
#include "game/game.h"
#include "game/rules/army_rules.h"
#include "online/net.h"
#include "own_port.h"
#include "server/game_server.h"
#include "transport/certificate.h"
#include "wait.h"

namespace kelbrin {

// The first place where two records differ, or nothing.
inline std::string difference(const Value& a, const Value& b, const std::string& path = "") {
  if (a == b) return {};
  if (a.is_dict() && b.is_dict()) {
    for (const View<>& side : {a.dict(), b.dict()}) {
      for (const std::string& key : side.keys()) {
        const std::string found = difference(a.dict()[key], b.dict()[key], path + "/" + key);
        if (!found.empty()) return found;
      }
    }
  }
  return path + ": " + to_json(a).substr(0, 200) + " and " + to_json(b).substr(0, 200);
}

struct OnlineClient {
  explicit OnlineClient(const std::string& address, const std::string& id)
      : net(CommandLine({"--net=" + address, "--net-id=" + id})),
        game({.online = true, .save_path = user_files().full_path("client_" + id + ".json")},
             &net) {
    net.set_game(&game);
    game.notice.connect(watcher, [this](std::string text) { notices.push_back(std::move(text)); });
  }
  void frame(double seconds = 0.01) {
    net.frame();
    game.frame(seconds);
    waits.advance(seconds);
  }
  Net net;
  Game game;
  FrameWaits waits;
  Owner watcher;
  std::vector<std::string> notices;
};

class OnlinePlay : public testing::Test {
 protected:
  OnlinePlay() {
    quiet = replace_log_sink([this](LogLevel level, std::string_view line) {
      if (level == LogLevel::ERROR) errors.emplace_back(line);
      if (level == LogLevel::WARNING) warnings.emplace_back(line);
    });
    certificate = make_certificate(TLS_NAME);
    EXPECT_FALSE(user_files().write(NetLink::DEV_CERT, certificate.certificate));
    setup.links = {.port = own_port(), .certificate = certificate};
    setup.password_cost = 16;
    setup.time = [this] { return time.unix_time(); };
  }
  ~OnlinePlay() override {
    clients.clear();
    server.reset();
    replace_log_sink(quiet);
    for (const std::string& line : errors) ADD_FAILURE() << line;
  }

  void start_server() {
    server = std::make_unique<GameServer>();
    ASSERT_EQ(server->start(setup).reason(), "");
  }
  OnlineClient& join(const std::string& id, const std::string& name) {
    clients.push_back(
        std::make_unique<OnlineClient>("127.0.0.1:" + std::to_string(server->port()), id));
    OnlineClient& client = *clients.back();
    client.net.session.register_player({.name = name, .password = "secret1"});
    EXPECT_TRUE(run([&] { return client.net.connected(); }))
        << client.net.session.register_error.text();
    return client;
  }
  // A player as after some days: command post, radio, soldiers and full stores.
  void grow(const std::string& id) {
    auto& core = const_cast<GameCore&>(*server->game_of(id));
    for (const BuildingSlot& slot : Buildings::SLOTS)
      core.map<Plot>("slots").own(slot.id).set("level", 10);
    for (const std::string_view resource : Res::ALL) core.map("res").set(resource, 200'000);
    for (const std::string_view troop_class : Troops::CLASSES)
      ArmyRules::add(core, Troops::id_of(troop_class, 1), 400);
    core.touch(ChangeTopic::ALL);
  }
  void frame() {
    if (server) server->frame();
    for (auto& client : clients) client->frame();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  bool run(const std::function<bool()>& done, double limit = 120) {
    return wait_until(done, [this] { frame(); }, limit);
  }
  // As everybody's clock has it.
  void run_for(double seconds, const std::function<void()>& also = [] {}) {
    for (const double end = time.steady() + seconds; time.steady() < end; also()) frame();
  }
  CommandResult ask(OnlineClient& client, CommandName command, const View<CommandArgs>& args = {}) {
    std::optional<CommandResult> answer;
    const auto wait = [](OnlineClient& client, CommandName command, View<CommandArgs> args,
                         std::optional<CommandResult>& answer) -> Task<> {
      answer = co_await client.game.request(command, args);
    };
    client.watcher.start(wait(client, command, args, answer));
    run([&] { return answer.has_value(); });
    return answer.value_or(CommandResult());
  }
  // Everything but the running clock.
  static Dict without_clock(const View<>& state) {
    Dict copy = state.copy();
    copy.remove("clock");
    copy.remove("saved_unix");
    return copy;
  }

  FastClock time;
  ClockInUse in_use{time};
  LogSink quiet;
  std::vector<std::string> errors, warnings;
  ServerCertificate certificate;
  ServerSetup setup;
  std::unique_ptr<GameServer> server;
  std::vector<std::unique_ptr<OnlineClient>> clients;
};

}  // namespace kelbrin
