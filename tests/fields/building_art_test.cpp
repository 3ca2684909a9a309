// The packaged pictures of buildings fit the table of buildings.
#include "fields/building_art.h"

#include <gtest/gtest.h>

#include "core/files.h"
#include "core/projection.h"
#include "draw/pixels.h"
#include "game/catalogue/buildings.h"

namespace kelbrin {
namespace {

// A picture stands with its anchor on the north corner and covers exactly the ground below it.
void expect_covers(const std::string& key, int tier, int width, int height) {
  const auto entry = BuildingArt::manifest().find(key);
  ASSERT_NE(entry, BuildingArt::manifest().end()) << key;
  ASSERT_LT(tier, int(entry->second.tiers.size())) << key;
  const BuildingArt::Tier& art = entry->second.tiers[tier];
  const auto picture = Pixels::load(std::string(BuildingArt::DIR) + art.file, packaged_files());
  ASSERT_TRUE(picture) << key << " " << tier;
  const Vec2 east = IsoV2Math::project({double(width), 0}) * (1 / BuildingArt::SCALE),
             west = IsoV2Math::project({0, double(height)}) * (1 / BuildingArt::SCALE);
  EXPECT_NEAR(art.anchor.x, -west.x, 1) << key << " " << tier;
  EXPECT_NEAR(picture->width() - art.anchor.x, east.x, 1) << key << " " << tier;
  EXPECT_NEAR(picture->height() - art.anchor.y, east.y + west.y, 1) << key << " " << tier;
}

TEST(BuildingArtTest, every_kind_has_a_picture_of_its_size_for_each_tier) {
  for (const BuildingType& type : Buildings::TYPES) {
    for (int tier = 0; tier < int(Buildings::TIER_FROM.size()); ++tier)
      expect_covers(std::string(type.id), tier, type.width, type.height);
    const int side = std::max(type.width, type.height);
    expect_covers("site_" + std::to_string(side), 0, side, side);
  }
}

TEST(BuildingArtTest, every_part_and_place_is_there) {
  for (const auto& [key, entry] : BuildingArt::manifest()) {
    for (const auto* parts : {&entry.parts, &entry.foreign}) {
      for (const BuildingArt::Part& part : *parts)
        EXPECT_TRUE(packaged_files().exists(std::string(BuildingArt::DIR) + part.file))
            << part.file;
    }
  }
}

}  // namespace
}  // namespace kelbrin
