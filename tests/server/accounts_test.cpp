// One account on several devices, and what strangers can do to it.
#include <filesystem>

#include "core/digest.h"
#include "server/crowd.h"

namespace kelbrin {
namespace {

class AccountPlay : public Crowd {
 protected:
  static constexpr const char* HOME = "203.0.113.7";
  static constexpr const char* CAFE = "203.0.113.8";

  std::unique_ptr<WebSocket> open(const std::string& address = HOME) {
    auto socket = browser(address);
    EXPECT_TRUE(run([&] { return socket->poll(), socket->state() == WebSocket::State::OPEN; }));
    return socket;
  }
  // How the server greets whoever comes with this key.
  std::string greeting(const std::string& id, const std::string& key,
                       std::unique_ptr<WebSocket>* stays = nullptr) {
    auto socket = open();
    socket->send(to_json(Wire::make<Wire::Hello>({{"id", id}, {"key", key}})));
    std::string answer;
    EXPECT_TRUE(run([&] {
      socket->poll();
      while (answer.empty() && socket->waiting() > 0) {
        const View<> message = *parse_json_dict(socket->next());
        answer = message.text("t") + message.text("why");
      }
      return !answer.empty();
    }));
    if (stays) *stays = std::move(socket);
    return answer;
  }
  void ask_in(WebSocket& socket, const std::string& name, const std::string& password) {
    socket.send(to_json(Wire::make<Wire::Login>({{"name", name}, {"password", password}})));
  }
  std::string sign_in(const std::string& name, const std::string& password = "secret1") {
    const auto socket = open();
    ask_in(*socket, name, password);
    return hear(*socket, MessageKind::LOGIN).text("key");
  }
  // Stored accounts, changed as `change` likes.
  void rewrite(const std::function<void(const std::string& id, Dict account)>& change) {
    ASSERT_TRUE(server->stop());
    server.reset();
    Storage storage;
    ASSERT_FALSE(storage.open(setup.storage));
    std::vector<Storage::Record> records;
    ASSERT_FALSE(storage.load("account", [&](const std::string& id, std::string_view text) {
      Dict account = *parse_json_dict(text);
      change(id, account);
      records.push_back({"account", id, to_json(account)});
      return Failure();
    }));
    ASSERT_FALSE(storage.save(std::move(records)));
  }
};

TEST_F(AccountPlay, each_device_comes_back_by_itself_until_there_is_a_new_password) {
  start_server();
  std::vector<std::string> keys{join("a1", "Anna").net.session.player_key()};
  clients.clear();
  while (keys.size() <= Accounts::MOST_KEYS) keys.push_back(sign_in("Anna"));
  EXPECT_EQ(greeting("a1", keys[0]), "deniedkey") << "one device too many";
  for (int round = 0; round < 2; ++round) {
    for (size_t i = 1; i < keys.size(); ++i) EXPECT_EQ(greeting("a1", keys[i]), "welcome") << i;
  }
  EXPECT_EQ(greeting("a1", sha256(keys[1])), "deniedkey") << "what is stored opens nothing";
  EXPECT_EQ(greeting("a1", ""), "deniedkey");
  EXPECT_EQ(greeting("b2", keys[1]), "register")
      << "nobody is asked to forget another server's key";

  std::unique_ptr<WebSocket> own;
  ASSERT_EQ(greeting("a1", keys[3], &own), "welcome");
  const auto change = [&](const std::string& password) {
    own->send(to_json(Wire::make<Wire::SetPassword>({{"password", password}})));
    return hear(*own, MessageKind::PASSWORD).flag("ok");
  };
  EXPECT_FALSE(change("short"));
  EXPECT_EQ(greeting("a1", keys[2]), "welcome");
  ASSERT_EQ(greeting("a1", keys[3], &own), "welcome");
  EXPECT_TRUE(change("secret2"));
  for (size_t i = 1; i < keys.size(); ++i)
    EXPECT_EQ(greeting("a1", keys[i]), i == 3 ? "welcome" : "deniedkey") << i;
  EXPECT_EQ(sign_in("Anna"), "");
  EXPECT_NE(sign_in("Anna", "secret2"), "");
}

TEST_F(AccountPlay, who_plays_as_the_server_stops_was_last_seen_then) {
  start_server();
  join("a1", "Anna");
  double seen = 0;
  rewrite([&](const std::string& id, const Dict& account) {
    if (id == "a1") seen = account.num("seen");
  });
  EXPECT_GT(seen, 0);
}

TEST_F(AccountPlay, a_new_password_outlives_a_crash_right_after_its_answer) {
  setup.save_seconds = 1000;
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  const std::string stolen = sign_in("Anna");
  anna.net.session.set_password("secret2");
  ASSERT_TRUE(run([&] { return !anna.net.session.sets_password(); }));
  // The files as they are at this moment.
  const std::string copy = setup.storage + ".copy";
  for (const char* part : {"", "-wal"})
    std::filesystem::copy_file(setup.storage + part, copy + part);
  clients.clear();
  server.reset();
  setup.storage = copy;
  start_server();
  EXPECT_EQ(greeting("a1", stolen), "deniedkey");
  EXPECT_EQ(sign_in("Anna"), "");
  EXPECT_NE(sign_in("Anna", "secret2"), "");
}

TEST_F(AccountPlay, players_of_older_files_come_in_as_before) {
  start_server();
  const std::string key = join("a1", "Anna").net.session.player_key();
  join("b2", "Boris");
  clients.clear();
  const_cast<GameCore&>(*server->game_of("a1")).map("tips").set(std::string(1000, 'x'), true);
  rewrite([](const std::string& id, Dict account) {
    const Views<> keys = account.list("keys");
    ASSERT_EQ(keys.size(), 1u);
    account.set("key", keys[0]);
    account.remove("keys");
    account.remove("home");
    // Once nobody minded names that look alike.
    if (id == "b2") account.set("name", "Аnna");
  });
  start_server();
  EXPECT_EQ(greeting("a1", key), "welcome");
  const std::string other = sign_in("Anna");
  EXPECT_EQ(greeting("a1", other), "welcome");
  EXPECT_EQ(greeting("a1", key), "welcome");
  EXPECT_EQ(greeting("b2", sign_in("Аnna")), "welcome") << "each by his exact name";
  EXPECT_LT(to_json(server->game_of("a1")->map("tips")).size(), 1000u);
}

TEST_F(AccountPlay, strangers_who_guess_keep_nobody_out_of_his_home) {
  start_server();
  const auto guess = [&](const std::string& address) {
    const auto socket = open(address);
    ask_in(*socket, "Anna", "wrong password");
    Dict answer;
    EXPECT_TRUE(run([&] {
      time.hurry(1);
      socket->poll();
      answer = next_of(*socket, MessageKind::LOGIN);
      return !answer.empty() && !answer.flag("waits");
    }));
    EXPECT_EQ(answer.text("error"), "Wrong name or password");
  };
  // Answers until the last one, which signs in.
  const auto delays = [&](const std::string& address) {
    const auto socket = open(address);
    ask_in(*socket, "Anna", "secret1");
    int count = 0;
    Dict answer;
    EXPECT_TRUE(run([&] {
      socket->poll();
      while (answer.text("id").empty() && !(answer = next_of(*socket, MessageKind::LOGIN)).empty())
        count +=
            answer.flag("waits") && answer.text("error").starts_with("Too many wrong passwords");
      if (count > 2) time.hurry(1);
      return !answer.text("id").empty();
    }));
    return count;
  };
  const auto anna = open();
  anna->send(R"({"t":"hello","id":"a1","reg":{"name":"Anna","password":"secret1"}})");
  ASSERT_FALSE(hear(*anna, MessageKind::WELCOME).empty());
  for (int i = 0; i < 9; ++i) guess("198.51.100." + std::to_string(i));
  EXPECT_EQ(delays(HOME), 0);
  EXPECT_GT(delays(CAFE), 2) << "told all the while";
  for (int i = 0; i < 9; ++i) guess(HOME);
  EXPECT_GT(delays(HOME), 2) << "its own guesses count";
}

TEST_F(AccountPlay, what_is_too_long_to_send_is_logged_once) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  const_cast<GameCore&>(*server->game_of("a1"))
      .map("tips")
      .set("letter", std::string(GameServer::MOST_BYTES, 'x'));
  for (int i = 0; i < 5; ++i) EXPECT_TRUE(ask(anna, "avatar", {{"index", i}}));
  EXPECT_EQ(std::exchange(errors, {}).size(), 1u);
}

TEST_F(AccountPlay, owners_are_told_what_to_do) {
  const auto reason = [this] { return GameServer().start(setup).reason(); };
  const auto ends = [](const std::string& text, const std::string& end) {
    EXPECT_TRUE(text.ends_with(end)) << text;
  };
  start_server();
  setup.links.web_port = server->web_port();
  ends(reason(), "A server with this file is running already");
  setup.storage = ":memory:";
  const std::string port = std::to_string(setup.links.port);
  EXPECT_EQ(reason(), "port " + port + " is in use; choose another with --port=");
  setup.links.port = 0;
  ends(reason(), " is in use; choose another with --ws-port=");
  setup.links.web_port.reset();
  for (const char* nobody : {"", "Al", "Big Boss!", "Seventeen letters"}) {
    setup.admins = {"Boss", nobody};
    ends(reason(), ": a name has 3 to 16 letters or digits");
  }
}

}  // namespace
}  // namespace kelbrin
