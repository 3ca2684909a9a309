// The updater against a content host with good, broken and hostile modules.
#include <gtest/gtest.h>

#include "content/build_info.h"
#include "content/content_pack.h"
#include "content/modules.h"
#include "content_host.h"
#include "core/files.h"
#include "core/random.h"
#include "wait.h"

namespace kelbrin {
namespace {

// Runs the updater against a content host in the same process and checks which modules end up in
// use, on disk and in the history. A test publishes or removes modules on the host, then sync()
// starts a ContentPack, lets it and the host take turns until it rests, and destroys it, much like
// one run of the program. Downloaded files and their recorded state stay between such runs, so a
// second sync() shows what is remembered and what is tried again.
const char* EVENT =
    R"({"name": "Fair", "about": "a", "how": "h", "icon": "icon.png", "block": "points",
  "schedule": {"weekdays": [4]}, "points": {"collect": 1}, "goals": [[10, {"gold_1k": 2}]]})";

// The listener's connections gather the notices and the last outcome of a start. The list begins
// with the hashes of the packaged modules, and a module whose hash matches needs no download, so
// requests come from a test's own changes.
class UpdaterTest : public testing::Test {
 protected:
  UpdaterTest() {
    Modules::rescan();
    // As packaged, but for what a test changes.
    for (const auto& [key, hash] : Modules::builtin_hashes())
      host.list.set(key, Dict{{"hash", hash}});
  }

  std::unique_ptr<ContentPack> start_pack() {
    // The extra slash must not reach the requests: the host is still asked for "/modules.json".
    auto pack = std::make_unique<ContentPack>(CommandLine({"--modules-host=" + host.url + "/"}));
    pack->notice.connect(listener, [this](const Text& text) { notices.push_back(text.value()); });
    // The value is overwritten at each finished start and not reset before, so a false after an
    // earlier true proves that the signal came again.
    pack->boot_finished.connect(listener, [this](bool changed) { applied = changed; });
    return pack;
  }
  // Runs frames until the updater rests.
  void settle(ContentPack& pack) {
    // Both are needed: the start may be over while a check is still running, and the reverse.
    const auto rests = [&pack] {
      return pack.boot_done() && pack.phase() == ContentPack::Phase::IDLE;
    };
    EXPECT_TRUE(wait_until(rests, [&] {
      // Updater and host share this thread, so they must alternate; the short sleep leaves time to
      // the host's sending threads.
      pack.frame();
      host.poll();
      usleep(100);
    }));
  }
  void sync() {
    const auto pack = start_pack();
    settle(*pack);
  }
  static std::string read(const char* path) { return user_files().read(path).value_or(""); }

  ContentHost host;
  Owner listener;
  std::vector<std::string> notices;
  bool applied = false;
};

TEST_F(UpdaterTest, good_broken_and_hostile_modules) {
  // The unwanted names in this archive are passed over, and the module is installed from the files
  // that remain.
  host.publish("events/fair", "v1",
               {{"module.json", EVENT},
                {"art/icon.PNG", "picture"},
                {"run.sh", "evil"},
                {"../../outside.json", "evil"},
                {"/tmp/outside.json", "evil"}});
  host.publish("events/empty", "v1", {{"readme.json", "{}"}});
  host.publish("events/newer", "v1", {{"module.json", EVENT}}, 4);
  // The listed digest no longer matches the archive, though the archive itself is whole.
  host.publish("events/forged", "v1", {{"module.json", EVENT}})
      .set("sha256", sha256("something else"));
  host.publish("events/short", "v1", {{"module.json", EVENT}});
  host.cut_off = "/modules/events/short.zip";
  // This one downloads without a fault and fails later, when its content is checked.
  host.publish("events/wrong", "v1", {{"module.json", R"({"name": "No schedule"})"}});
  // These keys would lead out of the modules' folder if they were used as paths; the file written
  // below must survive them.
  host.publish("../../victim", "v1", {{"module.json", EVENT}});
  host.publish("events/..", "v1", {{"module.json", EVENT}});
  EXPECT_FALSE(user_files().write("victim/precious.txt", "mine"));
  sync();

  EXPECT_TRUE(applied);
  EXPECT_TRUE(Events::has("fair"));
  EXPECT_TRUE(Events::has("marauders"));
  for (const char* id : {"empty", "newer", "forged", "short", "wrong", ".."})
    EXPECT_FALSE(Events::has(id)) << id;
  EXPECT_EQ(read("modules/events/fair/art/icon.PNG"), "picture");
  EXPECT_FALSE(user_files().exists("modules/events/fair/run.sh"));
  EXPECT_FALSE(user_files().exists("outside.json"));
  EXPECT_FALSE(user_files().exists("modules/outside.json"));
  EXPECT_EQ(read("victim/precious.txt"), "mine");
  EXPECT_EQ(Modules::content()->need_update, std::vector<std::string>{"events/newer"});
  const View<PackUpdate> entry = ContentPack::history()[0];
  // The wrong event is noted as well: its archive arrived whole, and its content is judged when
  // modules are loaded.
  EXPECT_EQ(entry.text("note"), "Modules: список, events/fair, events/wrong");
  EXPECT_EQ(entry.text("sha"), ContentPack::current_pack_sha());

  // Nothing is fetched twice but what failed.
  host.asked.clear();
  const size_t entries = ContentPack::history().size();
  sync();
  EXPECT_FALSE(applied);
  // The empty, forged and cut archives are tried again. The wrong one is remembered by its hash,
  // the newer one is not requested, and the two keys that are no plain paths are not asked for at
  // all.
  EXPECT_EQ(host.asked,
            (std::vector<std::string>{"/modules.json", "/modules/events/empty.zip",
                                      "/modules/events/forged.zip", "/modules/events/short.zip"}));
  EXPECT_EQ(ContentPack::history().size(), entries);
}

TEST_F(UpdaterTest, a_large_archive_needs_no_size_in_the_list) {
  Random random(1);
  // Random bytes hardly compress, so the archive stays near 3 MiB, still within the buffer of
  // ContentHost::zip(). The fixed seed gives the same picture in each run.
  std::string picture;
  while (picture.size() < 3 << 20) picture += static_cast<char>(random.next());
  host.publish("events/fair", "v1", {{"module.json", EVENT}, {"icon.png", picture}}).remove("size");
  sync();
  EXPECT_EQ(read("modules/events/fair/icon.png"), picture);
}

TEST_F(UpdaterTest, tanks_come_and_go_with_the_list) {
  Dict tank = *parse_json_dict(*packaged_files().read("units/tanks/laser/module.json"));
  tank.set("name", "Check tank");
  List weapons = tank.own_list("weapons");
  for (size_t i = 0; i < weapons.size(); ++i) {
    Dict weapon = weapons.own_dict(i);
    // Weapon ids must be unique among tanks. With the laser's own ids the new tank would be left
    // out, as the packaged laser stays in use.
    weapon.set("id", "new_" + weapon.text("id"));
  }
  host.publish("tanks/check", "v1", {{"module.json", to_json(tank)}});
  // A key missing from the list takes a packaged module out of use too.
  host.list.remove("tanks/flame");
  host.list.remove("events/marauders");
  sync();
  ASSERT_TRUE(Tanks::find("check"));
  EXPECT_EQ(Tanks::find("check")->weapons[4].id, "new_laser_nova");
  EXPECT_FALSE(Tanks::find("flame"));
  EXPECT_FALSE(Events::has("marauders"));
  EXPECT_EQ(Tanks::first(), "heavy");

  // The packaged copy is wanted again: the download goes at once.
  const std::string packaged = Modules::builtin_hashes().text("tanks/heavy");
  // The content equals the packaged one; the differing hash alone causes the download, and the
  // packaged flag tells the two apart.
  host.publish(
      "tanks/heavy", "better",
      {{"module.json",
        to_json(*parse_json_dict(*packaged_files().read("units/tanks/heavy/module.json")))}});
  sync();
  EXPECT_FALSE(Modules::find("tanks", "heavy")->packaged);
  // The hash of the packaged copy makes the download needless, so its folder is removed.
  host.list.set("tanks/heavy", Dict{{"hash", packaged}});
  sync();
  EXPECT_TRUE(Modules::find("tanks", "heavy")->packaged);
  EXPECT_FALSE(user_files().exists("modules/tanks/heavy"));
}

TEST_F(UpdaterTest, without_a_list_nothing_changes) {
  host.publish("events/fair", "v1", {{"module.json", EVENT}});
  sync();
  // Saved file and generation are kept for comparison: a failed check may neither rewrite the
  // state nor reload the modules.
  const std::string state = read("modules/state.json");
  const int64_t generation = Modules::generation();
  host.down = true;
  const auto pack = start_pack();
  settle(*pack);
  EXPECT_FALSE(applied);
  pack->check_now();
  // No frame runs between the two calls, so the first check cannot have ended yet.
  pack->check_now();
  EXPECT_EQ(notices.back(), "Already checking");
  settle(*pack);
  EXPECT_EQ(notices.back(), "The site is not responding");
  EXPECT_EQ(read("modules/state.json"), state);
  EXPECT_EQ(Modules::generation(), generation);
  EXPECT_TRUE(Events::has("fair"));
}

// However much a host has announced, who wants to play waits for its silence once.
TEST_F(UpdaterTest, a_host_that_falls_silent_holds_nobody_up) {
  for (const char* key : {"events/first", "events/second", "events/third"})
    host.publish(key, "v1", {{"module.json", EVENT}});
  host.silent = "/modules/events/second.zip";
  const FastClock time;  // a busy machine's stalls are not the program's
  const double began = time.steady();
  sync();
  EXPECT_LT(time.steady() - began, 20);
  // The third archive is not requested after the silence, while the first, which came before it,
  // is kept. The next run fetches the rest.
  EXPECT_EQ(host.asked.back(), host.silent);
  EXPECT_TRUE(Modules::hashes().has("events/first"));
  host.silent.clear();
  sync();
  EXPECT_TRUE(Modules::hashes().has("events/third"));
}

TEST_F(UpdaterTest, an_update_that_cannot_be_kept_is_none) {
  host.publish("events/fair", "v1", {{"module.json", EVENT}});
  // What stands in the way of the file fails its writing just as a full disk does.
  ASSERT_FALSE(user_files().write("modules/state.json/in_the_way", ""));
  const auto pack = start_pack();
  settle(*pack);
  EXPECT_FALSE(applied);
  pack->check_now();
  settle(*pack);
  EXPECT_EQ(notices.back(), "The update could not be saved");
  EXPECT_TRUE(ContentPack::history().empty());
}

TEST_F(UpdaterTest, a_stop_at_any_moment_is_mended) {
  host.publish("events/fair", "v1", {{"module.json", EVENT}});
  host.publish("events/feast", "v1", {{"module.json", EVENT}});
  sync();
  // New versions of both; the program ends after any number of frames.
  for (int frames = 0; frames < 60; frames += 3) {
    // Versions run v2, v5, v8 up to v59. None repeats or equals the v1 above, so there is
    // something to fetch in each round.
    const std::string version = "v" + std::to_string(frames + 2);
    // The picture holds the version, so that the files on disk can be compared with the recorded
    // hash.
    host.publish("events/fair", version, {{"module.json", EVENT}, {"a.png", version}});
    host.publish("events/feast", version, {{"module.json", EVENT}, {"a.png", version}});
    {
      const auto pack = start_pack();
      for (int i = 0; i < frames; ++i) {
        pack->frame();
        host.poll();
      }
    }
    // The catalogue in memory is replaced by what the stopped run left on disk, as a new start
    // would find it.
    Modules::rescan();
    sync();
    ASSERT_TRUE(Events::has("fair") && Events::has("feast")) << frames;
    ASSERT_EQ(read("modules/events/feast/a.png"), version) << frames;
    ASSERT_EQ(Modules::hashes().text("events/feast"), version) << frames;
  }
  // It was stopped between two folders, and the host has taken the newer version back.
  EXPECT_FALSE(user_files().remove_tree("modules/events/fair"));
  sync();
  EXPECT_TRUE(Events::has("fair"));
}

TEST_F(UpdaterTest, the_stamp_names_the_build) {
  // Both roots point to the user's folder, so that capture() finds the stamp written below.
  set_file_roots(user_files().root(), user_files().root());
  const std::string program = KELBRIN_VERSION;
  // Keeps all up to the last dot, so 1.2.3 would give "1.2." and a stamp with 312 makes it
  // "1.2.312". A stamp without the third line leaves the program's version as it is.
  const std::string series = program.substr(0, program.rfind('.') + 1);
  for (const auto& [stamp, version] : {std::pair{"a1b2\n1700000000\n312\n", series + "312"},
                                       std::pair{"a1b2\n1700000000\n", program}}) {
    EXPECT_FALSE(user_files().write("data/build_stamp.txt", stamp));
    BuildInfo::capture();
    EXPECT_EQ(BuildInfo::version(), version);
    EXPECT_EQ(BuildInfo::built_unix(), 1700000000);
    EXPECT_EQ(BuildInfo::line(), "v. " + version + " · a1b2");
  }
  EXPECT_FALSE(user_files().remove("data/build_stamp.txt"));
  BuildInfo::capture();
  EXPECT_EQ(BuildInfo::line(), "v. " + program + " · editor");
}

TEST_F(UpdaterTest, downloads_can_be_off) {
  // With an empty host the start is over at once, before any frame has run.
  const ContentPack pack(CommandLine({"--modules-host="}));
  EXPECT_TRUE(pack.boot_done());
}

}  // namespace
}  // namespace kelbrin
