// Pages of a player on a real server, with another player at the other end.
#pragma once

#include <thread>

#include "core/build_facts.h"
#include "page_test.h"
#include "server/game_server.h"
#include "transport/certificate.h"
#include "wait.h"

namespace kelbrin {

class OnlinePageTest : public PageTest {
 protected:
  void before_client() override {
    const ServerCertificate certificate = make_certificate(TLS_NAME);
    ASSERT_FALSE(user_files().write(NetLink::DEV_CERT, certificate.certificate));
    ASSERT_EQ(server
                  .start({.links = {.port = 0, .certificate = certificate},
                          .admins = {"Chief"},
                          .password_cost = 16})
                  .reason(),
              "");
    const std::string address = "--net=127.0.0.1:" + std::to_string(server.port());
    words = {address, "--net-id=kestrel"};
    other = std::make_unique<Net>(CommandLine({address, "--net-id=boar"}));
    other_game = std::make_unique<Game>(
        GameSetup{.online = true, .save_path = user_files().full_path("boar.json")}, other.get());
    other->set_game(other_game.get());
  }
  void SetUp() override {
    PageTest::SetUp();
    sign_up(net(), player);
    sign_up(*other, "Boar");
    ASSERT_TRUE(run([this] { return net().others.players.has(other->my_id()); }));
  }
  void sign_up(Net& who, const std::string& name) {
    who.session.register_player({.name = name, .password = "secret1"});
    ASSERT_TRUE(run([&who] { return who.connected(); })) << who.session.register_error.text();
  }
  // Everybody's frames until the condition holds; false when it does not.
  bool run(const std::function<bool()>& done) {
    const bool met = wait_until(done, [this] {
      server.frame();
      other->frame();
      frames(1);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    });
    frames();
    return met;
  }
  // The page over the state that the server sends.
  void show(PageName screen, const View<>& with = {}) {
    window->open(screen, with);
    frames(20);
  }

  std::string player = "Kestrel";
  GameServer server;
  std::unique_ptr<Net> other;
  std::unique_ptr<Game> other_game;
};

}  // namespace kelbrin
