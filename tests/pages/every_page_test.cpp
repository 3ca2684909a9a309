// What holds for every page.
#include "engine/scenes.h"
#include "page_test.h"
#include "shell/hud_screens.h"

namespace kelbrin {
namespace {

class EveryPage : public PageTest {
 protected:
  void open_all() {
    for (const HudScreen& screen : HUD_SCREENS) {
      if (!scenes().exists(screen.scene)) continue;
      SCOPED_TRACE(screen.id);
      window->open(std::string(screen.id), {{"id", -5}, {"tab", 3}, {"site", "nowhere"}});
      frames(3);
      game().changed(std::string(ChangeTopic::ALL));
      frames(3);
      EXPECT_TRUE(window->page());
    }
  }
};

// Old saves lack sections, damaged ones hold something else there.
TEST_F(EveryPage, opens_over_a_state_with_missing_or_absurd_sections) {
  Features::reveal_all(true);
  const Dict whole = state.deep_copy();
  for (const Value& absurd : {Value(), Value(-7), Value("?"), Value(List{1, "x", List()}),
                              Value(Dict{{"hq", 1}, {"gold", "much"}, {"?", Dict()}})}) {
    Dict damaged;
    for (const auto& [key, value] : whole) {
      const bool kept = key == "clock" || key == "v";
      if (kept || !absurd.is_nothing()) damaged.set(key, kept ? value : absurd);
    }
    game().load_state(damaged.deep_copy());
    open_all();
  }
}

}  // namespace
}  // namespace kelbrin
