// The duel tanks and their cards.
#include "content/tanks.h"
#include "game/rules/march_rules.h"
#include "page_test.h"
#include "pages/tank_stats.h"

namespace kelbrin {
namespace {

class VehiclesPages : public PageTest {};

TEST_F(VehiclesPages, pictures) {
  for (const TankKind& tank : Tanks::kinds()) {
    save("vehicles_" + tank.id, "screen.tech", {{"tank", tank.id}});
  }
}

TEST_F(VehiclesPages, the_arena_tank_is_chosen_and_shown_first) {
  ASSERT_GT(Tanks::kinds().size(), 1u);
  const TankKind& second = Tanks::kinds()[1];
  open("screen.tech", {{"tank", "no such"}});
  EXPECT_TRUE(button("Selected for arena")->disabled());
  press(second.name.shown());
  EXPECT_TRUE(reads(second.about.shown()));
  press("Select for arena");
  EXPECT_EQ(game().profile().text("arena_tank"), second.id);
  EXPECT_TRUE(button("Selected for arena"));
  state.own_dict("profile").set("arena_tank", second.id);
  open("screen.tech");
  EXPECT_TRUE(reads(second.about.shown()));
}

// Who compares the tanks' march bonuses does not want to choose them again and again.
TEST_F(VehiclesPages, the_chosen_section_holds_for_all_tanks) {
  const TankKind& first = Tanks::kinds()[0];
  const double now = state.num("clock");
  state.set("marches", List{Dict{{"id", 1},
                                 {"kind", "field"},
                                 {"tank", first.id},
                                 {"phase", "go"},
                                 {"depart", now},
                                 {"arrive", now + 900},
                                 {"travel", 900}}});
  open("screen.tech", {{"tank", first.id}});
  EXPECT_TRUE(reads(TankStats::weapon(first.id, 1).more));
  press("Expedition");
  EXPECT_FALSE(reads(TankStats::weapon(first.id, 1).more));
  EXPECT_TRUE(reads("On a march now."));
  press(Tanks::kinds()[1].name.shown());
  EXPECT_FALSE(reads(TankStats::weapon(Tanks::kinds()[1].id, 1).more));
  press("Arena");
  EXPECT_TRUE(reads(TankStats::weapon(Tanks::kinds()[1].id, 1).more));
}

}  // namespace
}  // namespace kelbrin
