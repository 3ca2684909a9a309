// The plateau showcase: a layout of its own.
#include "dev_app.h"
#include "devtools/map_point.h"
#include "devtools/plateau_showcase.h"

namespace kelbrin {
namespace {

TEST_F(DevApp, the_showcase_stands_on_plateaus_of_its_own) {
  field->free();
  frames();
  auto* showcase = root().add<PlateauShowcase>();
  frames(5);
  const IsoV2GridPlateau& plateau = showcase->scenery()->terrain->plateau;
  EXPECT_EQ(plateau.tiers().size(), 1u);
  EXPECT_EQ(plateau.tier(1)->ends().size(), 18u);
  showcase->camera().zoom_min = 0;
  showcase->camera().set_zoom(0.22);
  save("showcase");
  showcase->camera().set_zoom(0.8);
  save("showcase_near");
}

// The sheet's tabs for maps, on land that has cliffs.
TEST_F(DevApp, a_cliff_is_picked_and_all_its_variants_are_shifted) {
  field->free();
  auto* world = root().add<IsoWorld>();
  frames(5);
  const auto& things = world->scenery()->objects;
  const auto cliff = std::ranges::find_if(things, [](const IsoObject& thing) {
    return thing.is_edge() && thing.texture && !thing.away;
  });
  ASSERT_NE(cliff, things.end());
  DevSheet& sheet = open_sheet("item");
  world->camera().nudge_to(MapPoint::frame_of(*cliff).centre() + Vec2{0, 150}, 0);
  const Rect frame = MapPoint::frame_of(*cliff);
  sheet.items().pick(frame.centre());
  save("cliff");
  EXPECT_TRUE(sheet.items().last_point().has("height"));
  EXPECT_TRUE(sheet.items().last_point().has("water"));
  press("Весь вид");
  sheet.items().set_shift(&Vec2::x, 12);
  const std::string key = IsoV2Tune::kind_key(sheet.items().chosen(), "edge");
  EXPECT_EQ(IsoV2Tune::shift_of("kind:" + key), (Vec2{12, 0}));
  sheet.select_tab("view");
  press("Кубики");
  frames(3);
  save("cubes");
  press("Graphics");
}

}  // namespace
}  // namespace kelbrin
