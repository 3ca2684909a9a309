// What the client keeps on the device and how it reads chats, without a server.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "core/files.h"
#include "game/game.h"
#include "online/chat_board.h"
#include "online/chat_ids.h"
#include "online/identity.h"
#include "online/net.h"
#include "online/net_config.h"
#include "transport/address.h"

namespace kelbrin {
namespace {

class ClientTest : public testing::Test {
 protected:
};

TEST_F(ClientTest, where_the_player_plays) {
  const struct {
    std::vector<std::string> words;
    bool online;
    const char* server;
  } cases[] = {
      {{"--net=host:1"}, true, "host:1"},
      {{"--net=host:1", "--save=x"}, true, "host:1"},
      {{"--save=x"}, false, nullptr},
      {{"--net=", "--save=x"}, false, nullptr},
      {{"--server", "--net=host:1"}, false, nullptr},
  };
  for (const auto& test : cases) {
    const CommandLine line(test.words);
    EXPECT_EQ(NetConfig::enabled(line), test.online) << test.words[0];
    if (test.server) EXPECT_EQ(NetConfig::server(line), test.server);
  }
  EXPECT_GT(split_address(NetConfig::server({})).port, 0);
}

TEST_F(ClientTest, the_identity_stays_on_the_device_and_is_private) {
  const std::string id = Identity(CommandLine()).id();
  EXPECT_EQ(id.size(), 16u);
  {
    Identity known{CommandLine()};
    EXPECT_EQ(known.id(), id);
    known.keep_key("secret");
  }
  EXPECT_EQ(Identity(CommandLine()).key(), "secret");
  struct stat facts{};
  ASSERT_EQ(stat((user_files().full_path("net_id.cfg")).c_str(), &facts), 0);
  EXPECT_EQ(facts.st_mode & 0777, 0600u);

  // Signing out without forgetting keeps the account for the next start.
  Identity(CommandLine()).start_anew(false);
  EXPECT_EQ(Identity(CommandLine()).id(), id);
  Identity(CommandLine()).start_anew(true);
  EXPECT_NE(Identity(CommandLine()).id(), id);
  EXPECT_EQ(Identity(CommandLine()).key(), "");

  EXPECT_FALSE(user_files().write("net_id.cfg", "\x01 damaged"));
  EXPECT_EQ(Identity(CommandLine()).id().size(), 16u);

  // A named player has a file of his own, wherever his name points to.
  Identity named(CommandLine({"--net-id=../b2"}));
  named.keep_key("other");
  EXPECT_EQ(Identity(CommandLine({"--net-id=../b2"})).key(), "other");
  EXPECT_EQ(user_files().list("").size(), 2u);
}

TEST_F(ClientTest, each_server_has_its_own_identity) {
  const auto at = [](const char* server) {
    return Identity(CommandLine({std::string("--net=") + server}));
  };
  // As earlier versions wrote it. One server does not know it, and another refuses its key.
  ASSERT_FALSE(user_files().write("net_id.cfg", "[net]\nid=\"ann\"\nkey=\"old\"\n"));
  Identity friends = at("friend.test:1");
  EXPECT_EQ(friends.id() + friends.key(), "annold");
  friends.set_aside();
  EXPECT_EQ(friends.key(), "");
  EXPECT_NE(friends.id(), "ann");
  EXPECT_EQ(at("friend.test:1").id(), "ann") << "it may know it again tomorrow";
  friends.keep_key("new");
  EXPECT_EQ(at("friend.test:1").id(), friends.id());
  at("club.test:1").start_anew(true);
  EXPECT_EQ(at("club.test:1").key(), "");

  Identity home = at("home.test:1");
  EXPECT_EQ(home.id() + home.key(), "annold");
  home.keep_key("");
  EXPECT_NE(at("new.test:1").id(), "ann") << "it has found its server";
  EXPECT_EQ(at("new.test:1").id(), at("new.test:1").id());
  for (const char* again : {"home.test:1", "HOME.test:1"}) EXPECT_EQ(at(again).key(), "old");
  EXPECT_EQ(at("friend.test:1").key(), "new");
  // Its own server may forget it, too, for a while.
  home.set_aside();
  EXPECT_EQ(at("home.test:1").key(), "old");
  home.keep_key("newer");
  EXPECT_EQ(at("home.test:1").key(), "newer");
  EXPECT_EQ(at("home.test:1").id(), home.id());
}

TEST_F(ClientTest, offline_there_is_nobody) {
  const Net net(CommandLine({"--save=x"}));
  EXPECT_FALSE(net.enabled());
  EXPECT_EQ(net.my_id() + net.session.player_key(), "");
}

TEST_F(ClientTest, mentions_of_a_name) {
  const std::pair<const char*, bool> cases[] = {
      {"@Rex", true},         {"hi @rex!", true}, {"＠REX, come", true}, {"@rexa @rex", true},
      {"@rexa", false},       {"@rex9", false},   {"@rex_", false},      {"rex", false},
      {"mail@rex you", true}, {"@рекс", false},
  };
  for (const auto& [text, found] : cases)
    EXPECT_EQ(ChatBoard::mentions(text, "Rex"), found) << text;
  EXPECT_TRUE(ChatBoard::mentions("@ИВАН.", "Иван"));
  EXPECT_FALSE(ChatBoard::mentions("@ hello", " "));
}

TEST_F(ClientTest, chats_keep_their_newest_lines) {
  Net net(CommandLine({"--save=x"}));
  for (size_t i = 0; i <= Chats::LINES; ++i) {
    net.chat.on_message({{"t", "world_chat_add"}, {"m", Dict{{"id", i}}}});
    net.chat.on_message({{"t", "chat_add"}, {"c", "ally:1"}, {"m", Dict{{"id", i}}}});
  }
  for (const auto& lines :
       {net.chat.world_chat, net.chat.chats["ally:1"].records<Wire::ChatLine>("msgs")}) {
    EXPECT_EQ(lines.size(), Chats::LINES);
    EXPECT_EQ(lines[-1].whole("id"), Chats::LINES);
  }
}

TEST_F(ClientTest, seen_marks_belong_to_the_player) {
  const auto look = [&](const char* id, const auto& check) {
    Net net(CommandLine({"--net=127.0.0.1:1", std::string("--net-id=") + id}));
    Game game({.online = true, .save_path = user_files().full_path("save.json")}, &net);
    game.apply_server({.state = {{"profile", Dict{{"name", "Rex"}}}}});
    ChatBoard board(net, game);
    net.chat.world_chat =
        List{Dict{{"id", 7}, {"from", "x9"}, {"name", "Ann"}, {"text", "@rex hello"}}};
    check(board);
  };
  look("a1", [](ChatBoard& board) {
    EXPECT_TRUE(board.has_mention());
    board.seen_world();
    EXPECT_FALSE(board.has_mention());
  });
  look("a1", [](ChatBoard& board) { EXPECT_FALSE(board.has_mention()); });
  look("b2", [](ChatBoard& board) { EXPECT_TRUE(board.has_mention()) << "somebody else"; });
  EXPECT_EQ(ChatIds::dm_id("b7", "a3"), "dm:a3~b7");
}

}  // namespace
}  // namespace kelbrin
