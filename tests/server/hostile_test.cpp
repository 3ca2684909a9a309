// Both ends read whatever arrives: the server from clients that send anything, the client from a
// server gone mad. Everybody else plays on.
#include <algorithm>

#include "duel/duel_balance.h"
#include "online/chat_board.h"
#include "server/garble.h"
#include "server/one_world.h"
#include "server/online_play.h"
#include "transport/enet_link.h"
#include "transport/secure_sockets.h"

namespace kelbrin {
namespace {

constexpr std::string_view TO_SERVER =
    R"({"t":"hello","id":"evil","key":"","device":"PC","os":"Linux","reg":{"name":"Evil","year":2000,"month":1,"day":2,"gender":"m","password":"secret1"}}
{"t":"hello","id":"a1","key":"","device":"PC","os":"Linux"}
{"t":"login","name":"Anna","password":"guessed"}
{"t":"set_password","password":"secret2"}
{"t":"ping","rtt":5}
{"t":"act","cmd":"build","args":{"slot":"barracks"},"rid":1}
{"t":"act","cmd":"train","args":{"troop":"inf_1","count":5},"rid":2}
{"t":"act","cmd":"march","args":{"site":"s60","troops":{"inf_1":5},"heroes":["rex"],"tank":"heavy"},"rid":3}
{"t":"act","cmd":"march_recall","args":{"id":1},"rid":4}
{"t":"act","cmd":"rename","args":{"name":"Anna"},"rid":5}
{"t":"act","cmd":"buy_lack","args":{"lack":{"gold":100}},"rid":6}
{"t":"act","cmd":"use_item","args":{"item":"speed_5m","count":1,"target":"build:hq"},"rid":7}
{"t":"act","cmd":"supply_buy","args":{"index":1,"count":1},"rid":8}
{"t":"act","cmd":"mail_claim","args":{"id":1},"rid":9}
{"t":"act","cmd":"alliance_create","args":{"name":"Evil Ones","tag":"EVL"},"rid":10}
{"t":"act","cmd":"alliance_join","args":{"index":100},"rid":11}
{"t":"act","cmd":"alliance_kick","args":{"id":"a1"},"rid":12}
{"t":"act","cmd":"alliance_accept","args":{"id":"a1"},"rid":12}
{"t":"act","cmd":"alliance_rank","args":{"id":"a1","rank":5},"rid":13}
{"t":"act","cmd":"alliance_transfer","args":{"id":"a1"},"rid":14}
{"t":"act","cmd":"alliance_help_request","args":{"timer":"build:hq"},"rid":15}
{"t":"act","cmd":"dev_grant","args":{"items":{"diamonds":1000000}},"rid":16}
{"t":"act","cmd":"dev_balance","args":{"balance":{}},"rid":17}
{"t":"act","cmd":"dev_preset","args":{"preset":"mid"},"rid":18}
{"t":"chat_world","text":"hello"}
{"t":"chat_say","c":"dm:a1~b2","text":"hello"}
{"t":"chat_say","c":"ally:100","text":"hello"}
{"t":"chat_read","c":"dm:a1~b2","id":1}
{"t":"chat_sync"}
{"t":"chat_group_new","title":"Group","ids":["a1","b2"]}
{"t":"chat_group_rename","c":"group:1","title":"Group"}
{"t":"chat_group_add","c":"group:1","ids":["b2"]}
{"t":"chat_group_leave","c":"group:1"}
{"t":"chat_admin","text":"help","to":"a1"}
{"t":"chat_admin_read","with":"a1"}
{"t":"admin","cmd":"ban","id":"a1"}
{"t":"call","text":"ALERT","to":"a1","alliance":false}
{"t":"call_ack","id":"1"}
{"t":"arena_top"}
{"t":"arena_find","tank":"heavy"}
{"t":"arena_cancel"}
{"t":"duel_call","to":"bot_a3","tank":"heavy"}
{"t":"duel_answer","from":"a1","yes":true,"tank":"heavy"}
{"t":"duel_input","n":1,"p":[5.5,6.5],"h":1.5,"tu":1.5,"f":true,"fc":1,"l":0.1,"pg":20,"s":[0,0]}
{"t":"duel_ready","match":1}
{"t":"duel_note","text":"all well"}
{"t":"duel_leave"}
{"t":"duel_again","yes":true})";

TEST_F(OnlinePlay, what_the_server_does_not_read_is_a_short_line_of_its_log) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  anna.net.session.send(
      Dict{{"t", "tomorrow\n[server] forged\u009b" + std::string(5'000, '!')}, {"x", 1}});
  const auto is_told = [](const std::string& line) { return line.contains("\"tomorrow"); };
  ASSERT_TRUE(run([&] { return std::ranges::any_of(warnings, is_told); }, 20));
  EXPECT_LT(warnings.back().size(), 100u);
  EXPECT_FALSE(warnings.back().contains("\u009b"));
}

TEST_F(OnlinePlay, the_server_reads_anything_and_serves_the_others) {
  setup.links.web_port = 0;
  setup.storage = user_files().full_path("server.sqlite");
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  join("b2", "Boris");
  grow("a1");
  ASSERT_TRUE(ask(anna, "alliance_create", {{"name", "Steel Wolves"}, {"tag", "SWL"}}));
  const std::string key = anna.net.session.player_key();

  Garbler garbler(TO_SERVER, {"a1", "b2", "evil", "Anna", "t", "id", "100", "s60", "heavy", "gold"},
                  fuzz_seed());
  ASSERT_EQ(garbler.known(), 48u);
  const std::string address = "127.0.0.1:" + std::to_string(server->port()),
                    web_address = "ws://127.0.0.1:" + std::to_string(server->web_port()) + "/ws";
  std::vector<std::unique_ptr<NetLink>> links(4);
  std::vector<std::unique_ptr<WebSocket>> webs(2);
  int sent = 0;
  const auto attack = [&] {
    for (auto& link : links) {
      if (!link || link->state() == NetLink::State::CLOSED) {
        link = std::make_unique<NetLink>();
        link->connect_to(address);
      }
      link->poll();
      while (link->waiting()) link->next_message();
      for (int i = 0; i < 10 && link->state() == NetLink::State::OPEN; ++i, ++sent)
        link->send_text(garbler.pick(200) ? garbler.message() : garbler.rubbish());
    }
    for (auto& web : webs) {
      if (!web || web->state() == WebSocket::State::CLOSED) web = WebSocket::connect(web_address);
      web->poll();
      while (web->waiting()) web->next();
      for (int i = 0; i < 10 && web->state() == WebSocket::State::OPEN; ++i, ++sent)
        web->send(garbler.pick(200) ? garbler.message() : garbler.rubbish());
    }
  };
  run_for(fuzz_seconds(), attack);
  ASSERT_TRUE(run([&] { return attack(), sent > 1000; }));

  // Anna has not noticed anything.
  EXPECT_TRUE(anna.net.connected());
  EXPECT_EQ(anna.net.my_id(), "a1");
  EXPECT_EQ(anna.net.session.player_key(), key);
  EXPECT_TRUE(ask(anna, "avatar", {{"index", 3}}));
  EXPECT_EQ(server->game_of("a1")->section<Profile>("profile").text("name"), "Anna");
  EXPECT_EQ(GuildRules::rank(server->guilds()["100"], "a1"), GuildRules::LEADER);
  expect_one_world(*server);

  // What the attackers left behind can be stored and read again.
  server->stop();
  server.reset();
  start_server();
  expect_one_world(*server);
}

// Who asks faster than he reads, or never reads at all, must not fill the server's memory.
TEST_F(OnlinePlay, the_server_drops_who_does_not_read) {
  setup.links.web_port = 0;
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  const auto hello = [](std::string_view id) {
    return R"({"t":"hello","id":")" + std::string(id) + R"(","reg":{"name":")" + std::string(id) +
           R"(","password":"secret1"}})";
  };
  NetLink greedy;
  ASSERT_TRUE(greedy.connect_to("127.0.0.1:" + std::to_string(server->port())));
  const auto deaf =
      WebSocket::connect("ws://127.0.0.1:" + std::to_string(server->web_port()) + "/ws");
  ASSERT_TRUE(run([&] {
    greedy.poll(), deaf->poll();
    return greedy.state() == NetLink::State::OPEN && deaf->state() == WebSocket::State::OPEN;
  }));
  greedy.send_text(hello("greedy"));
  deaf->send(hello("deaf"));
  ASSERT_TRUE(run([&] { return deaf->poll(), greedy.poll(), server->online() == 3; }));

  std::string letter;
  Random random;  // nothing to compress
  while (letter.size() < 200'000) letter += std::to_string(random.next());
  for (const char* id : {"greedy", "deaf"})
    const_cast<GameCore&>(*server->game_of(id)).map("tips").set("letter", letter);
  for (int i = 0; i < 100; ++i)
    deaf->send(R"({"t":"act","cmd":"avatar","args":{"index":)" + std::to_string(i) + "}}");
  deaf->poll();
  int asked = 0;
  EXPECT_TRUE(run([&] {
    greedy.poll();
    for (int i = 0; i < 20; ++i)
      greedy.send_text(R"({"t":"act","cmd":"avatar","args":{"index":)" + std::to_string(++asked) +
                       "}}");
    return server->online() == 1;
  })) << server->online()
      << " still online";
  EXPECT_TRUE(ask(anna, "avatar", {{"index", 3}}));
}

constexpr std::string_view TO_CLIENT =
    R"({"t":"register","error":"This name is taken","error_key":"Requires rank R%d","error_args":[4]}
{"t":"password","ok":true}
{"t":"pong","now":1760000000}
{"t":"result","rid":1,"result":{"ok":false,"error":"No","error_key":"%s","error_args":["x"]}}
{"t":"state","state":{"v":1,"clock":1760000000,"res":{"gold":1}},"topics":["res"],"notices":["Hello"],"notice_keys":[{"key":"%s","args":["x"],"text":"x"}],"rewards":[{"title":"Prize","items":{"gold":5}}],"news":[{"kind":"info","title":"a","text":"b"}]}
{"t":"settings","v":{"intro":false}}
{"t":"player","p":{"id":"b2","name":"Boris","cell":[3,4],"site":"s3","hq":4,"avatar":2,"online":true}}
{"t":"player_gone","id":"b2"}
{"t":"marches","owner":"b2","list":[{"id":1,"site":"s3","phase":"go"}]}
{"t":"world_chat","msgs":[{"id":1,"from":"b2","name":"Boris","text":"@anna","at":1}]}
{"t":"world_chat_add","m":{"id":2,"from":"b2","name":"Boris","text":"hi","at":1}}
{"t":"world_chat_slow"}
{"t":"chat_list","chans":[{"c":"dm:a1~b2","title":"","owner":"","members":[{"id":"b2","avatar":1}],"msgs":[{"id":1,"from":"b2","text":"x"}],"read":0,"write":true}]}
{"t":"chat_chan","ch":{"c":"group:1","title":"G","owner":"b2","members":[],"msgs":[],"read":0,"write":true}}
{"t":"chat_gone","c":"group:1"}
{"t":"chat_add","c":"dm:a1~b2","m":{"id":2,"from":"a1","text":"x","at":1}}
{"t":"chat_error","error":"No"}
{"t":"admin_chat","msgs":[{"from":"admin","text":"hello","at":1}]}
{"t":"admin_chat_all","threads":[{"id":"b2","name":"Boris","msgs":[],"unread":1,"online":true}]}
{"t":"admin_reply","cmd":"card","id":"b2","r":{"ok":true}}
{"t":"calls","list":[{"id":"1","role":"admin","name":"x","text":"ALERT"}]}
{"t":"call_status","list":[{"id":"1","text":"x","total":2,"acks":["Boris"]}]}
{"t":"call_result","ok":true}
{"t":"arena_top","rows":[{"id":"b2","name":"x","stars":5,"rank":1,"tank":"heavy"}],"me":{"rank":2},"waiting":false}
{"t":"arena_wait"}
{"t":"arena_cancelled"}
{"t":"duel_invite","from":"b2","name":"Boris"}
{"t":"duel_declined","by":"b2","why":"offline"}
{"t":"duel_start","match":1,"side":0,"map":"isles","grid":1,"foe":{"id":"b2","name":"x"},"tanks":["heavy","heavy"],"state":{"n":1},"ranked":false,"balance":{}}
{"t":"duel_state","match":1,"state":{"n":2,"p":[[1,2,3]]}}
{"t":"duel_wait","match":1,"side":0,"left":9}
{"t":"duel_end","match":1,"winner":0,"why":"hp","stats":[{},{}],"time":9.5,"arena":3,"again":true}
{"t":"duel_again","yes":true}
{"t":"welcome","key":"","admin":false,"now":1760000000,"settings":{},"duel":false,"players":[{"id":"b2","name":"Boris","cell":[3,4]}],"marches":{"b2":[]},"you":{"cell":[5,5]},"state":{"v":1,"clock":1760000000}})";

TEST_F(OnlinePlay, the_client_reads_anything) {
  start_enet();
  const ENetAddress any{ENET_HOST_ANY, 0};
  ENetHost* host = enet_host_create(&any, 4, ENET_CHANNELS, 0, 0);
  set_up_host(host);
  ASSERT_EQ(secure_server(host->socket, certificate).reason(), "");
  clients.push_back(
      std::make_unique<OnlineClient>("127.0.0.1:" + std::to_string(host->address.port), "a1"));
  OnlineClient& anna = *clients.back();
  ChatBoard board(anna.net, anna.game);

  Garbler garbler(TO_CLIENT, {"a1", "b2", "dm:a1~b2", "t", "id", "res", "all", "heavy", "msgs"},
                  fuzz_seed());
  ASSERT_EQ(garbler.known(), 34u);
  ENetPeer* peer = nullptr;
  int sent = 0;
  const auto serve = [&] {
    ENetEvent event;
    while (enet_host_service(host, &event, 0) > 0) {
      if (event.type == ENET_EVENT_TYPE_CONNECT) {
        peer = event.peer;
        send_to_peer(peer, R"({"t":"tomorrow"})");
      }
      if (event.type == ENET_EVENT_TYPE_DISCONNECT) peer = nullptr;
      if (event.type == ENET_EVENT_TYPE_RECEIVE) enet_packet_destroy(event.packet);
    }
    for (int i = 0; peer && i < 50; ++i, ++sent)
      send_to_peer(peer, garbler.pick(100) ? garbler.message() : garbler.rubbish());
    // What pages read at any moment.
    board.world();
    board.latest();
    board.has_new();
    board.seen_world();
    for (auto [id, channel] : anna.net.chat.chats) board.channel(id);
    anna.net.duels.duel_answer(true);
    anna.net.duels.arena_tank();
  };
  run_for(fuzz_seconds(), serve);
  ASSERT_TRUE(run([&] { return serve(), sent > 1000; }));
  EXPECT_TRUE(anna.net.session.link_open());
  EXPECT_EQ(std::ranges::count(warnings, R"([net] nothing reads "tomorrow" from the server)"), 1);
  DuelBalance::apply({});

  // A sane word, and the client is well again.
  send_to_peer(peer,
               R"({"t":"welcome","you":{"cell":[5,6]},"players":[],"state":{"v":1,"clock":9}})");
  ASSERT_TRUE(run([&] {
    ENetEvent event;
    while (enet_host_service(host, &event, 0) > 0) {
      if (event.type == ENET_EVENT_TYPE_RECEIVE) enet_packet_destroy(event.packet);
    }
    return anna.game.core.home_cell == Cell{5, 6};
  }));
  EXPECT_TRUE(anna.net.connected());
  enet_host_destroy(host);
}

}  // namespace
}  // namespace kelbrin
