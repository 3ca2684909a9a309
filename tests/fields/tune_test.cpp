// Numbers and places that developers tune: what is kept, and what a broken file does.
#include "fields/tune.h"

#include <gtest/gtest.h>

#include "core/json_file.h"
#include "fields/water_tuning.h"

namespace kelbrin {
namespace {

class TuneTest : public testing::Test {
 protected:
  TuneTest() { start(); }
  ~TuneTest() override { IsoV2Tune::enabled = DEBUG_BUILD; }
  // As the next start of the program does.
  static void start(bool debug = true) {
    IsoV2Tune::enabled = debug;
    IsoV2Tune::load();
  }
  static void write(std::string_view text) {
    ASSERT_FALSE(user_files().write(IsoV2Tune::USER, text));
    start();
  }
  static double gap() { return IsoV2Tune::num("falls", "GAP", 0.55); }
  static Dict file() { return *read_json_dict(user_files(), IsoV2Tune::USER); }
};

TEST_F(TuneTest, only_differences_are_kept_and_they_survive_a_restart) {
  IsoV2Tune::set_num("falls", "LIP_NEAR", 2, 1.6);
  IsoV2Tune::set_num("falls", "GAP", 0.61234, 0.55);
  IsoV2Tune::set_num("falls", "LIP_NEAR", 1.6, 1.6);
  IsoV2Tune::set_shift("kind:edge_09", {3.26, -1.74});
  IsoV2Tune::set_shift("sprite:edge_09_v3", {1, 0});
  IsoV2Tune::set_shift("sprite:tree_a", {1, 0});
  IsoV2Tune::set_shift("sprite:tree_a", {});
  start();
  EXPECT_EQ(file().dict("values"), (Dict{{"falls:GAP", 0.61234}}));
  EXPECT_EQ(gap(), 0.61234);
  EXPECT_EQ(IsoV2Tune::sprite_shift("edge_09_v3", "edge"), (Vec2{4.5, -1.5}));
  EXPECT_EQ(IsoV2Tune::sprite_shift("tree_a", "tree"), Vec2());
  EXPECT_EQ(IsoV2Tune::changed(),
            (Dict{{"component", Dict{{"falls", Dict{{"GAP", 0.612}}}}},
                  {"sprite", Dict{{"edge_09_v3", Dict{{"dx", 1}, {"dy", 0}}}}},
                  {"kind", Dict{{"edge_09", Dict{{"dx", 3.5}, {"dy", -1.5}}}}}}));

  start(false);
  EXPECT_EQ(gap(), 0.55);
  EXPECT_EQ(IsoV2Tune::sprite_shift("edge_09_v3", "edge"), Vec2());
  start();
  IsoV2Tune::reset();
  EXPECT_FALSE(user_files().exists(IsoV2Tune::USER));
  EXPECT_EQ(gap(), 0.55);
}

TEST_F(TuneTest, variants_of_one_picture_share_their_kind) {
  constexpr std::array<const char*, 3> NAMES[] = {{"edge_09_v0", "edge", "edge_09"},
                                                  {"edge_09_v12", "edge", "edge_09"},
                                                  {"tree_a", "tree", "tree"},
                                                  {"v2", "rock", "rock"},
                                                  {"_v2", "rock", "rock"},
                                                  {"rock_vast_v1", "rock", "rock"},
                                                  {"lone", "", "lone"}};
  for (const auto& [name, kind, key] : NAMES) EXPECT_EQ(IsoV2Tune::kind_key(name, kind), key);
}

TEST_F(TuneTest, broken_files_and_absurd_numbers_do_no_harm) {
  for (const char* text : {"", "[1, 2]", "{\"values\": [], \"shifts\": 7}", "{\"values\": {\"fal",
                           "{\"values\": {\"falls:GAP\": \"wide\"}}"}) {
    write(text);
    EXPECT_EQ(gap(), 0.55) << text;
  }
  write(R"({"values": {"falls:GAP": 1e300, "odd": 5},
            "shifts": {"kind:tree": {"dx": 1e300, "dy": "up"}, "kind:rock": 3}})");
  EXPECT_EQ(gap(), 2);
  EXPECT_EQ(IsoV2Tune::sprite_shift("a", "tree"), (Vec2{IsoV2Tune::SHIFT_RANGE, 0}));
  EXPECT_EQ(IsoV2Tune::sprite_shift("a", "rock"), Vec2());
  EXPECT_EQ(IsoV2Tune::changed().dict("component").size(), 1u);
}

TEST_F(TuneTest, a_full_disk_leaves_the_change_for_this_run) {
  ASSERT_FALSE(user_files().make_folder("elsewhere"));
  const std::string own = user_files().root();
  set_file_roots(TEST_ASSETS, "/dev/null");
  IsoV2Tune::set_num("falls", "GAP", 1, 0.55);
  EXPECT_EQ(gap(), 1);
  set_file_roots(TEST_ASSETS, own);
}

TEST_F(TuneTest, saved_water_is_held_within_the_ranges_of_its_shaders) {
  using namespace WaterTuningValues;
  const auto rows = parameters();
  const auto row = std::ranges::find(rows, "ripple_speed", &ShaderParameter::name);
  ASSERT_NE(row, rows.end());
  ASSERT_FALSE(user_files().write(
      SAVE, R"({"ripple_speed": 1e300, "foam": "white", "nothing": 1, "glint": 0.25})"));
  EXPECT_EQ(load_saved(), (Dict{{"ripple_speed", double(row->greatest)}, {"glint", 0.25}}));
  for (const char* text : {"[]", "x", ""}) {
    ASSERT_FALSE(user_files().write(SAVE, text));
    EXPECT_TRUE(load_saved().empty()) << text;
  }
}

}  // namespace
}  // namespace kelbrin
