// Signing up and in, commands, what others see, coming back.
#include <set>

#include "core/random.h"
#include "online/chat_ids.h"
#include "server/chat_lines.h"
#include "server/one_world.h"
#include "server/online_play.h"
#include "server/self_check.h"

namespace kelbrin {
namespace {

TEST_F(OnlinePlay, commands_change_the_same_state_on_both_sides) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  OnlineClient& boris = join("b2", "Boris");
  EXPECT_EQ(anna.game.core.section<Profile>("profile").text("name"), "Anna");
  ASSERT_TRUE(run([&] { return anna.net.others.players.has("b2"); }));
  EXPECT_FALSE(anna.game.core.home_cell == boris.game.core.home_cell);

  const CommandResult built = ask(anna, "build", {{"slot", "refinery_1"}});
  EXPECT_TRUE(built) << built.error();
  // The answer follows the new state.
  EXPECT_FALSE(anna.game.core.list<Job>("builds").empty());
  time.skip(3600);
  ASSERT_TRUE(run([&] { return anna.game.core.list<Job>("builds").empty(); }));
  run_for(0.2);
  EXPECT_EQ(
      difference(without_clock(anna.game.core.state), without_clock(server->game_of("a1")->state)),
      "");

  // Long games arrive whole too.
  Random random;
  std::string letter;
  while (letter.size() < 200'000) letter += std::to_string(random.next());
  const_cast<GameCore&>(*server->game_of("a1")).map("tips").set("letter", letter);
  ASSERT_TRUE(ask(anna, "avatar", {{"index", 2}}));
  EXPECT_EQ(anna.game.core.map("tips").text("letter"), letter);

  // A name shows what it says.
  ASSERT_TRUE(ask(anna, "rename", {{"name", "Ol\u202E\nga"}}));
  EXPECT_EQ(anna.game.core.section<Profile>("profile").text("name"), "Olga");

  const CommandResult refused = ask(anna, "build", {{"slot", "nowhere"}});
  EXPECT_FALSE(refused);
  anna.game.act("alliance_kick");
  ASSERT_TRUE(run([&] { return !anna.notices.empty(); }));
}

TEST_F(OnlinePlay, keys_names_and_second_devices) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  const std::string key = anna.net.session.player_key();
  EXPECT_EQ(key.size(), 64u);

  // A taken name and a short password are refused in words.
  clients.push_back(
      std::make_unique<OnlineClient>("127.0.0.1:" + std::to_string(server->port()), "c3"));
  OnlineClient& other = *clients.back();
  other.net.session.register_player({.name = "ANNA", .password = "secret1"});
  ASSERT_TRUE(run([&] { return other.net.session.register_pending; }));
  EXPECT_EQ(other.net.session.register_error.text(), "This name is taken");
  other.net.session.register_player({.name = "Clara", .password = "short"});
  ASSERT_TRUE(run([&] { return other.net.session.register_error.text() != "This name is taken"; }));
  EXPECT_EQ(other.net.session.register_error.text(), "Password: at least 6 characters");

  // Signing in by name on another device ends the first session.
  other.net.session.login("anna", "wrong password");
  ASSERT_TRUE(
      run([&] { return other.net.session.register_error.text() == "Wrong name or password"; }));
  other.net.session.login("anna", "secret1");
  ASSERT_TRUE(run([&] { return other.net.connected(); }));
  EXPECT_EQ(other.net.my_id(), "a1");
  EXPECT_TRUE(run([&] { return anna.net.my_id() != "a1"; }))
      << "the first device is back at signing in";
}

// The link broke while the server was busy: the next one brings the same form once more.
TEST_F(OnlinePlay, a_form_that_comes_again_over_a_new_link_signs_up_once) {
  setup.password_cost = 1 << 14;
  start_server();
  OnlineClient broken("127.0.0.1:" + std::to_string(server->port()), "a1");
  broken.net.session.register_player({.name = "Anna", .password = "secret1"});
  ASSERT_TRUE(
      wait_until([&] { return broken.net.session.link_open(); }, [&] { frame(), broken.frame(); }));
  broken.frame();  // its last one: the form is on its way

  const Session& session = join("a1", "Anna").net.session;
  run_for(0.5);
  EXPECT_TRUE(session.connected()) << "no late answer takes the place away";
  clients[0]->net.session.retry();
  ASSERT_TRUE(run([&] { return session.connected(); }));
  EXPECT_EQ(session.my_id(), "a1") << "the key is good";
}

TEST_F(OnlinePlay, comes_back_after_a_restart_without_losing_anything) {
  setup.storage = user_files().full_path("server.sqlite");
  setup.save_seconds = 0.1;
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  OnlineClient& boris = join("b2", "Boris");
  ASSERT_TRUE(ask(anna, "build", {{"slot", "refinery_1"}}));
  anna.net.chat.world_chat_send("hello");
  for (const char* title : {"Strangers", "Friends"})
    anna.net.chat.chat_group_new(title, List{"b2"});
  ASSERT_TRUE(run([&] { return boris.net.chat.chats.size() == 2; }));
  run_for(setup.save_seconds * 2);
  for (OnlineClient* client : {&anna, &boris}) client->net.chat.chat_group_leave("group:1");
  ASSERT_TRUE(run([&] { return anna.net.chat.chats.size() + boris.net.chat.chats.size() == 2; }));
  Storage second;
  EXPECT_TRUE(second.open(setup.storage)) << "two servers would undo each other's savings";
  server->stop();
  server.reset();
  ASSERT_TRUE(run([&] { return !anna.net.connected(); }));
  EXPECT_FALSE(anna.game.act("collect_all")) << "without a link there is only looking around";
  start_server();
  ASSERT_TRUE(run([&] { return anna.net.connected(); }));
  EXPECT_EQ(anna.game.core.section<Profile>("profile").text("name"), "Anna");
  EXPECT_FALSE(anna.game.core.list<Job>("builds").empty());
  // Chats as well, but not those that everybody has left.
  ASSERT_TRUE(
      run([&] { return anna.net.chat.chats.size() == 1 && !anna.net.chat.world_chat.empty(); }));
  EXPECT_EQ(anna.net.chat.chats["group:2"].text("title"), "Friends");
}

TEST_F(OnlinePlay, who_comes_back_reads_the_last_news) {
  start_server();
  join("a1", "Anna");
  clients.clear();
  ASSERT_TRUE(run([this] { return server->online() == 0; }));
  auto& core = const_cast<GameCore&>(*server->game_of("a1"));
  core.tell("loss", MessageId::from_data("Driven off"), {});
  for (int i = 0; i < 9; ++i)
    core.tell("home", MessageId::from_data("Squad " + std::to_string(i)), {});
  // One has marched, and one will have soon.
  for (const double seconds : {0, 600})
    core.tell("info", "Alliance rally"_t, {}, Edit<NewsItem>{{"until", core.now() + seconds}});
  run_for(2 * GameServer::RULES_SECONDS);
  clients.push_back(
      std::make_unique<OnlineClient>("127.0.0.1:" + std::to_string(server->port()), "a1"));
  std::vector<std::string> news;
  clients.back()->game.news_posted.connect(
      clients.back()->watcher, [&news](const View<>& item) { news.push_back(item.text("title")); });
  EXPECT_TRUE(run([&] { return !news.empty(); }));
  EXPECT_EQ(news, (std::vector<std::string>{"Driven off", "Squad 6", "Squad 7", "Squad 8"}));
}

TEST_F(OnlinePlay, chats_reach_the_right_people) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  OnlineClient& boris = join("b2", "Boris");
  OnlineClient& clara = join("c3", "Clara");
  anna.net.chat.world_chat_send("hello @boris!");
  ASSERT_TRUE(run(
      [&] { return !boris.net.chat.world_chat.empty() && !clara.net.chat.world_chat.empty(); }));
  anna.net.chat.world_chat_send("too fast");
  ASSERT_TRUE(run([&] { return !anna.notices.empty(); }));

  const std::string pair = anna.net.chat.chat_dm_id("b2");
  anna.net.chat.chat_say(pair, "only for you");
  ASSERT_TRUE(run([&] { return boris.net.chat.chat_unread(pair) == 1; }));
  EXPECT_EQ(anna.net.chat.chat_unread(pair), 0);
  boris.net.chat.chat_read(pair);
  EXPECT_EQ(boris.net.chat.chat_unread(pair), 0);
  // A stranger can neither read nor write there.
  clara.net.chat.chat_say(pair, "let me in");
  clara.net.chat.chat_sync();
  run_for(0.3);
  EXPECT_TRUE(clara.net.chat.chats.empty());
  EXPECT_EQ(anna.net.chat.chats[pair].list("msgs").size(), 1u);

  // Nobody can bury a player under groups.
  for (size_t i = 0; i <= ChatChannels::MOST_GROUPS; ++i) {
    clara.net.chat.chat_group_new("Group", List{"b2"});
    ASSERT_TRUE(run([&] { return clara.net.chat.chats.size() > i || clara.notices.size() == 2; }));
    time.hurry(1);
  }
  EXPECT_EQ(clara.notices[0], "You are not allowed to do this");
  EXPECT_EQ(clara.notices[1], "Leave another group first");
  EXPECT_TRUE(run([&] { return boris.net.chat.chats.size() == ChatChannels::MOST_GROUPS + 1; }));
}

TEST_F(OnlinePlay, support_calls_and_moderation) {
  setup.admins = {"Anna"};
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  OnlineClient& boris = join("b2", "Boris");
  EXPECT_TRUE(anna.net.session.admin);
  EXPECT_FALSE(boris.net.session.admin);

  boris.net.chat.admin_chat_send("The oil is gone");
  const auto thread_of_boris = [&] { return anna.net.chat.admin_threads[0]; };
  ASSERT_TRUE(run([&] { return thread_of_boris().whole("unread") == 1; }));
  EXPECT_EQ(thread_of_boris().view("id"), "b2");
  EXPECT_TRUE(thread_of_boris().flag("online"));
  anna.net.chat.admin_chat_send("It will be back", "b2");
  ASSERT_TRUE(run([&] { return !boris.notices.empty(); }));
  EXPECT_EQ(boris.notices[0], "Admin: It will be back");
  // The hundredth line is not the last one that is noticed.
  for (size_t i = 0; i <= ChatLines::KEPT; ++i) anna.net.chat.admin_chat_send("And more", "b2");
  EXPECT_TRUE(run([&] { return boris.notices.size() == ChatLines::KEPT + 2; }));

  anna.net.chat.call_send("Come to the fields", "b2");
  ASSERT_TRUE(run([&] { return boris.net.chat.calls.size() == 1; }));
  EXPECT_EQ(boris.net.chat.calls[0].text("role"), "admin");
  boris.net.chat.call_ack(boris.net.chat.calls[0].text("id"));
  ASSERT_TRUE(run([&] { return anna.notices.size() == 2; }));
  EXPECT_EQ(anna.notices, (std::vector<std::string>{"ALERT sent", "Boris got your ALERT"}));

  std::map<std::string, View<Wire::AdminResult>> answers;
  const auto hear = [&](std::string command, std::string, View<Wire::AdminResult> answer) {
    answers[command] = std::move(answer);
  };
  anna.net.chat.admin_reply.connect(anna.watcher, hear);
  boris.net.chat.admin_reply.connect(boris.watcher, hear);
  boris.net.chat.admin_cmd("ban", "a1");
  ASSERT_TRUE(run([&] { return answers.contains("ban"); }));
  EXPECT_FALSE(answers["ban"].flag("ok"));
  anna.net.chat.admin_cmd("players");
  anna.net.chat.admin_cmd("card", "b2");
  ASSERT_TRUE(run([&] { return answers.contains("card"); }));
  EXPECT_EQ(answers["players"].list("players").size(), 2u);
  EXPECT_EQ(answers["card"].record<Wire::PlayerCard>("player").text("name"), "Boris");
  // The right hangs on the name, so that does not change hands.
  EXPECT_FALSE(ask(anna, "rename", {{"name", "Olga"}}));
  // Developers' commands obey admins only, and leave the world whole.
  EXPECT_FALSE(ask(boris, "dev_grant", {{"items", Dict{{"diamonds", 1e6}}}}));
  EXPECT_EQ(ask(anna, "dev_preset", {{"preset", "mid"}}).ok(), DEBUG_BUILD);
  expect_one_world(*server);
  anna.net.chat.admin_cmd("ban", "b2");
  ASSERT_TRUE(run([&] { return !boris.net.connected(); }));
  EXPECT_TRUE(answers["ban"].flag("ok"));
  EXPECT_TRUE(run([&] { return !thread_of_boris().flag("online"); }));
  // He hears why, now and whenever he comes back, and signing in is all that he can do.
  const auto hears_why = [&] {
    return boris.net.session.register_pending &&
           boris.net.session.register_error.text() == "This account is banned";
  };
  EXPECT_TRUE(run(hears_why));
  boris.net.session.login("Boris", "secret1");
  boris.net.session.register_error = {};
  EXPECT_TRUE(run(hears_why));
  EXPECT_FALSE(boris.net.connected());
}

// Names say who somebody is, so there is one way to write each.
TEST_F(OnlinePlay, nobody_takes_a_name_in_disguise) {
  setup.admins = {"Boss"};
  start_server();
  OnlineClient& boss = join("a1", "Boss");
  OnlineClient& sergei = join("b2", "Сергей");
  OnlineClient& eve = join("e5", "Eve");
  EXPECT_TRUE(boss.net.session.admin);
  const auto rename = [&](std::string_view name) { return ask(eve, "rename", {{"name", name}}); };
  for (const char* taken :
       {"Boss", "\u200B Boss", " bOSS\u3164", "\u2060\tBoss ", "Серге\u0438\u0306", " сергей",
        "Admin", "sup\u00ADport", "Bоss", "ВОЅS", "Cергeй", "Аdmin", "админ", "AДMИH",
        "Администратор", "Поддержка"})
    EXPECT_FALSE(rename(taken)) << taken;
  for (const char* wrong : {"Ev", "Eve  Adams", "Eve\u00A0Adams", "[SWL] Eve", "Eve\u0301\u0301!",
                            "Eve_1", "Eve\u2003B", "Seventeen letters"})
    EXPECT_FALSE(rename(wrong)) << wrong;
  EXPECT_FALSE(server->game_of("e5")->section<Profile>("profile").flag("renamed"));
  ASSERT_TRUE(rename(" Eve\u200B Adams "));
  auto& game_of_eve = const_cast<GameCore&>(*server->game_of("e5"));
  const auto name = [&] { return game_of_eve.section<Profile>("profile").text("name"); };
  EXPECT_EQ(name(), "Eve Adams");
  // The same again is no change; other letters of it are one.
  game_of_eve.add_item("rename", 1);
  EXPECT_TRUE(rename("Eve Adams"));
  EXPECT_EQ(game_of_eve.item_count("rename"), 1);
  EXPECT_TRUE(rename("EVE Adams"));
  EXPECT_EQ(game_of_eve.item_count("rename"), 0);
  EXPECT_EQ(name(), "EVE Adams");
  // The new name signs in and the old one is free.
  eve.net.session.sign_out();
  ASSERT_TRUE(run([&] { return eve.net.session.register_pending; }));
  eve.net.session.login("eve adams", "secret1");
  ASSERT_TRUE(run([&] { return eve.net.connected(); }));
  EXPECT_FALSE(eve.net.session.admin);
  join("f6", "Eve");
  sergei.net.session.sign_out();
  ASSERT_TRUE(run([&] { return sergei.net.session.register_pending; }));
  sergei.net.session.login("Серге\u0438\u0306", "secret1");
  EXPECT_TRUE(run([&] { return sergei.net.connected(); }, 10))
      << sergei.net.session.register_error.text();
}

// The server has it, but the link broke before its answer came.
TEST_F(OnlinePlay, a_new_password_is_answered_over_the_next_link) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  std::vector<std::string> answers;
  anna.net.session.password_result.connect(anna.watcher, [&](bool saved, std::string why) {
    answers.push_back(saved ? "saved" : std::move(why));
  });
  const auto lose_answer = [&](const char* password) {
    anna.net.session.set_password(password);
    for (int i = 0; i < 50; ++i) server->frame(), usleep(1000);
    anna.net.session.retry();
    ASSERT_TRUE(run([&] { return !anna.net.session.sets_password(); }));
  };
  lose_answer("secret2");
  lose_answer("short");
  EXPECT_EQ(answers, (std::vector<std::string>{"saved", "Password: at least 6 characters"}));
  anna.net.session.sign_out();
  ASSERT_TRUE(run([&] { return anna.net.session.register_pending; }));
  anna.net.session.login("Anna", "secret2");
  EXPECT_TRUE(run([&] { return anna.net.connected(); }));
}

TEST_F(OnlinePlay, whoever_signs_in_next_hears_nothing_that_was_for_another) {
  setup.admins = {"Chief"};
  start_server();
  OnlineClient& chief = join("c0", "Chief");
  OnlineClient& device = join("a1", "Anna");
  Net& net = device.net;
  const auto write = [&] {
    chief.net.chat.admin_chat_send("Hello", net.my_id());
    ASSERT_TRUE(run([&] { return !net.chat.admin_chat.empty(); }));
  };
  write();
  ASSERT_TRUE(run([&] { return chief.net.others.players.has("a1"); }));
  chief.net.duels.duel_call("a1");
  ASSERT_TRUE(run([&] { return !net.duels.duel_invite.empty(); }));

  net.session.sign_out();
  net.session.register_player({.name = "Bella", .password = "secret1"});
  ASSERT_TRUE(run([&] { return net.connected(); }));
  EXPECT_TRUE(net.duels.duel_invite.empty());
  write();
  device.notices.clear();
  net.session.sign_out();
  net.session.login("Anna", "secret1");
  ASSERT_TRUE(run([&] { return net.connected() && !net.chat.admin_chat.empty(); }));
  EXPECT_TRUE(device.notices.empty()) << device.notices.front();
}

// The first line of an alliance brings its whole channel along.
TEST_F(OnlinePlay, lines_that_have_arrived_never_come_back) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  grow("a1");
  ASSERT_TRUE(ask(anna, "alliance_create", {{"name", "Steel Wolves"}, {"tag", "SWL"}}));
  const std::string talk = ChatIds::id_of(ChatIds::ALLIANCE, "100");
  Chats& chat = anna.net.chat;
  ASSERT_TRUE(run([&] { return chat.chats.has(talk); }));
  std::vector<std::string> back;
  chat.returned.connect(anna.watcher,
                        [&](const std::string&, const std::string& text) { back.push_back(text); });
  chat.chat_say(talk, "Welcome");
  ASSERT_TRUE(run([&] { return chat.chats[talk].list("msgs").size() == 1; }));
  bool listed = false;
  chat.chats_changed.connect(anna.watcher, [&] { listed = true; });
  anna.net.session.retry();
  ASSERT_TRUE(run([&] { return anna.net.connected() && listed; }));
  EXPECT_TRUE(back.empty()) << back.front();
}

TEST_F(OnlinePlay, urgent_calls_pause_for_each_who_is_called) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  grow("a1");
  ASSERT_TRUE(ask(anna, "alliance_create", {{"name", "Steel Wolves"}, {"tag", "SWL"}}));
  const auto call = [&](std::string_view to) {
    const size_t heard = anna.notices.size();
    anna.net.chat.call_send("Come", to, to.empty());
    EXPECT_TRUE(run([&] { return anna.notices.size() > heard; }));
    return anna.notices.back();
  };
  EXPECT_EQ(call(""), "There is nobody else in the alliance yet");
  for (const char* id : {"b2", "c3"}) {
    OnlineClient& friendly = join(id, "Friend " + std::string(id));
    grow(id);
    ASSERT_TRUE(ask(friendly, "alliance_join", {{"index", 100}}));
  }
  EXPECT_EQ(call("b2"), "ALERT sent");
  EXPECT_EQ(call("c3"), "ALERT sent");
  EXPECT_TRUE(call("b2").starts_with("You can call again in"));
  EXPECT_EQ(call(""), "ALERT sent");
  EXPECT_TRUE(call("").starts_with("You can call again in"));
  for (double passed = 0; passed < ServerChat::CALL_PAUSE; passed += 5)
    time.hurry(5), run_for(0.05);  // links end when nothing comes for long
  EXPECT_EQ(call("b2"), "ALERT sent");
}

TEST_F(OnlinePlay, an_admins_name_is_for_the_servers_own_machine) {
  setup.admins = {"Anna"};
  setup.links.web_port = 0;
  start_server();
  clients.push_back(std::make_unique<OnlineClient>(
      "ws://127.0.0.1:" + std::to_string(server->web_port()) + "/ws", "x9"));
  OnlineClient& stranger = *clients.back();
  stranger.net.session.force_web = true;
  stranger.net.session.register_player({.name = "anna", .password = "secret1"});
  EXPECT_TRUE(
      run([&] { return stranger.net.session.register_error.text() == "This name is taken"; }));
  EXPECT_TRUE(join("a1", "Anna").net.session.admin);
}

TEST_F(OnlinePlay, who_never_signs_in_is_dropped_after_a_while) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  NetLink idle;
  ASSERT_TRUE(idle.connect_to("127.0.0.1:" + std::to_string(server->port())));
  ASSERT_TRUE(run([&] { return idle.poll(), idle.state() == NetLink::State::OPEN; }));
  idle.send_text(R"({"t":"ping"})");
  ASSERT_TRUE(run([&] { return idle.poll(), idle.waiting() > 0; }));
  time.sleep(GameServer::SIGN_IN_SECONDS + 1);
  EXPECT_TRUE(run([&] { return idle.poll(), idle.state() == NetLink::State::CLOSED; }));
  EXPECT_TRUE(anna.net.connected());
}

TEST_F(OnlinePlay, every_bot_has_a_name_of_its_own) {
  setup.bots = 60;
  start_server();
  std::set<std::string> names;
  for (const std::string& id : server->player_ids())
    names.insert(server->game_of(id)->section<Profile>("profile").text("name"));
  EXPECT_EQ(names.size(), 60u);
}

TEST_F(OnlinePlay, sleep_is_no_silence_but_a_silent_server_is_left) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  time.sleep(6);
  run_for(0.2);
  EXPECT_TRUE(anna.net.connected());
  EXPECT_LT(anna.net.session.silence(), 1);

  // Now the server does not wake up with the player.
  time.sleep(6);
  for (int i = 0; i < 4 && anna.net.connected(); ++i) anna.frame(), time.sleep(1);
  EXPECT_FALSE(anna.net.connected());
  EXPECT_GE(anna.net.session.silence(), 1);
  EXPECT_TRUE(run([&] { return anna.net.connected(); }));
}

TEST_F(OnlinePlay, plays_over_a_web_socket_too) {
  setup.links.web_port = 0;
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  clients.push_back(std::make_unique<OnlineClient>(
      "ws://127.0.0.1:" + std::to_string(server->web_port()) + "/ws", "b2"));
  OnlineClient& boris = *clients.back();
  boris.net.session.force_web = true;
  boris.net.session.register_player({.name = "Boris", .password = "secret1"});
  EXPECT_TRUE(run([&] { return boris.net.connected(); }));
  EXPECT_EQ(boris.net.session.transport(), "WebSocket");
  EXPECT_EQ(anna.net.session.transport(), "ENet");
  EXPECT_TRUE(ask(boris, "build", {{"slot", "refinery_1"}}));
  anna.net.chat.world_chat_send("hello");
  EXPECT_TRUE(run([&] { return !boris.net.chat.world_chat.empty(); }));
}

TEST_F(OnlinePlay, the_self_check_passes_beside_others) {
  setup.links.web_port = 0;
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  const SelfCheck::Setup check{.port = server->port(),
                               .web_port = server->web_port(),
                               .password = "secret1",
                               .on_frame = [this] { frame(); }};
  EXPECT_EQ(SelfCheck::run(check), 0);
  EXPECT_EQ(anna.net.others.players.size(), 2u);
}

TEST_F(OnlinePlay, alliance_is_one_record_for_its_members) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  OnlineClient& boris = join("b2", "Boris");
  grow("a1");
  grow("b2");
  const CommandResult made =
      ask(anna, "alliance_create", {{"name", "Steel Wolves"}, {"tag", "SWL"}});
  ASSERT_TRUE(made) << made.error();
  ASSERT_TRUE(ask(boris, "alliance_join", {{"index", 100}}));
  const auto guild_of = [](OnlineClient& client) {
    return client.game.core.section<Guild>("guild");
  };
  EXPECT_TRUE(run([&] {
    return guild_of(anna).dict("people").size() == 2 && guild_of(anna) == guild_of(boris);
  }));
  EXPECT_EQ(anna.game.core.section<World>("world").dict("alliances").size(), 1u);
  // Through a closed door one comes by application.
  EXPECT_TRUE(ask(boris, "alliance_leave"));
  ASSERT_TRUE(ask(anna, "alliance_open", {{"open", false}}));
  const auto apply = [&] {
    return ask(boris, "alliance_join", {{"index", 100}})["applied"].flag();
  };
  ASSERT_TRUE(apply());
  ASSERT_TRUE(ask(anna, "alliance_reject", {{"id", "b2"}}));
  EXPECT_TRUE(run([&] {
    const Views<Letter> mail = boris.game.core.list<Letter>("mail");
    return mail.size() > 0 && mail[0].view("body") == "Your application was declined.";
  }));
  ASSERT_TRUE(apply());
  ASSERT_TRUE(ask(anna, "alliance_accept", {{"id", "b2"}}));
  // What he hears first is right already: the next states may take a while.
  ASSERT_TRUE(run([&] { return guild_of(boris).dict("people").size() == 2; }));
  EXPECT_EQ(guild_of(boris).map<GuildMember>("people")["b2"].view("name"), "Boris");
  ASSERT_TRUE(ask(anna, "alliance_kick", {{"id", "b2"}}));
  ASSERT_TRUE(run([&] { return !guild_of(boris).has("people"); }));
  EXPECT_EQ(boris.game.core.section<World>("world").map<AllianceRow>("alliances")["100"]["people"],
            Value(1));
  EXPECT_EQ(guild_of(anna).dict("people").size(), 1u);
}

}  // namespace
}  // namespace kelbrin
