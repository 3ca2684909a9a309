// What was computed once is read back, unless anything about it has changed or is broken.
#include "terrain/bake_cache.h"

#include <gtest/gtest.h>

#include "terrain/grid_plateau.h"
#include "terrain/maps.h"

namespace kelbrin {
namespace {

using IsoV2BakeCache::Entry;

const Entry PICTURE{"test", 3, List{1, 2}};

Pixels sample() {
  Pixels picture(5, 4, {1, 2, 3, 0});
  picture.set(2, 1, {250, 0, 7, 128});
  return picture;
}

// The picture from the cache or anew, and whether it had to be built.
bool built(const Entry& entry) {
  bool fresh = false;
  const Pixels picture = IsoV2BakeCache::image(entry, [&fresh] {
    fresh = true;
    return sample();
  });
  EXPECT_EQ(picture.at(2, 1), sample().at(2, 1));
  EXPECT_EQ(picture.at(0, 0), sample().at(0, 0)) << "numbers survive where nothing is opaque";
  return fresh;
}

TEST(BakeCache, keeps_until_anything_has_changed) {
  EXPECT_TRUE(built(PICTURE));
  EXPECT_FALSE(built(PICTURE));
  EXPECT_TRUE(built({"test", 3, List{1, 3}})) << "made of something else";
  EXPECT_TRUE(built({"test", 3, List{}}));
  EXPECT_TRUE(built({"test", 3})) << "nothing is no empty list";

  {
    const OwnMap map({{"rocks", List{List{20, 20, 1}}}});
    EXPECT_TRUE(built(PICTURE)) << "another map";
    IsoV2GridPlateau::use({{11, 11}, {"XX", "XX"}});
    EXPECT_TRUE(built(PICTURE)) << "other plateaus";
  }
  EXPECT_FALSE(built(PICTURE));
  EXPECT_TRUE(built({"test", 4, List{1, 2}})) << "another version";

  IsoV2BakeCache::enabled = false;
  EXPECT_TRUE(built(PICTURE));
  EXPECT_TRUE(IsoV2BakeCache::cached_image(PICTURE).empty());
  IsoV2BakeCache::enabled = true;
}

TEST(BakeCache, damaged_files_are_made_anew) {
  EXPECT_TRUE(built(PICTURE));
  const Folder cache = user_files().inner(IsoV2BakeCache::LOCAL);
  const std::string name = IsoV2BakeCache::file_name(PICTURE), good = *cache.read(name);
  std::string noisy = good, longer = good + "more";
  noisy[good.size() / 2] ^= 0x10;
  for (const std::string& bad :
       {std::string(), good.substr(0, 20), good.substr(0, good.size() - 1), noisy, longer}) {
    ASSERT_FALSE(cache.write(name, bad));
    EXPECT_TRUE(built(PICTURE)) << bad.size() << " of " << good.size();
    EXPECT_EQ(*cache.read(name), good);
  }
}

TEST(BakeCache, keeps_values_of_any_kind) {
  const Entry entry{"table"};
  int builds = 0;
  const Value made = Dict{{"list", List{1, 2.5, "three", nullptr}}, {"flag", true}};
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(IsoV2BakeCache::data(entry, [&] { return ++builds, made; }), made);
  }
  EXPECT_EQ(builds, 1);
  EXPECT_FALSE(IsoV2BakeCache::shipped_fresh(entry));
}

TEST(BakeCache, works_without_a_place_to_write) {
  set_file_roots(TEST_ASSETS, "/proc/none");
  EXPECT_TRUE(built(PICTURE));
  EXPECT_TRUE(built(PICTURE));
}

}  // namespace
}  // namespace kelbrin
