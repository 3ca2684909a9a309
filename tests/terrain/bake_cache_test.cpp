// What was computed once is read back, unless anything about it has changed or is broken.
#include "terrain/bake_cache.h"

#include <gtest/gtest.h>

#include "terrain/maps.h"

namespace kelbrin {
namespace {

using Entry = IsoV2BakeCache::Entry;

const Entry PICTURE{"test", 3, List{1, 2}};

Pixels sample() {
  Pixels picture(5, 4, {1, 2, 3, 0});
  picture.set(2, 1, {250, 0, 7, 128});
  return picture;
}

// The picture from the cache or anew, and whether it had to be built.
bool built(const IsoV2BakeCache& cache, const Entry& entry) {
  bool fresh = false;
  const Pixels picture = cache.image(entry, [&fresh] {
    fresh = true;
    return sample();
  });
  EXPECT_EQ(picture.at(2, 1), sample().at(2, 1));
  EXPECT_EQ(picture.at(0, 0), sample().at(0, 0)) << "numbers survive where nothing is opaque";
  return fresh;
}

TEST(BakeCache, keeps_until_anything_has_changed) {
  const TerrainRef ground = IsoV2Terrain::generated();
  const IsoV2BakeCache cache(*ground);
  EXPECT_TRUE(built(cache, PICTURE));
  EXPECT_FALSE(built(cache, PICTURE));
  EXPECT_TRUE(built(cache, {"test", 3, List{1, 3}})) << "made of something else";
  EXPECT_TRUE(built(cache, {"test", 3, List{}}));
  EXPECT_TRUE(built(cache, {"test", 3})) << "nothing is no empty list";

  const TerrainRef other = ground_of({{"rocks", List{List{20, 20, 1}}}});
  EXPECT_TRUE(built(IsoV2BakeCache(*other), PICTURE)) << "another map";
  const IsoV2Terrain raised(other->map.with_plateau({{11, 11}, {"XX", "XX"}}));
  EXPECT_TRUE(built(IsoV2BakeCache(raised), PICTURE)) << "other plateaus";
  EXPECT_FALSE(built(cache, PICTURE));
  EXPECT_TRUE(built(cache, {"test", 4, List{1, 2}})) << "another version";

  const IsoV2BakeCache none(*ground, "");
  EXPECT_TRUE(built(none, PICTURE));
  EXPECT_TRUE(none.cached_image(PICTURE).empty());
}

TEST(BakeCache, damaged_files_are_made_anew) {
  const IsoV2BakeCache cache(*IsoV2Terrain::generated());
  EXPECT_TRUE(built(cache, PICTURE));
  const Folder folder = user_files().inner(IsoV2BakeCache::LOCAL);
  const std::string name = cache.file_name(PICTURE), good = *folder.read(name);
  std::string noisy = good, longer = good + "more";
  noisy[good.size() / 2] ^= 0x10;
  for (const std::string& bad :
       {std::string(), good.substr(0, 20), good.substr(0, good.size() - 1), noisy, longer}) {
    ASSERT_FALSE(folder.write(name, bad));
    EXPECT_TRUE(built(cache, PICTURE)) << bad.size() << " of " << good.size();
    EXPECT_EQ(*folder.read(name), good);
  }
}

TEST(BakeCache, keeps_values_of_any_kind) {
  const IsoV2BakeCache cache(*IsoV2Terrain::generated());
  const Entry entry{"table"};
  int builds = 0;
  const Value made = Dict{{"list", List{1, 2.5, "three", nullptr}}, {"flag", true}};
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(cache.data(entry, [&] { return ++builds, made; }), made);
  }
  EXPECT_EQ(builds, 1);
  EXPECT_FALSE(cache.shipped_fresh(entry));
}

TEST(BakeCache, works_without_a_place_to_write) {
  const IsoV2BakeCache cache(*IsoV2Terrain::generated());
  set_file_roots(TEST_ASSETS, "/proc/none");
  EXPECT_TRUE(built(cache, PICTURE));
  EXPECT_TRUE(built(cache, PICTURE));
}

}  // namespace
}  // namespace kelbrin
