// The research tree.
#include "game/catalogue/research.h"

#include "game/rules/research_rules.h"
#include "page_test.h"

namespace kelbrin {
namespace {

class ResearchTest : public PageTest {
 protected:
  void SetUp() override {
    PageTest::SetUp();
    Features::reveal_all(true);
    set_lab(4);
    set_levels({});
  }
  void set_lab(int64_t level) { state.own_dict("slots").own_dict("lab").set("level", level); }
  void set_levels(const View<>& levels) {
    state.set("research", Dict{{"levels", levels}, {"active", Dict()}});
  }
  void choose(const ResearchNode& node) {
    for (Label* one : window->all_below<Label>()) {
      if (one->text() == Text(node.name) && one->above<Button>()) {
        return press_control(one->above<Button>());
      }
    }
    FAIL() << node.id;
  }
};

const ResearchNode& node_of_row(int row) {
  return *std::ranges::find(Research::in_branch("growth"), row, &ResearchNode::row);
}

TEST_F(ResearchTest, pictures) {
  const ResearchNode &first = node_of_row(0), &second = node_of_row(1);
  set_lab(9);
  set_levels({{first.id, first.max}, {second.id, 2}});
  save("research", "screen.research");
  save("research_price", "screen.research", {}, [this] { choose(node_of_row(1)); });
  set_lab(0);
  save("research_unbuilt", "screen.research");
}

TEST_F(ResearchTest, starts_what_is_chosen_and_only_one) {
  open("screen.research");
  const ResearchNode& node = node_of_row(0);
  choose(node);
  press("Research");
  EXPECT_EQ(ResearchRules::active(game().core).text("node"), node.id);
  EXPECT_TRUE(reads("In progress: " + tr(node.name) + " → Lv. 1"));
  EXPECT_TRUE(reads("The center is busy"));
  EXPECT_TRUE(button("Research")->disabled());
  press("Speed up");
  EXPECT_EQ(asked_with.text("timer"), "research");
}

TEST_F(ResearchTest, speeding_up_leads_back_to_the_tree) {
  open("screen.research");
  game().act("research", {{"node", node_of_row(0).id}});
  frames();
  press(tr(Research::branch_name("war")));
  press("Speed up");
  window->open("screen.speedup", asked_with);
  ASSERT_TRUE(game().act("finish_diamonds", {{"timer", "research"}}).ok());
  frames(60);
  ASSERT_EQ(asked_page, "screen.research");
  window->open("screen.research", asked_with);
  frames();
  EXPECT_TRUE(
      reads(tr(std::ranges::find(Research::in_branch("war"), 0, &ResearchNode::row)->name)));
}

TEST_F(ResearchTest, tells_what_a_locked_row_needs) {
  open("screen.research");
  choose(node_of_row(1));
  EXPECT_TRUE(reads("Requires Research Center Lv. 5"));
  set_lab(5);
  open("screen.research");
  choose(node_of_row(1));
  EXPECT_TRUE(reads("Research a node in the row above to Lv. 3"));
  EXPECT_TRUE(button("Research")->disabled());

  const ResearchNode& done = node_of_row(0);
  set_levels({{done.id, done.max}});
  open("screen.research");
  choose(done);
  EXPECT_TRUE(reads("Fully researched."));
  EXPECT_FALSE(button("Research"));
}

TEST_F(ResearchTest, leads_to_the_missing_center) {
  set_lab(0);
  open("screen.research");
  press("Go there");
  EXPECT_EQ(asked_place, "lab");
}

}  // namespace
}  // namespace kelbrin
