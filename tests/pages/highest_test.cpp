// Pages of a player who has reached the highest level of everything: none asks for more of it.
#include "game/catalogue/heroes.h"
#include "game/catalogue/research.h"
#include "game/catalogue/shop.h"
#include "game/rules/alliance_rules.h"
#include "page_test.h"

namespace kelbrin {
namespace {

TEST_F(PageTest, the_highest_level_has_no_next_one) {
  Features::reveal_all(true);
  state.own_dict("profile").set("vip_points", 2 * Shop::VIP_POINTS.back());
  Dict tech, levels;
  for (const AllianceRules::Tech& row : AllianceRules::TECH) {
    tech.set(row.id, Dict{{"level", row.max}});
  }
  for (const ResearchNode& node : Research::NODES) levels.set(node.id, node.max);
  state.own_dict("guild").set("tech", tech);
  state.set("research", Dict{{"levels", levels}});
  state.own_dict("heroes").set(
      "grach", Dict{{"level", Heroes::level_cap(Heroes::MAX_STARS)}, {"stars", Heroes::MAX_STARS}});

  struct {
    const char* picture;
    PageName page;
    const char *view, *done, *unwanted;
  } const PAGES[] = {
      {"vip", "screen.store", "vip", "Your perks", "→"},
      {"rewards", "screen.rewards", "", "VIP 12", "VIP points"},
      {"tech", "screen.alliance", "tech", "Fully researched.", " / "},
      {"research", "screen.research", "", "Fully researched.", "→"},
  };
  for (const auto& [picture, page, view, done, unwanted] : PAGES) {
    save(std::string("highest_") + picture, page, {{"tab", view}});
    open(page, {{"tab", view}});
    EXPECT_TRUE(reads(done)) << picture;
    EXPECT_FALSE(reads(unwanted)) << picture;
  }
  const auto hero = [this] { press_row(Heroes::name_of("grach")); };
  save("highest_hero", "screen.heroes", {}, hero);
  open("screen.heroes");
  hero();
  EXPECT_TRUE(reads("Max level"));
  EXPECT_FALSE(reads("needs the next star"));
  // Nothing to donate to, nothing to tell of.
  save("highest_alliance", "screen.alliance");
}

}  // namespace
}  // namespace kelbrin
