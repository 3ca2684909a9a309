// Things made of blocks: what they touch, and what they stand before.
#include "terrain/volume.h"

#include <gtest/gtest.h>

namespace kelbrin {
namespace {

TEST(Volume, blocks_touch_and_cover) {
  const IsoV2Volume volume = IsoV2Volume::from_data(
      {{"id", "gate"},
       {"size", List{3, 1, 4}},
       {"anchor", List{1, 0}},
       {"parts", List{Dict{{"cells", List{List{4, 4, 0, 3}}}, {"file", "left.png"}},
                      Dict{{"cells", List{List{6, 4, 2, 3}}}}}}});
  EXPECT_EQ(volume.id, "gate");
  ASSERT_EQ(volume.parts.size(), 2u);
  EXPECT_EQ(volume.parts[0].more, (Dict{{"file", "left.png"}}));
  EXPECT_TRUE(volume.hits({4.5, 4.5, 1, 1}, 1));
  EXPECT_FALSE(volume.hits({6.2, 4.2, 0.5, 0.5}, 2)) << "one can pass below";
  EXPECT_FALSE(volume.hits({5, 4, 1, 1}, 9)) << "sides that touch";

  const IsoV2Volume::Part& post = volume.parts[0];
  EXPECT_TRUE(IsoV2Volume::part_covers(post, {2, 4, 1, 1})) << "behind it";
  EXPECT_FALSE(IsoV2Volume::part_covers(post, {6, 4, 1, 1})) << "in front of it";
}

}  // namespace
}  // namespace kelbrin
