// Training troops and healing them.
#include "game/catalogue/troops.h"

#include "game/rules/army_rules.h"
#include "kit/amount_row.h"
#include "page_test.h"
#include "pages/unit_view_3d.h"

namespace kelbrin {
namespace {

class TroopsTest : public PageTest {
 protected:
  void set_level(std::string_view slot, int64_t level) {
    state.own_dict("slots").own_dict(slot).set("level", level);
  }
  AmountRow* amount() { return window->all_below<AmountRow>().at(0); }
  void set_job(std::string_view building, std::string_view troop, double left) {
    const double now = state.num("clock");
    state.own_dict("training")
        .set(building, Dict{{"troop", troop},
                            {"count", 60},
                            {"start", now - 100},
                            {"end", now + left},
                            {"total", 100 + left}});
  }
};

TEST_F(TroopsTest, pictures) {
  save("troops_infantry", "screen.troops", {{"tab", "inf"}});
  save("troops_tanks", "screen.troops", {{"tab", "tank"}});
  save("troops_hospital_empty", "screen.troops", {{"tab", "hospital"}});
  set_job("artillery", "art_3", 900);
  save("troops_training", "screen.troops", {{"tab", "art"}});
  state.set("wounded", Dict{{"inf_4", 120}, {"tank_4", 33}, {"art_2", 5}});
  save("troops_hospital", "screen.troops", {{"tab", "hospital"}});
  set_level("factory", 0);
  set_level("hospital", 0);
  save("troops_unbuilt", "screen.troops", {{"tab", "tank"}});
  save("troops_hospital_unbuilt", "screen.troops", {{"tab", "hospital"}});
}

TEST_F(TroopsTest, opens_on_the_highest_tier_and_trains_what_is_chosen) {
  open("screen.troops", {{"cls", "inf"}});
  EXPECT_TRUE(reads("IV · " + Troops::name_of("inf_4")));
  EXPECT_EQ(amount()->amount(), 130) << "a full batch";
  amount()->slider()->set_value(15);
  game().changed(std::string(ChangeTopic::RES));
  frames();
  EXPECT_EQ(amount()->amount(), 15) << "stays when the page is built anew";

  press_control(window->find<Button>("inf_2"));
  EXPECT_TRUE(reads("II · " + Troops::name_of("inf_2")));
  press("Train");
  const View<Job> job = ArmyRules::training(game().core, "barracks");
  EXPECT_EQ(job.text("troop"), "inf_2");
  EXPECT_EQ(job.whole("count"), 15);
  EXPECT_TRUE(button("Train")->disabled());
  press("Speed up");
  EXPECT_EQ(asked_with.text("timer"), "train:barracks");

  press_control(window->find<Button>("inf_9"));
  EXPECT_TRUE(reads("Unlocks at level 25"));
  EXPECT_FALSE(button("Train"));
}

TEST_F(TroopsTest, tank_turns_by_itself_and_by_a_drag) {
  open("screen.troops", {{"tab", "tank"}});
  const auto model = [this] { return window->all_below<ModelPicture>().at(0); };
  const double first = model()->turn();
  frames(60);
  EXPECT_NEAR(model()->turn(), first + UnitView3D::SPIN, 0.02);

  const Vec2 at = model()->view_rect().centre();
  Input& input = app->tree().input();
  input.button(at, true);
  for (int way = 20; way <= 100; way += 20) input.motion(at + Vec2{double(way), 0}), frames(1);
  input.button(at + Vec2{100, 0}, false);
  frames(1);
  const double turned = model()->turn();
  EXPECT_NEAR(turned, first + UnitView3D::SPIN + 100 * UnitView3D::DRAG, 0.05);
  game().changed(std::string(ChangeTopic::RES));
  frames(int(UnitView3D::IDLE * 60) - 10);
  EXPECT_EQ(model()->turn(), turned) << "stands still for a while, also when the page is filled";
  frames(60);
  EXPECT_GT(model()->turn(), turned);
}

TEST_F(TroopsTest, hospital_heals_and_counts_on_its_tab) {
  state.set("wounded", Dict{{"inf_4", 120}});
  open("screen.troops", {{"tab", "hospital"}});
  EXPECT_TRUE(reads("Wounded 120 of 3 300"));
  press("Heal all");
  EXPECT_EQ(ArmyRules::wounded_total(game().core), 0);
  EXPECT_TRUE(reads("Healing"));
  press("Speed up");
  EXPECT_EQ(asked_with.text("timer"), "heal");

  window->open("screen.speedup", asked_with);
  ASSERT_TRUE(game().act("finish_diamonds", {{"timer", "heal"}}).ok());
  frames(60);
  EXPECT_EQ(asked_page, "screen.troops") << "to train or heal the next ones";
  EXPECT_EQ(asked_with.text("tab"), "hospital");
}

TEST_F(TroopsTest, leads_to_what_is_not_built) {
  set_level("factory", 0);
  open("screen.troops", {{"tab", "tank"}});
  EXPECT_TRUE(reads("Building not built yet."));
  press("Go there");
  EXPECT_EQ(asked_place, "factory");
  open("screen.troops", {{"tab", "no such tab"}});
  EXPECT_TRUE(reads("At home: 2 400"));
}

}  // namespace
}  // namespace kelbrin
