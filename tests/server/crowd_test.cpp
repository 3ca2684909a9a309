// Strangers in numbers: whatever they write, open or ask, everybody else gets in and plays on.
#include "server/crowd.h"

#include <set>

#include "core/log.h"
#include "core/projection.h"
#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"
#include "relief_world.h"
#include "server/chat_lines.h"
#include "server/relay.h"
#include "transport/enet_link.h"
#include "transport/secure_sockets.h"

namespace kelbrin {
namespace {

// Everything that strangers can write to somebody, as long as it can be.
TEST_F(Crowd, long_chats_lock_nobody_out) {
  setup.admins = {"Boss"};
  start_server();
  const std::string boss_key = join("a1", "Boss").net.session.player_key(),
                    anna_key = join("b2", "Anna").net.session.player_key();
  join("e5", "Eve");
  clients.clear();
  ASSERT_TRUE(server->stop());
  server.reset();

  std::string text;
  for (size_t i = 0; i < Chats::MOST_TEXT; ++i) text += "😀";
  List lines;
  for (size_t i = 1; i <= ChatLines::KEPT; ++i)
    lines.add(Dict{{"id", i}, {"from", "e5"}, {"name", "Eve"}, {"text", text}, {"at", i}});
  constexpr int GROUPS = ChatChannels::MOST_GROUPS;
  {
    std::vector<Storage::Record> records;
    for (int i = 1; i <= GROUPS; ++i) {
      const View<> group{{"title", "Group"}, {"owner", "e5"}, {"members", List{"e5", "b2"}},
                         {"msgs", lines},    {"last", 100},   {"read", Dict()}};
      records.push_back({"channel", "group:" + std::to_string(i), to_json(group)});
      const View<> thread{{"msgs", lines}, {"unread", 100}};
      records.push_back({"support", i == 1 ? "b2" : "x" + std::to_string(i), to_json(thread)});
    }
    Storage storage;
    ASSERT_FALSE(storage.open(setup.storage));
    ASSERT_FALSE(storage.save(std::move(records)));
  }
  start_server();

  const auto hello = [](std::string_view id, std::string_view key) {
    return to_json(Wire::make<Wire::Hello>({{"id", id}, {"key", key}}));
  };
  const auto anna = browser("203.0.113.7"), boss = browser("203.0.113.8");
  ASSERT_TRUE(run([&] {
    anna->poll(), boss->poll();
    return anna->state() == WebSocket::State::OPEN && boss->state() == WebSocket::State::OPEN;
  }));
  anna->send(hello("b2", anna_key));
  const Views<> list = hear(*anna, MessageKind::CHAT_LIST).list("chans");
  ASSERT_EQ(list.size(), static_cast<size_t>(GROUPS)) << anna->failure();
  std::set<std::string> whole;
  for (const Value& channel : list) {
    if (!channel.dict().list("msgs").empty()) whole.insert(channel.dict().text("c"));
  }
  EXPECT_LT(whole.size(), list.size()) << "the long ones follow";
  while (whole.size() < list.size()) {
    const View<> channel = hear(*anna, MessageKind::CHAT_CHAN).dict("ch");
    ASSERT_FALSE(channel.empty()) << whole.size() << ", " << anna->failure();
    EXPECT_EQ(channel.list("msgs")[-1].dict().whole("id"), 100);
    whole.insert(channel.text("c"));
  }

  boss->send(hello("a1", boss_key));
  const Views<> threads = hear(*boss, MessageKind::ADMIN_CHAT_ALL).list("threads");
  EXPECT_EQ(threads.size(), static_cast<size_t>(GROUPS)) << boss->failure();
  // The one that he opens is whole.
  boss->send(to_json(Wire::make<Wire::ReadSupport>({{"with", "b2"}})));
  EXPECT_TRUE(run([&] {
    boss->poll();
    const View<> thread = next_of(*boss, MessageKind::ADMIN_CHAT_ALL).list("threads")[0].dict();
    return thread.view("id") == "b2" && thread.list("msgs").size() == ChatLines::KEPT;
  }));

  // A new line does not write all others again.
  anna->send(to_json(Wire::make<Wire::SaySupport>({{"text", "Thank you"}})));
  EXPECT_EQ(hear(*anna, MessageKind::ADMIN_CHAT).list("msgs")[-1].dict().view("text"), "Thank you");
  ASSERT_TRUE(server->stop());
  EXPECT_LT(user_files().size_of("server.sqlite-wal"), 1 << 20);
}

TEST_F(Crowd, a_large_world_follows_the_welcome) {
  constexpr int BOTS = 300;
  setup.bots = BOTS;
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  EXPECT_TRUE(run([&] { return anna.net.others.players.size() == BOTS; }))
      << anna.net.others.players.size();
}

// Each time he is sent his whole game.
TEST_F(Crowd, who_only_looks_on_hears_less_often_of_others) {
  ManualClock hours;
  const ClockInUse in_use(hours);
  setup.bots = 1;
  start_server();
  const auto anna = browser("203.0.113.7");
  int states = 0;
  bool here = false;
  const auto frame = [&](double seconds) {
    server->frame();
    anna->poll();
    while (anna->waiting() > 0) {
      const std::string kind = parse_json_dict(anna->next())->text("t");
      states += kind == MessageKind::STATE;
      here |= kind == MessageKind::WELCOME;
    }
    hours.advance(seconds);
  };
  ASSERT_TRUE(
      wait_until([&] { return anna->state() == WebSocket::State::OPEN; }, [&] { frame(1e-4); }));
  anna->send(R"({"t":"hello","id":"a1","reg":{"name":"Anna","password":"secret1"}})");
  ASSERT_TRUE(wait_until([&] { return here; }, [&] { frame(1e-4); }));

  const std::string camp =
      WorldMap::nearest(*server->game_of("a1"), {WorldSite::Kind::CAMP}).front()->id;
  auto& other = const_cast<GameCore&>(*server->game_of("bot_1"));
  // While something beside her changes every second.
  const auto states_in = [&](int seconds) {
    states = 0;
    while (seconds-- > 0) {
      other.section<World>("world").own_dict("camps").set(camp, hours.steady() + 1000);
      for (int i = 0; i < 20; ++i) frame(0.05);
    }
    return states;
  };
  EXPECT_GE(states_in(10), 3);
  states_in(140);
  const int quiet = states_in(120);
  EXPECT_GE(quiet, 3);
  EXPECT_LE(quiet, 5);
  for (const char* sign_of_life : {R"({"t":"act","cmd":"avatar","args":{"index":2},"rid":1})",
                                   R"({"t":"ping","touched":true})"}) {
    anna->send(sign_of_life);
    EXPECT_GE(states_in(10), 3) << sign_of_life;
    states_in(150);
    anna->send(R"({"t":"ping"})");
    EXPECT_LE(states_in(10), 1);
  }
}

// The first player lives in the middle, whoever was there before him. Those for whom no site is
// left stand side by side, and not in the corners, where a beginner can beat nobody.
class Settlers : public InBothWorlds, public Crowd {};
INSTANTIATE_TEST_SUITE_P(InBothWorlds, Settlers, testing::Bool());

TEST_P(Settlers, cover_nobody_and_live_near_the_middle_on_dry_ground) {
  constexpr int BOTS = 60;
  setup.bots = BOTS;
  start_server();
  join("a1", "Anna");
  EXPECT_EQ(server->game_of("a1")->home_cell, WorldMap::HOME);

  std::vector<Cell> taken{WorldMap::HOME}, late;
  for (const WorldSite& site : WorldMap::sites()) taken.push_back(site.cell);
  for (const std::string& id : server->player_ids()) {
    const Cell home = server->game_of(id)->home_cell;
    if (std::ranges::find(taken, home) == taken.end()) late.push_back(home);
  }
  ASSERT_GT(late.size(), 25u);
  // Between lakes and mountains there is less of it.
  const double room = WorldMap::flat() ? 1 : 0.7;
  double away = 0;
  for (const Cell home : late) {
    EXPECT_LE(WorldMap::relief().water(home.centre()), -3) << home.x << "," << home.y;
    EXPECT_LT(WorldMap::relief().unevenness(home, 2), 1.5) << home.x << "," << home.y;
    away += home.centre().distance(WorldMap::HOME.centre()) / double(late.size());
    for (const Cell other : taken) {
      const Vec2 between = IsoV2Math::project(home.centre()) - IsoV2Math::project(other.centre());
      EXPECT_TRUE(std::abs(between.x) > 300 * room || std::abs(between.y) > 190 * room)
          << home.x << "," << home.y << " and " << other.x << "," << other.y;
    }
    taken.push_back(home);
  }
  EXPECT_LT(away, 45);
}

TEST_F(Crowd, nobody_settles_on_top_of_another_where_level_ground_runs_out) {
  const ReliefWorld hills;
  setup.bots = 900;
  start_server();
  std::set<std::pair<int, int>> homes;
  for (const std::string& id : server->player_ids()) {
    const Cell home = server->game_of(id)->home_cell;
    EXPECT_TRUE(homes.insert({home.x, home.y}).second) << home.x << "," << home.y;
  }
  EXPECT_GE(homes.size(), 900u);
  server.reset();  // before the hills
}

TEST_F(Crowd, idle_links_make_room_for_each_other) {
  start_server();
  std::vector<std::unique_ptr<WebSocket>> idle;
  const auto open = [&] {
    return std::ranges::count(idle, WebSocket::State::OPEN, [](auto& s) { return s->state(); });
  };
  for (size_t i = 0; i < 3 * Lobby::MOST_OF_ONE; ++i) {
    idle.push_back(browser("203.0.113.7"));
    ASSERT_TRUE(
        run([&] { return idle.back()->poll(), idle.back()->state() == WebSocket::State::OPEN; }));
  }
  run_for(Lobby::TIME_TO_SIGN_IN);
  // Also for somebody at the same address.
  const auto anna = browser("203.0.113.7");
  ASSERT_TRUE(run([&] { return anna->poll(), anna->state() == WebSocket::State::OPEN; }));
  EXPECT_TRUE(run([&] {
    for (const auto& socket : idle) socket->poll();
    return open() <= static_cast<int64_t>(Lobby::MOST_OF_ONE);
  })) << open();
  anna->send(R"({"t":"hello","id":"a1","reg":{"name":"Anna","password":"secret1"}})");
  EXPECT_FALSE(hear(*anna, MessageKind::WELCOME).empty());
}

TEST_F(Crowd, idle_links_keep_no_desktop_player_out) {
  setup.links.most_clients = 2 * Lobby::MOST_OF_ONE + 12;
  start_server();
  join("a1", "Anna");
  std::vector<std::unique_ptr<Relay>> relays;
  std::vector<std::unique_ptr<NetLink>> links;
  const auto come_from = [&](const char* address) {
    Relay& relay = *relays.emplace_back(std::make_unique<Relay>(server->port(), 1, address));
    relay.delay = relay.loss = relay.doubled = relay.late = 0;
    links.push_back(std::make_unique<NetLink>(false));
    ASSERT_TRUE(links.back()->connect_to(relay.address()));
  };
  const auto run_all = [&](const std::function<bool()>& done) {
    return run(
        [&] {
          for (auto& relay : relays) relay->poll();
          for (auto& link : links) link->poll();
          return done();
        },
        20);
  };
  const auto opens = [](const auto& link) { return link->state() == NetLink::State::CONNECTING; };
  // At first one address is full, in the end the whole server. Who plays stays.
  size_t players = 1;
  for (const auto& [address, id] :
       {std::pair("127.0.0.2", "Boris"), {"127.0.0.3", "Clara"}, {"127.0.0.4", "Dora"}}) {
    for (size_t i = 0; i < Lobby::MOST_OF_ONE; ++i) come_from(address);
    ASSERT_TRUE(run_all([&] { return std::ranges::none_of(links, opens); })) << address;
    come_from(address);
    ASSERT_TRUE(run_all([&] { return links.back()->state() == NetLink::State::OPEN; })) << id;
    links.back()->send_text(to_json(Wire::make<Wire::Hello>(
        {{"id", id}, {"reg", Edit<Wire::SignUp>{{"name", id}, {"password", "secret1"}}}})));
    ++players;
    EXPECT_TRUE(run_all([&] { return server->online() == players; })) << id;
  }
}

TEST_F(Crowd, a_whole_school_comes_back_at_once) {
  start_server();
  ManualClock still;  // they have time to sign in
  const ClockInUse in_use(still);
  constexpr size_t PUPILS = Lobby::MOST_OF_ONE + 20;
  std::vector<std::unique_ptr<Relay>> relays;
  std::vector<std::unique_ptr<NetLink>> links;
  std::vector<std::unique_ptr<WebSocket>> browsers;
  for (size_t i = 0; i < PUPILS; ++i) {
    relays.push_back(std::make_unique<Relay>(server->port(), 1, "127.0.0.2"));
    relays[i]->delay = relays[i]->loss = relays[i]->doubled = relays[i]->late = 0;
    links.push_back(std::make_unique<NetLink>(false));
    ASSERT_TRUE(links[i]->connect_to(relays[i]->address()));
    browsers.push_back(browser("203.0.113.7"));
  }
  const auto frame = [&] {
    for (auto& relay : relays) relay->poll();
    for (auto& link : links) link->poll();
    for (auto& socket : browsers) socket->poll();
  };
  const auto count = [](const auto& all, auto state) {
    return static_cast<size_t>(
        std::ranges::count(all, state, [](const auto& link) { return link->state(); }));
  };
  EXPECT_TRUE(run([&] {
    frame();
    return count(links, NetLink::State::CONNECTING) == 0 &&
           count(browsers, WebSocket::State::CONNECTING) == 0;
  }));
  run_for(1, frame);
  EXPECT_EQ(count(links, NetLink::State::OPEN), PUPILS);
  EXPECT_EQ(count(browsers, WebSocket::State::OPEN), PUPILS);
}

TEST_F(Crowd, one_desktop_link_takes_one_place) {
  start_server();
  const std::unique_ptr<ENetHost, decltype(&enet_host_destroy)> eve(
      enet_host_create(nullptr, 8, ENET_CHANNELS, 0, 0), enet_host_destroy);
  set_up_host(eve.get());
  ASSERT_FALSE(secure_client(eve->socket, {TLS_NAME, certificate.certificate, {}}));
  const ENetAddress address{htonl(INADDR_LOOPBACK), static_cast<enet_uint16>(server->port())};
  for (size_t i = 0; i < eve->peerCount; ++i)
    enet_host_connect(eve.get(), &address, ENET_CHANNELS, 0);
  const auto places = [&] {
    ENetEvent event;
    while (enet_host_service(eve.get(), &event, 0) > 0) {
    }
    return eve->connectedPeers;
  };
  ASSERT_TRUE(run([&] { return places() > 0; }));
  run_for(1, places);
  EXPECT_EQ(places(), 1u);
}

TEST_F(Crowd, players_of_one_address_leave_half_of_the_places_to_others) {
  setup.links.most_clients = 4;
  start_server();
  join("a1", "Anna");
  join("b2", "Boris");
  Relay elsewhere(server->port(), 1, "127.0.0.2");
  elsewhere.delay = elsewhere.loss = elsewhere.doubled = elsewhere.late = 0;
  for (const auto& [address, name] :
       {std::pair("127.0.0.1:" + std::to_string(server->port()), "Clara"),
        {elsewhere.address(), "Dora"}}) {
    clients.push_back(std::make_unique<OnlineClient>(address, name));
    clients.back()->net.session.register_player({.name = name, .password = "secret1"});
  }
  const auto is_here = [&](size_t client) {
    return run([&] { return elsewhere.poll(), clients[client]->net.connected(); });
  };
  std::string heard;
  const LogSink before = replace_log_sink([&](LogLevel, std::string_view line) { heard += line; });
  EXPECT_TRUE(is_here(3));
  EXPECT_FALSE(clients[2]->net.connected());
  EXPECT_TRUE(heard.contains("2 of them from 127.0.0.1"))
      << "the owner knows whether it is a relay";
  replace_log_sink(before);
  clients.erase(clients.begin());
  EXPECT_TRUE(is_here(1)) << "somebody has left";
}

TEST_F(Crowd, the_owner_hears_who_has_all_the_places) {
  setup.links.most_clients = setup.links.most_browsers = 1;
  start_server();
  const std::string key = join("a1", "Anna").net.session.player_key();
  std::string heard;
  const LogSink before = replace_log_sink([&](LogLevel, std::string_view line) { heard += line; });
  NetLink late(false);
  ASSERT_TRUE(late.connect_to("127.0.0.1:" + std::to_string(server->port())));
  EXPECT_TRUE(run([&] { return late.poll(), heard.contains("1 of them from 127.0.0.1"); }, 20));

  // A browser that has not signed in makes room, one that has does not.
  const auto stranger = browser("203.0.113.7"), anna = browser("203.0.113.8");
  EXPECT_TRUE(run([&] {
    stranger->poll(), anna->poll();
    return stranger->state() == WebSocket::State::CLOSED && anna->state() == WebSocket::State::OPEN;
  }));
  anna->send(to_json(Wire::make<Wire::Hello>({{"id", "a1"}, {"key", key}})));
  EXPECT_FALSE(hear(*anna, MessageKind::WELCOME).empty());
  const auto comer = browser("203.0.113.9");
  EXPECT_TRUE(run([&] { return comer->poll(), comer->state() == WebSocket::State::CLOSED; }, 20));
  EXPECT_TRUE(heard.contains("1 of them from 203.0.113.8")) << heard;
  replace_log_sink(before);
}

TEST_F(Crowd, who_has_not_signed_in_says_little) {
  start_server();
  const std::string much(2 * GameServer::MOST_OF_STRANGERS, 'x');
  const auto says = [&](WebSocket& socket, const std::string& text) {
    ASSERT_TRUE(run([&] { return socket.poll(), socket.state() == WebSocket::State::OPEN; }));
    socket.send(text + much + "\"}");
  };
  for (const char* text : {R"({"t":"ping","x":")", R"(rtc:{"type":")"}) {
    const auto eve = browser("203.0.113.7");
    says(*eve, text);
    EXPECT_TRUE(run([&] { return eve->poll(), eve->state() == WebSocket::State::CLOSED; }, 20));
  }
  const auto anna = browser("203.0.113.7");
  ASSERT_TRUE(run([&] { return anna->poll(), anna->state() == WebSocket::State::OPEN; }));
  anna->send(R"({"t":"hello","id":"a1","reg":{"name":"Anna","password":"secret1"}})");
  ASSERT_FALSE(hear(*anna, MessageKind::WELCOME).empty());
  says(*anna, R"({"t":"ping","x":")");
  EXPECT_FALSE(hear(*anna, MessageKind::PONG).empty());
}

TEST_F(Crowd, who_greets_too_often_waits_a_moment) {
  start_server();
  const std::string key = join("a1", "Anna").net.session.player_key();
  clients.clear();
  const std::string hello = to_json(Wire::make<Wire::Hello>({{"id", "a1"}, {"key", key}}));
  const auto open = [this] {
    auto link = browser("203.0.113.7");
    EXPECT_TRUE(run([&] { return link->poll(), link->state() == WebSocket::State::OPEN; }));
    return link;
  };
  const auto flood = open(), first = open(), last = open();
  for (int i = 0; i < 50; ++i) flood->send(hello);
  flood->poll();
  ASSERT_FALSE(hear(*flood, MessageKind::WELCOME).empty());
  first->send(hello);
  EXPECT_TRUE(run([&] { return first->poll(), first->unsent() == 0; }));
  run_for(0.05);
  last->send(hello);
  const double start = time.steady();
  EXPECT_FALSE(hear(*last, MessageKind::WELCOME).empty()) << last->failure();
  EXPECT_LT(time.steady() - start, 5);
}

TEST_F(Crowd, one_address_makes_only_so_many_players) {
  start_server();
  const auto eve = browser("203.0.113.7");
  const auto sign_up = [&](WebSocket& socket, const std::string& name) {
    run([&] { return socket.poll(), socket.state() == WebSocket::State::OPEN; });
    socket.send(to_json(Wire::make<Wire::Hello>(
        {{"id", name}, {"reg", Edit<Wire::SignUp>{{"name", name}, {"password", "secret1"}}}})));
    std::string answer;
    run([&] {
      socket.poll();
      while (answer.empty() && socket.waiting() > 0) {
        const std::string kind = parse_json_dict(socket.next())->text("t");
        if (kind == MessageKind::WELCOME || kind == MessageKind::REGISTER) answer = kind;
      }
      return !answer.empty();
    });
    return answer;
  };
  int made = 0;
  while (made < 1000 && sign_up(*eve, "eve" + std::to_string(made)) == MessageKind::WELCOME) ++made;
  EXPECT_GE(made, 50) << "a school signs up together";
  EXPECT_LT(made, 200);
  // Others come in as before, one after the other.
  const auto anna = browser("203.0.113.8");
  run([&] { return anna->poll(), anna->state() == WebSocket::State::OPEN; });
  const auto boris = browser("203.0.113.9");
  run([&] { return boris->poll(), boris->state() == WebSocket::State::OPEN; });
  EXPECT_EQ(sign_up(*anna, "Anna"), MessageKind::WELCOME);
  EXPECT_EQ(sign_up(*boris, "Boris"), MessageKind::WELCOME);
}

TEST_F(Crowd, challenges_do_not_rain) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  OnlineClient& eve = join("e5", "Eve");
  int challenged = 0;
  anna.net.duels.duel_changed.connect(anna.watcher, [&] { ++challenged; });
  for (int i = 0; i < 100; ++i) eve.net.duels.duel_call("a1");
  ASSERT_TRUE(run([&] {
    return std::ranges::count(eve.notices, "Duel cancelled: Anna — too many challenges") > 90;
  }));
  EXPECT_GT(challenged, 0);
  EXPECT_LE(challenged, 10);
  // Nor do commands that differ; each is answered all the same.
  std::optional<CommandResult> last;
  for (int i = 0; i < 1000; ++i) eve.game.act("avatar", {{"index", i}, {"quiet", true}});
  EXPECT_EQ(ask(eve, "avatar", {{"index", 2000}}).error(), "Too fast — wait a couple of seconds");
  time.hurry(10);
  EXPECT_TRUE(ask(eve, "avatar", {{"index", 1}}));
  EXPECT_TRUE(ask(anna, "avatar", {{"index", 1}}));
}

}  // namespace
}  // namespace kelbrin
