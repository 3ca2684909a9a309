// What the five kinds of modules accept, and what they make of it.
#include <gtest/gtest.h>

#include "content/element_ramps.h"
#include "content/modules.h"
#include "core/files.h"
#include "core/json.h"

namespace kelbrin {
namespace {

// Checks the module validators and the catalogue built from packaged and downloaded modules. Tests
// take the data of a packaged module, change it, and either pass it straight to a validator or put
// it in place with install(). Installed modules count only after rescan(), which saves the shared
// state and reloads the catalogue; the lookups that follow read that catalogue. The constructor
// reloads it too, so that a test does not begin with what an earlier one left in memory.
class KindsTest : public testing::Test {
 protected:
  KindsTest() { Modules::rescan(); }
  // The path must name a packaged folder with a readable module.json, since both results are
  // dereferenced at once.
  static Dict packaged(const std::string& path) {
    return *parse_json_dict(*packaged_files().read(path + "/module.json"));
  }
  // A downloaded module as the updater leaves it.
  void install(const std::string& key, const View<>& data) {
    // A Failure is true when something went wrong, so EXPECT_FALSE here demands success.
    EXPECT_FALSE(user_files().write("modules/" + key + "/module.json", to_json(data)));
    state.own_dict("downloaded").set(key, "downloaded");
  }
  void rescan() {
    // The state has to be on disk before the reload, which learns from it which modules were
    // downloaded.
    EXPECT_FALSE(user_files().write("modules/state.json", to_json(state)));
    Modules::rescan();
  }
  Dict state;
};

TEST_F(KindsTest, everything_packaged_is_usable) {
  EXPECT_EQ(Modules::content()->errors, std::vector<std::string>{});
  // Equal counts show that no packaged module was dropped on the way into the catalogue.
  EXPECT_EQ(Modules::content()->modules.size(), Modules::builtin_hashes().size());
  EXPECT_EQ(Tanks::first(), "heavy");
  EXPECT_FALSE(Events::login_id().empty());
}

TEST_F(KindsTest, checks_name_the_fault) {
  using Check = Failure (*)(const View<>&);
  struct Case {
    Check check;
    // The value is JSON text, so "null" sets the member to null and "\"\"" to an empty string.
    std::string path, member, value, reason;  // the member replaced in a good module
  };
  const std::string tank = "units/tanks/laser", event = "events/marauders", themes = "events/drill";
  // In the weapon cases the plain numbers 2 to 5 fill the list up to five, so that the count
  // passes and the fault of the first weapon is the one reported.
  const Case cases[] = {
      {Tanks::validate, tank, "model", "\"\"", "needs \"model\""},
      {Tanks::validate, tank, "stats", "{\"hp\": 0}", "needs stats.hp > 0"},
      {Tanks::validate, tank, "weapons", "[1, 2, 3, 4]", "needs exactly 5 weapons (one per star)"},
      {Tanks::validate, tank, "weapons", "[{\"id\": \"a\", \"block\": \"bow\"}, 2, 3, 4, 5]",
       "weapon a: unknown block \"bow\""},
      {Tanks::validate, tank, "weapons",
       "[{\"id\": \"a\", \"block\": \"beam\", \"params\": {\"dmg\": 1, \"reload\": 1, \"range\": "
       "1, \"speed\": 1, \"length\": 1}}, 2, 3, 4, 5]",
       "weapon a: block beam needs params.width"},
      {Effects::validate, "effects/burn", "rules", "{}", "needs rules.time > 0"},
      {Effects::validate, "effects/burn", "levels", "[1]", "levels: exactly 5 rows (levels 1–5)"},
      {Effects::validate, "effects/burn", "stack", "\"pile\"",
       "stack: one of refresh, stronger, keep"},
      {Elements::validate, "elements/fire", "order", "null",
       "needs \"order\" (number in the burn map)"},
      {Fx::validate, "fx/acid", "jet", "null", "needs \"flame\", \"jet\" or \"collapse\""},
      {Fx::validate, "fx/collapse", "collapse",
       "{\"time\": 1, \"lead\": 1, \"dust_len\": 1, \"dust_size\": 1, \"foot\": 1}",
       "collapse needs frames > 0"},
      {Events::validate, event, "name", "\"  \"", "missing field \"name\""},
      {Events::validate, event, "schedule", "{\"weekdays\": [7]}",
       "schedule.weekdays — weekdays 0–6"},
      {Events::validate, event, "schedule", "{\"from\": \"2026-12-26\", \"to\": \"2026-12-24\"}",
       "schedule: needs weekdays or from/to dates YYYY-MM-DD (to not before from)"},
      {Events::validate, event, "points", "{\"sleep\": 1}", "points: unknown action \"sleep\""},
      {Events::validate, event, "points", "{\"collect\": 0}", "points.collect — points above zero"},
      {Events::validate, event, "goals", "[[100, {}], [100, {}]]",
       "goals — ascending milestones [[points, {item: count}], …]"},
      {Events::validate, themes, "themes", "{\"7\": {\"name\": \"x\"}}",
       "themes.7 — weekday 0–6 with name and points"},
  };
  for (const Case& c : cases) {
    Dict data = packaged(c.path);
    // The untouched module has to pass first; only then can the reason below be laid to the
    // replaced member.
    EXPECT_EQ(c.check(data).reason(), "") << c.path;
    data.set(c.member, *parse_json(c.value));
    EXPECT_EQ(c.check(data).reason(), c.reason);
  }
}

// Installs the same event under two keys, once with its weekdays and once with dates, and asks
// both about days counted from 1 January 1970.
TEST_F(KindsTest, event_days) {
  Dict data = packaged("events/marauders");
  install("events/first", data);
  data.set("schedule", Dict{{"from", "2026-12-24"}, {"to", "2026-12-26"}});
  install("events/second", data);
  rescan();
  const EventKind& weekly = Events::get("first");  // Friday to Sunday
  EXPECT_FALSE(weekly.active_on_day(0)) << "1970 began with a Thursday";
  EXPECT_TRUE(weekly.active_on_day(1));
  // Day 8 is day 1 plus a week, so it falls on the same weekday, a Friday.
  EXPECT_TRUE(weekly.active_on_day(8));
  EXPECT_EQ(Events::days_text(weekly), "Days: Fri, Sat, Sun");
  const EventKind& dated = Events::get("second");
  // 24 December 2026 is 20811 days after 1 January 1970. The last day, 20813, still belongs to the
  // event, and 20814 does not.
  EXPECT_EQ(dated.from_day, 20811);
  for (const auto& [day, active] : {std::pair{20810, false}, std::pair{20811, true},
                                    std::pair{20813, true}, std::pair{20814, false}}) {
    EXPECT_EQ(dated.active_on_day(day), active) << day;
  }
  EXPECT_EQ(Events::days_text(dated), "Dates: 24.12 – 26.12");
  // Day zero itself is refused with -1, just like the impossible 30 February.
  EXPECT_EQ(Events::date_day("1970-01-01"), -1);
  EXPECT_EQ(Events::date_day("2026-02-30"), -1);
  // An unknown id still gives a kind to ask; it is active on no such day, and its name is the id.
  EXPECT_FALSE(Events::get("gone").active_on_day(1));
  EXPECT_EQ(Events::name_of("gone"), "gone");
}

TEST_F(KindsTest, downloads_replace_what_is_packaged) {
  Dict heavy = packaged("units/tanks/heavy");
  heavy.set("name", "Better tank");
  install("tanks/heavy", heavy);
  Dict copycat = packaged("units/tanks/laser");
  copycat.set("order", 999);
  install("tanks/copycat", copycat);  // its weapon ids are taken
  install("tanks/late", {{"framework", 4}});
  rescan();
  EXPECT_EQ(Tanks::find("heavy")->name.value(), "Better tank");
  EXPECT_EQ(Modules::file(Modules::find("tanks", "heavy"), "icon.png").path,
            "modules/tanks/heavy/icon.png");
  // A name that climbs out of the module's folder gets an empty path.
  EXPECT_EQ(Modules::file(Modules::find("tanks", "heavy"), "../../../secret").path, "");
  EXPECT_FALSE(Tanks::find("copycat"));
  // A module for a later framework is set apart as needing an update of the program; it does not
  // count as an error.
  EXPECT_EQ(Modules::content()->need_update, std::vector<std::string>{"tanks/late"});

  // A broken download leaves its key empty; the packaged module does not come back.
  install("tanks/heavy", {{"name", "Broken"}});
  rescan();
  EXPECT_FALSE(Tanks::find("heavy"));
  // The broken module stands here alone: neither the clashing copycat nor the late module is
  // reported as an error.
  EXPECT_EQ(Modules::content()->errors, std::vector<std::string>{"tanks/heavy: needs \"model\""});

  // The host lists tanks, so only those it names are used; it says nothing about events.
  state.set("active", List{"tanks/laser"});
  rescan();
  // One tank is named, so one is left. No key of an event is named, and that leaves the events
  // unfiltered.
  EXPECT_EQ(Tanks::kinds().size(), 1u);
  EXPECT_EQ(Events::list().size(), 3u);
}

// Params and effects are joined into one row. Of the two values for dmg the one in params wins,
// 12.7 becomes 12 and level 2.9 becomes 2, while reload keeps its fraction. A null name falls back
// to the id.
TEST_F(KindsTest, weapon_rows_are_flat) {
  Dict data = packaged("units/tanks/laser");
  List weapons = data.own_list("weapons");
  weapons.own_dict(0).merge({{"id", "w"},
                             {"name", nullptr},
                             {"block", "shell"},
                             {"params", Dict{{"dmg", 12.7}, {"reload", 1.5}}},
                             {"effects", Dict{{"dmg", 99}, {"level", 2.9}, {"element", "fire"}}}});
  install("tanks/laser", data);
  rescan();
  const TankWeapon& weapon = Tanks::find("laser")->weapons[0];
  EXPECT_EQ(weapon.name.value(), "w");
  EXPECT_EQ(
      weapon.row,
      (Dict{
          {"dmg", 12}, {"reload", 1.5}, {"level", 2}, {"element", "fire"}, {"charge", "pierce"}}));
}

TEST_F(KindsTest, effect_values_fall_back) {
  // Level 7 lies beyond the last row and reads as level 5.
  EXPECT_EQ(Effects::value("acid", 7, "armor"), Effects::value("acid", 5, "armor"));
  EXPECT_NE(Effects::value("acid", 5, "armor"), Effects::value("acid", 0, "armor"));
  EXPECT_EQ(Effects::value("boost", 3, "speed"), Effects::value("boost", 0, "speed"));
  // The last argument is the answer when the effect or the value is unknown.
  EXPECT_EQ(Effects::value("acid", 1, "colour", 4), 4);
  EXPECT_EQ(Effects::value("none", 1, "speed", 4), 4);
  // Levels stay within 1 and 5 at both ends: (4, 3) gives 5 and (0, 0) gives 1.
  EXPECT_EQ(Elements::level(4, 3), 5);
  EXPECT_EQ(Elements::level(0, 0), 1);
}

TEST_F(KindsTest, tuned_fire_colours_reach_every_fire_until_the_next_refresh) {
  const Color blue(0, 0, 1);
  const auto plain = Elements::fire_map("fire"), jet = Elements::fire_map("fire", true);
  // The map holds one row of colours per level, so level 2 ends at 2 * FIRE_MAP_WIDTH - 1.
  const auto last_of = [](int level) { return level * Elements::FIRE_MAP_WIDTH - 1; };
  ASSERT_EQ(plain.size(), 5u * Elements::FIRE_MAP_WIDTH);
  EXPECT_EQ(plain[0], Elements::ramp("fire", 1).front());
  EXPECT_EQ(plain[last_of(2)], Elements::ramp("fire", 2).back());

  const int64_t version = Elements::ramps_version();
  const size_t core = Elements::ramp("fire", 2).size() - 1;
  Elements::set_ramp_color("fire", 2, core, blue);
  // One past the end of the ramp, and below an element without a fire map: both calls are ignored,
  // which is why the version rises by one and not by three.
  Elements::set_ramp_color("fire", 2, core + 1, blue);
  Elements::set_ramp_color("snow", 2, 0, blue);
  EXPECT_EQ(Elements::ramps_version(), version + 1);
  for (const bool sheet : {false, true}) {
    const auto map = Elements::fire_map("fire", sheet);
    // The last colour of a row is the last of its ramp, so the change shows there in both maps,
    // and level 3 keeps its own.
    EXPECT_EQ(map[last_of(2)], blue);
    EXPECT_EQ(map[last_of(3)], (sheet ? jet : plain)[last_of(3)]);
  }
  const View<> changes = Elements::ramp_diff();
  EXPECT_EQ(changes.size(), 1u);
  EXPECT_EQ(changes.dict("fire").list("★2")[core], Value(List{0.0, 0.0, 1.0}));

  Modules::rescan();
  EXPECT_TRUE(Elements::ramp_diff().empty());
  EXPECT_EQ(Elements::fire_map("fire"), plain);
  // Dropping the tuned colours is a change as well, so the version has to rise again for those who
  // compare it.
  EXPECT_GT(Elements::ramps_version(), version + 1);
  EXPECT_TRUE(Elements::fire_map("snow").empty());
}

}  // namespace
}  // namespace kelbrin
