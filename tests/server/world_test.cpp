// Thirty people play an hour of game time over real links, as people do: they look at their own
// game and ask for what it allows. Afterwards everybody holds the same world.
#include "core/random.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/world_relief.h"
#include "relief_world.h"
#include "server/one_world.h"
#include "server/online_play.h"

namespace kelbrin {
namespace {

// Lets many clients play against one server and then compares what each of them holds with the
// server's own games, and those with what a restarted server reads from its file. A Person is a
// coroutine that waits, picks a wish from what its client's game shows, sends it and counts
// requests and grants in maps shared by all, which tell the long test when it has seen enough. Two
// shorter tests check when news from far away arrives and what a stored world becomes on a
// different map. A restart clears the clients, stops and destroys the server, and starts another
// on the same setup.
constexpr int PEOPLE = 30;
// So the hour of play, 3600 / 225, takes 16 seconds on the links.
constexpr double SPEED = 225;  // game seconds in one of the links'

// Chooses by the client's copy of the game, not the server's, so a wish may be out of date when it
// arrives, and a refusal is no error. It holds references only: the client must outlive it. The
// number seeds its own row of random choices.
class Person {
 public:
  Person(OnlineClient& client, int number)
      : client_(client), core_(client.game.core), number_(number), random_(number) {}

  // Never ends by itself; the test drops the task. The next wish is chosen only after the answer
  // to the last, so a person has at most one request under way.
  Task<> play() {
    while (true) {
      co_await client_.waits.seconds(random_.between(0.03, 0.27));
      const Wish wish = choose();
      // Chat is sent directly in choose(), and sometimes there is nothing to ask. The pause at the
      // top of the loop keeps such rounds from spinning.
      if (wish.command.empty()) continue;
      ++asked[wish.command];
      const CommandResult answer = co_await client_.game.request(wish.command, wish.args);
      if (answer) ++granted[wish.command];
      // Every question is answered in time.
      EXPECT_NE(answer.error(), "The server did not respond") << std::string_view(wish.command);
    }
  }

  // The keys do not own their text, so it has to outlive the maps. They compare by content, which
  // is why the test can look them up with its own literals.
  static inline std::map<std::string_view, int> asked, granted;

 private:
  struct Wish {
    CommandName command = {};
    View<CommandArgs> args = {};
  };

  // Of 14 draws, 3 go to marches and 5 (9 to 13) to the alliance. Where a first choice is not
  // possible, building falls back to collecting and recalling to healing.
  Wish choose() {
    switch (random_.below(14)) {
      case 0:
        for (int tries = 0; tries < 5; ++tries) {
          const auto& slot = Buildings::SLOTS[static_cast<size_t>(
              random_.below(static_cast<int64_t>(Buildings::SLOTS.size())))];
          if (BaseRules::block_reason(core_, slot.id).empty())
            return {"build", {{"slot", slot.id}}};
        }
        return {"collect_all"};
      case 1:
        return {
            "train",
            {{"troop", Troops::id_of(Troops::CLASSES[0], 1)}, {"count", 1 + random_.below(50)}}};
      case 2:
        return {"quest_claim"};
      case 3:
      case 4:
      case 5:
        return march();
      case 6:
        if (const Views<March> marches = core_.list<March>("marches"); !marches.empty())
          return {"march_recall", {{"id", marches[0]["id"]}}};
        return {"heal"};
      case 7:
        client_.net.chat.world_chat_send("Hello from " + std::to_string(number_));
        return {};
      case 8:
        for (auto [id, channel] : client_.net.chat.chats) {
          if (id.starts_with("ally:")) client_.net.chat.chat_say(id, "To the fields!");
        }
        return {};
      default:
        return alliance();
    }
  }

  Wish march() {
    const View<> troops = ArmyRules::best_army(core_, 20 + random_.below(200));
    // A rally that can be joined comes before a march of one's own, or people would seldom meet in
    // one.
    for (const View<Rally> rally : RallyRules::list(core_)) {
      const int64_t id = rally.whole("id");
      if (RallyRules::can_join(core_, id).empty())
        return {"march", {{"rally", id}, {"troops", troops}}};
    }
    const auto near = WorldMap::nearest(core_, {WorldSite::Kind::CAMP, WorldSite::Kind::FIELD});
    const WorldSite* site = near[static_cast<size_t>(random_.below(12))];
    return {"march", {{"site", site->id}, {"troops", troops}}};
  }

  Wish alliance() {
    if (!AllianceRules::joined(core_)) {
      // Everybody sees the list of alliances; there are never more than a few.
      const View<> known = core_.section<World>("world").dict("alliances");
      // This counts what the client knows so far, so several people may found an alliance at the
      // same moment. From four on they join, and the draw below never gets an empty list.
      if (known.size() < 4) {
        // Numbers 0 to 29 give T10 to T39, so the tags are distinct and equally long.
        const std::string tag = "T" + std::to_string(10 + number_);
        return {"alliance_create", {{"name", "Wolves " + std::to_string(number_)}, {"tag", tag}}};
      }
      const auto keys = known.keys();
      const std::string& key = keys[static_cast<size_t>(random_.below(known.size()))];
      return {"alliance_join", {{"index", std::stoi(key)}}};
    }
    const View<Guild> guild = AllianceRules::guild(core_);
    const auto people = guild.map<GuildMember>("people").keys();
    const std::string& other = people[static_cast<size_t>(random_.below(people.size()))];
    switch (random_.below(20)) {
      case 0:
        return {"alliance_leave"};
      case 1:
        return {"alliance_kick", {{"id", other}}};
      case 2:
        return {"alliance_rank", {{"id", other}, {"rank", 1 + random_.below(4)}}};
      case 3:
        return {"alliance_transfer", {{"id", other}}};
      case 4:
        return {"alliance_open", {{"open", random_.below(3) > 0}}};
      case 5:
      case 6:
        // Returns in its first round: one applicant is accepted at a time, and without any the
        // wish stays empty.
        for (const std::string& applicant : guild.map<GuildApplication>("apps").keys())
          return {"alliance_accept", {{"id", applicant}}};
        return {};
      case 7:
        return {"alliance_donate", {{"tech", AllianceRules::TECH[0].id}}};
      case 8:
      case 9:
      case 10:
      case 11:
        for (const std::string& timer : AllianceRules::timers(core_)) {
          if (AllianceRules::can_request(core_, timer))
            return {"alliance_help_request", {{"timer", timer}}};
        }
        return {};
      default:
        return {"alliance_help_all"};
    }
  }

  OnlineClient& client_;
  const GameCore& core_;
  int number_;
  Random random_;
};

// A state is long, and somewhere somebody always fights.
TEST_F(OnlinePlay, what_has_changed_far_away_comes_with_the_next_own_state) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  OnlineClient& boris = join("b2", "Boris");
  auto& core = const_cast<GameCore&>(*server->game_of("b2"));
  const auto known = [&anna](const WorldSite& site) {
    return anna.game.core.section<World>("world").dict("camps").has(site.id);
  };
  const auto camps = WorldMap::nearest(*server->game_of("a1"), {WorldSite::Kind::CAMP});
  const WorldSite &near = *camps.front(), &far = *camps.back();
  int64_t avatar = 1;
  // The far camp changes first, and Anna must not hear of it although the wait is longer than
  // OTHERS_SECONDS. The near one then brings her a new state, which carries both. Hence each
  // expectation is false in the first round and true in the second.
  for (const WorldSite* site : {&far, &near}) {
    core.section<World>("world").own_dict("camps").set(site->id, core.now() + 1000);
    ASSERT_TRUE(ask(boris, "avatar", {{"index", ++avatar}}));
    run_for(GameServer::OTHERS_SECONDS + 0.5);
    EXPECT_EQ(known(far), site == &near);
    EXPECT_EQ(known(near), site == &near);
  }
}

TEST_F(OnlinePlay, thirty_people_share_one_world_for_an_hour) {
  setup.storage = user_files().full_path("server.sqlite");
  setup.bots = 4;
  start_server();
  std::vector<std::unique_ptr<Person>> people;
  for (int i = 0; i < PEOPLE; ++i) {
    const std::string id = "p" + std::to_string(i);
    OnlineClient& client = join(id, "Player" + std::to_string(i));
    grow(id);
    // The running coroutine keeps a pointer to its Person, which therefore stays in one place on
    // the heap.
    people.push_back(std::make_unique<Person>(client, i));
  }
  time.run_at(SPEED);
  for (size_t i = 0; i < people.size(); ++i) clients[i]->watcher.start(people[i]->play());
  // An hour, and on a busy machine as long as it takes until everything has been done.
  constexpr const char* COMMANDS[] = {
      "build",           "train",         "march",          "march_recall",
      "alliance_create", "alliance_join", "alliance_leave", "alliance_help_all"};
  run_for(3600 / SPEED);
  run(
      [&] {
        return std::ranges::all_of(COMMANDS, [](const char* c) { return Person::granted[c] > 0; });
      },
      300);
  // Nobody may ask for anything more, or the games would still change while they are compared. The
  // wait after this lets the last news reach everybody.
  for (auto& client : clients) client->watcher.drop_tasks();
  time.run_at(0);
  run_for(GameServer::OTHERS_SECONDS + 2 * GameServer::RULES_SECONDS + 0.5);
  // What has changed far away comes with the next state of one's own.
  for (auto& client : clients) EXPECT_TRUE(ask(*client, "avatar", {{"index", 7}}));

  // Weak camps come back soon, and players see when.
  for (auto [id, back] : server->world().dict("camps")) {
    if (WorldMap::site(id)->level < 5) EXPECT_LE(back.num(), time.unix_time() + 61) << id;
  }

  // They really played.
  for (const char* command : COMMANDS) {
    EXPECT_GT(Person::granted[command], 0) << command << " asked " << Person::asked[command];
  }
  expect_one_world(*server);

  for (auto& client : clients) {
    const std::string id = client->net.my_id();
    ASSERT_TRUE(client->net.connected());
    EXPECT_EQ(difference(without_clock(client->game.core.state),
                         without_clock(server->game_of(id)->state)),
              "")
        << id;
    EXPECT_TRUE(std::ranges::equal(client->net.chat.world_chat, clients[0]->net.chat.world_chat));
    // The alliance's chat is read by its members, and by nobody else.
    const std::string guild = GuildRules::find(server->guilds(), id);
    // All alliance channels are strung together, so one comparison below finds a missing channel,
    // a foreign one and a second one alike.
    std::string channels;
    for (auto [channel, entry] : client->net.chat.chats) {
      if (!channel.starts_with("ally:")) continue;
      channels += channel;
      EXPECT_EQ(entry.list("members").size(), server->guilds()[guild].dict("people").size());
    }
    EXPECT_EQ(channels, guild.empty() ? "" : "ally:" + guild);
    // 30 people and 4 bots, less oneself, make 33.
    EXPECT_EQ(client->net.others.players.size(), PEOPLE + setup.bots - 1);
    for (auto [other, entry] : client->net.others.players) {
      auto& core = const_cast<GameCore&>(*server->game_of(std::string(other)));
      EXPECT_EQ(entry["name"], core.section<Profile>("profile")["name"]);
      EXPECT_EQ(entry["hq"], BaseRules::hq(core));
      const Views<March> seen(client->net.others.marches.list(other)),
          real = core.list<March>("marches");
      ASSERT_EQ(seen.size(), real.size()) << id << " sees marches of " << other;
      for (size_t i = 0; i < seen.size(); ++i) {
        static constexpr MemberName<March> SHOWN[] = {"id", "site", "phase", "back"};
        for (const MemberName<March> member : SHOWN) EXPECT_EQ(seen[i][member], real[i][member]);
      }
    }
  }

  // The storage file holds the same.
  std::map<std::string, Dict> states;
  // The copies must be deep, as they are compared after this server is gone.
  for (const std::string& id : server->player_ids())
    states[id] = without_clock(server->game_of(id)->state).deep_copy();
  clients.clear();
  server->stop();
  server.reset();
  start_server();
  expect_one_world(*server);
  for (auto& [id, state] : states) {
    Dict stored = without_clock(server->game_of(id)->state);
    // Nobody is online yet, and when a bot looks next is no loss.
    for (const char* shared : {"guild", "world", "bot"}) {
      stored.remove(shared);
      state.remove(shared);
    }
    EXPECT_EQ(difference(stored, state), "") << id;
  }
}

// Where it is kept that somebody lives at a lake which was a meadow before.
struct ChangingWorld {
  std::optional<ReliefWorld> other;
};
// The order of the bases matters: ChangingWorld is built first and destroyed last, so the other
// relief is still there while OnlinePlay takes down its server.
class NewWorld : public ChangingWorld, public OnlinePlay {};

TEST_F(NewWorld, sends_squads_home_and_settles_everybody_anew) {
  setup.storage = user_files().full_path("server.sqlite");
  setup.bots = 40;
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  grow("a1");
  ASSERT_TRUE(ask(anna, "alliance_create", {{"name", "Wolves"}, {"tag", "WLF"}}));
  auto& core = const_cast<GameCore&>(*server->game_of("a1"));
  ASSERT_TRUE(RallyRules::announce(core));
  // Counted before the squad leaves. The same total after the restart, with no marches or rallies
  // left, shows that nobody was lost on the way home.
  const int64_t troops = ArmyRules::total(core);
  const WorldSite* camp = WorldMap::nearest(core, {WorldSite::Kind::CAMP})[0];
  ASSERT_TRUE(ask(anna, "march", {{"site", camp->id}, {"troops", Dict{{"inf_1", 20}}}}));

  clients.clear();
  ASSERT_TRUE(server->stop());
  server.reset();
  // Only now may the map change: the old server has saved and is gone, and the next one reads that
  // file on the new relief.
  other.emplace();
  start_server();
  expect_one_world(*server);
  const GameCore& now = *server->game_of("a1");
  EXPECT_EQ(ArmyRules::total(now), troops);
  EXPECT_TRUE(now.list<March>("marches").empty());
  EXPECT_TRUE(RallyRules::list(now).empty());
  for (const std::string& id : server->player_ids()) {
    const Cell home = server->game_of(id)->home_cell;
    EXPECT_LE(WorldMap::relief().water(home.centre()), -3) << id;
  }
  // A claim has to move along with its holder; one left at the old home would name a site on
  // another cell.
  for (auto [site, id] : now.claimed) {
    EXPECT_EQ(WorldMap::site(site)->cell, server->game_of(id.text())->home_cell) << site;
  }
}

}  // namespace
}  // namespace kelbrin
