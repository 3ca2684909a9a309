// What the server does with its file when something is wrong: it never begins anew over what
// players have.
#include <csignal>

#include <sys/resource.h>

#include "server/online_play.h"

namespace kelbrin {
namespace {

// Puts one SQLite file through damage, nonsense records, copying, merging and a lack of room, and
// checks what the server or a bare Storage makes of it. The constructor sets the path, so
// start_server() already finds it in setup. A test that touches the file behind a server's back
// first stops and destroys that server, then opens the file itself and starts another server on
// the same setup.
class StoragePlay : public OnlinePlay {
 protected:
  StoragePlay() { setup.storage = user_files().full_path("server.sqlite"); }
};

TEST_F(StoragePlay, a_damaged_file_is_refused_and_left_alone) {
  constexpr size_t PAGE = 4096;
  setup.bots = 12;
  start_server();
  join("a1", "Anna");
  clients.clear();
  std::map<std::string, Dict> states;
  for (const std::string& id : server->player_ids()) states[id] = server->game_of(id)->state.copy();
  ASSERT_TRUE(server->stop());
  server.reset();
  const std::string good = user_files().read("server.sqlite").value_or("");
  ASSERT_GT(good.size(), 10 * PAGE);

  int refused = 0;
  // Each round damages one page of a fresh copy, so a result belongs to that page alone. The
  // writes stay inside the string because an SQLite file is a whole number of pages long.
  for (size_t at = 0; at < good.size(); at += PAGE) {
    std::string broken = good;
    for (size_t i = 0; i < PAGE; ++i) broken[at + i] = static_cast<char>(i * 31 + at / PAGE);
    // SQLite would read newer pages from a log left by the round before, and the damage would stay
    // hidden.
    for (const char* beside : {"server.sqlite-wal", "server.sqlite-shm"})
      (void)user_files().remove(beside);
    ASSERT_FALSE(user_files().write("server.sqlite", broken));
    GameServer tried;
    const std::string reason = tried.start(setup).reason();
    // An empty reason means that the server has started. Then the page must have held nothing
    // needed, so every player is still found.
    if (reason.empty()) {  // nothing was stored there
      for (const auto& [id, state] : states) ASSERT_TRUE(tried.game_of(id)) << id << " is lost";
      continue;
    }
    ++refused;
    EXPECT_TRUE(reason.starts_with(setup.storage)) << reason;
    EXPECT_EQ(user_files().read("server.sqlite").value_or(""), broken) << "page " << at / PAGE;
  }
  // Without this the test would pass even if every damaged file were accepted.
  EXPECT_GT(refused, 5);

  // A single record that makes no sense is named.
  ASSERT_FALSE(user_files().write("server.sqlite", good));
  {
    Storage storage;
    ASSERT_FALSE(storage.open(setup.storage));
    ASSERT_FALSE(storage.save({{"state", "a1", "{\"v\":1,"}}));
  }
  const std::string reason = GameServer().start(setup).reason();
  EXPECT_NE(reason.find("state a1"), std::string::npos) << reason;
  {
    Storage storage;
    ASSERT_FALSE(storage.open(setup.storage));
    ASSERT_FALSE(storage.save({{"state", "a1", ""}}));
  }
  // A Failure is true when something went wrong, so this expects the start to be refused.
  EXPECT_TRUE(GameServer().start(setup)) << "an account without its game would begin a new one";
}

TEST_F(StoragePlay, tuned_duels_end_with_the_server) {
  const View<> numbers{{"shot", Dict{{"bot", Dict{{"idle", 1}}}}}};
  const auto stored_world = [this] {
    std::string world;
    Storage storage;
    EXPECT_FALSE(storage.open(setup.storage));
    EXPECT_FALSE(storage.load("shared", [&](const std::string& id, std::string_view text) {
      if (id == "world") world = text;
      return Failure();
    }));
    return world;
  };
  setup.bots = 1;
  start_server();
  ASSERT_EQ(server->tune_duels(numbers), "");
  EXPECT_EQ(server->world()["balance"], Value(numbers));
  ASSERT_TRUE(server->stop());
  server.reset();
  const std::string world = stored_world();
  EXPECT_TRUE(parse_json_dict(world));
  EXPECT_EQ(world.find("balance"), std::string::npos);

  // Once it was stored.
  {
    Storage storage;
    ASSERT_FALSE(storage.open(setup.storage));
    ASSERT_FALSE(storage.save({{"shared", "world", to_json(Dict{{"balance", numbers}})}}));
  }
  start_server();
  EXPECT_FALSE(server->world().has("balance"));
  ASSERT_TRUE(server->stop());
  server.reset();
  // The record held only the balance before this start, and yet the first text is back, byte for
  // byte.
  EXPECT_EQ(stored_world(), world);
}

TEST_F(StoragePlay, a_copy_of_the_running_file_is_a_whole_one) {
  ManualClock time;
  const ClockInUse in_use(time);
  Storage storage;
  ASSERT_FALSE(storage.open(setup.storage));
  ASSERT_FALSE(storage.save({{"state", "a1", "{}"}}));
  time.advance(Storage::MERGE_SECONDS);
  ASSERT_FALSE(storage.save({{"state", "b2", "{}"}}));
  const auto copied = [&] {
    size_t found = 0;
    const auto count = [&](const std::string&, std::string_view) { return ++found, Failure(); };
    Storage copy;
    // Only the main file is copied, without its log, so both records are found only once a merge
    // has brought them over. A copy that cannot be read counts as 0.
    const bool whole =
        !user_files().write("copy.sqlite", user_files().read("server.sqlite").value_or("")) &&
        !copy.open(user_files().full_path("copy.sqlite")) && !copy.load("state", count);
    return whole ? found : 0;
  };
  EXPECT_TRUE(run([&] { return copied() == 2; }));
}

TEST_F(StoragePlay, only_merges_wait_for_the_disk) {
  ManualClock time(-1);  // before the first merge is due
  const ClockInUse in_use(time);
  Storage storage;
  ASSERT_FALSE(storage.open(setup.storage));
  const int64_t size = user_files().size_of("server.sqlite");
  // 20 records of 500,000 bytes make 10 MB, well above SMALL, and all of it must go to the log.
  for (int i = 0; i < 20; ++i)
    ASSERT_FALSE(storage.save({{"state", std::to_string(i), std::string(500'000, 'x')}}));
  EXPECT_EQ(user_files().size_of("server.sqlite"), size);
  // After a merge the log begins anew.
  constexpr int64_t SMALL = 2 << 20;
  EXPECT_GT(user_files().size_of("server.sqlite-wal"), SMALL);
  time.advance(Storage::MERGE_SECONDS);
  ASSERT_FALSE(storage.save({{"state", "0", "{}"}}));
  EXPECT_LT(user_files().size_of("server.sqlite-wal"), SMALL);
}

TEST_F(StoragePlay, a_stop_that_cannot_save_says_so) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  ASSERT_TRUE(ask(anna, "avatar", {{"index", 3}}));
  // Files may not grow any more, as on a full disk.
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  // By default this signal ends the process. Ignored, it lets the write fail with an error that
  // stop() can report.
  const auto signal_before = std::signal(SIGXFSZ, SIG_IGN);
  // Only the soft limit drops to 0; with the hard one lowered too, an ordinary process could not
  // raise it again.
  const rlimit none{0, before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &none);
  const bool saved = server->stop();
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, signal_before);
  EXPECT_FALSE(saved);
  EXPECT_FALSE(std::exchange(errors, {}).empty());
  EXPECT_TRUE(server->stop()) << "there is room again";
}

}  // namespace
}  // namespace kelbrin
