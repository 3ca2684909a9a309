// The server is killed again and again while people play. Whatever it had told anybody some moments
// before is still true afterwards, and nothing is there twice or lost.
#include <csignal>

#include <sys/prctl.h>
#include <sys/wait.h>

#include "core/random.h"
#include "game/rules/alliance_rules.h"
#include "server/one_world.h"
#include "server/online_play.h"

// A killed program leaves everything to the system, so no test here needs to know how fast the disk
// is.
extern "C" int fdatasync(int) {
  return 0;
}

namespace kelbrin {
namespace {

constexpr int KILLS = 30, PEOPLE = 6;
constexpr double SPEED = 60, DISK_SECONDS = 0.1;

class Crash : public OnlinePlay {
 protected:
  // The server as a process of its own.
  pid_t launch() {
    const pid_t parent = getpid(), child = fork();
    if (child > 0) return child;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != parent) _exit(1);
    replace_log_sink([](LogLevel level, std::string_view line) {
      if (level == LogLevel::ERROR) std::fprintf(stderr, "%s\n", std::string(line).c_str());
    });
    GameServer server;
    if (server.start(setup)) _exit(1);
    while (true) {
      server.frame();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }

  // All that can be gathered of a resource: in stores, in the squads' bags and still in the ground.
  static double everything(const GameServer& server, std::string_view resource) {
    double sum = 0;
    for (const std::string& id : server.player_ids()) {
      if (!id.starts_with("p")) continue;  // newcomers bring their own
      const GameCore& core = *server.game_of(id);
      sum += core.res(resource);
      for (const View<March> march : core.list<March>("marches"))
        sum += march.dict("loot").num(resource);
    }
    for (const WorldSite& site : WorldMap::sites()) {
      if (site.kind != WorldSite::Kind::FIELD || site.res != resource) continue;
      const View<> fields = server.world().dict("fields");
      sum += fields.has(site.id) ? fields.num(site.id)
                                 : static_cast<double>(WorldMap::field_amount(site.level));
    }
    return sum;
  }

  struct Memory {
    double at;  // on the server's clock
    int64_t avatar;
  };
  // What the server must have saved. Each answer comes from a later frame than the one before, so
  // of the last answers one tells that a saving was due, the next one that it has begun; the disk
  // takes a moment.
  int64_t surely_saved(const std::vector<Memory>& told) const {
    if (told.size() < 3) return 0;
    int64_t least = 0;
    for (const Memory& memory : told) {
      if (memory.at <= told[told.size() - 3].at - (setup.save_seconds + DISK_SECONDS) * SPEED)
        least = memory.avatar;
    }
    return least;
  }
  size_t answers = 0;
  // Only marches to fields move resources here, so their sum never changes.
  Task<> play(OnlineClient& client, int number, std::vector<Memory>& memories) {
    Random random(static_cast<uint64_t>(number) + 1);
    const GameCore& core = client.game.core;
    while (true) {
      co_await client.waits.seconds(0.02);
      if (!client.net.connected()) continue;
      const int64_t avatar = memories.empty() ? 1 : memories.back().avatar + 1;
      if (co_await client.game.request("avatar", {{"index", avatar}}))
        memories.push_back({core.now(), avatar}), ++answers;

      const auto fields = WorldMap::nearest(core, {WorldSite::Kind::FIELD});
      co_await client.game.request("march",
                                   {{"site", fields[static_cast<size_t>(random.below(8))]->id},
                                    {"troops", ArmyRules::best_army(core, 40)},
                                    {"quiet", true}});
      if (const Views<March> marches = core.list<March>("marches");
          random.unit() < 0.3 && !marches.empty())
        co_await client.game.request("march_recall", {{"id", marches[0]["id"]}, {"quiet", true}});

      Dict args{{"quiet", true}};
      if (AllianceRules::joined(core)) {
        if (random.unit() < 0.5) co_await client.game.request("alliance_leave", args);
        continue;
      }
      const View<> known = core.section<World>("world").dict("alliances");
      if (known.size() < 2) {
        args.merge({{"name", "Wolves " + std::to_string(number)},
                    {"tag", "T" + std::to_string(10 + number)}});
        co_await client.game.request("alliance_create", args);
      } else {
        args.set("index", std::stoi(known.keys()[static_cast<size_t>(random.below(2))]));
        co_await client.game.request("alliance_join", args);
      }
    }
  }
};

TEST_F(Crash, nothing_is_lost_or_doubled_when_the_server_dies) {
  setup.storage = user_files().full_path("server.sqlite");
  setup.save_seconds = 0.05;
  start_server();
  for (int i = 0; i < PEOPLE; ++i) {
    join("p" + std::to_string(i), "Player" + std::to_string(i));
    grow("p" + std::to_string(i));
  }
  constexpr std::string_view GATHERED[] = {Res::GOLD, Res::STEEL, Res::OIL};
  std::vector<double> before;
  for (const std::string_view resource : GATHERED) before.push_back(everything(*server, resource));
  server->stop();
  server.reset();

  time.run_at(SPEED);
  std::vector<std::vector<Memory>> memories(PEOPLE + KILLS);
  for (size_t i = 0; i < PEOPLE; ++i)
    clients[i]->watcher.start(play(*clients[i], static_cast<int>(i), memories[i]));

  Random random(7);
  std::vector<std::string> people;
  size_t remembered = 0;
  for (int kill_number = 0; kill_number < KILLS; ++kill_number) {
    const pid_t child = launch();
    ASSERT_GT(child, 0);
    for (auto& client : clients) client->net.session.retry();
    // Somebody new signs up in each life of the server.
    const std::string id = "new" + std::to_string(kill_number);
    clients.push_back(
        std::make_unique<OnlineClient>("127.0.0.1:" + std::to_string(setup.links.port), id));
    clients.back()->net.session.register_player({.name = id, .password = "secret1"});
    // Death comes at any moment, counted in work done; every other newcomer has arrived by then.
    const size_t enough = answers + static_cast<size_t>(random.below(20 * PEOPLE));
    const auto arrived = [&] { return clients.back()->net.connected(); };
    ASSERT_TRUE(run([&] { return answers >= enough && (kill_number % 2 == 0 || arrived()); }));
    if (arrived()) people.push_back(id);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    clients.pop_back();

    server = std::make_unique<GameServer>();
    ASSERT_EQ(server->start(setup).reason(), "");
    expect_one_world(*server);
    for (const std::string& known : people) EXPECT_TRUE(server->game_of(known)) << known;
    for (size_t i = 0; i < std::size(GATHERED); ++i)
      EXPECT_NEAR(everything(*server, GATHERED[i]), before[i], 0.01)
          << GATHERED[i] << " after kill " << kill_number;
    for (int i = 0; i < PEOPLE; ++i) {
      std::vector<Memory>& told = memories[static_cast<size_t>(i)];
      const int64_t least = surely_saved(told);
      const GameCore& core = *server->game_of("p" + std::to_string(i));
      const int64_t kept = core.section<Profile>("profile").whole("avatar");
      EXPECT_GE(kept, least) << "player " << i;
      remembered += least > 0;
      // What this death has cost is gone; the next one is not to blame for it.
      std::erase_if(told, [kept](const Memory& memory) { return memory.avatar > kept; });
    }
    server.reset();  // without a word, like the others
    if (HasFailure()) return;
  }
  EXPECT_GE(people.size(), static_cast<size_t>(KILLS / 2));
  EXPECT_GT(remembered, static_cast<size_t>(KILLS * PEOPLE / 2));
}

}  // namespace
}  // namespace kelbrin
