// What newcomers are told when they meet something for the first time. Pictures: hint_*.png.
#include "game/catalogue/tips.h"
#include "game/commands.h"
#include "game/dev_states.h"
#include "player.h"
#include "shell/page_window.h"

namespace kelbrin {
namespace {

class Hints : public Player {
 protected:
  void SetUp() override {
    Player::SetUp();
    HudChrome::hints = true;
    open_game();
  }
  void TearDown() override { HudChrome::hints = false; }

  std::string title() {
    frames(60);
    Control* card = seen("HintCard");
    return card ? std::string(card->all_below<Label>()[0]->text().shown()) : "";
  }
};

TEST_F(Hints, are_read_one_by_one_and_once) {
  game().load_state(GameCommands::new_state());
  EXPECT_EQ(title(), "Ore Plant");
  const View<> unread = game().core.state.deep_copy();
  hud().show_hint("hq");
  hud().show_hint("hq");
  hud().show_hint("no such");
  tap("CardAction");
  EXPECT_EQ(title(), "HQ");
  press(Key::ESCAPE);
  EXPECT_EQ(title(), "");

  // A server that has not heard of it yet sends the state of before.
  game().load_state(unread);
  EXPECT_EQ(title(), "");

  // On a page only what explains the page.
  hud().open_page("screen.troops");
  hud().show_hint("steel");
  EXPECT_EQ(title(), "Troops");
  tap("CardAction");
  EXPECT_EQ(title(), "");
  hud().close_overlay();
  EXPECT_EQ(title(), "Steel Mill");
  tap("CardAction");
  hud().open_page("screen.troops");
  EXPECT_EQ(title(), "");
}

// Each card once, the languages and the shapes of the view in turn.
TEST_F(Hints, pictures) {
  constexpr Vec2 VIEWS[] = {{720, 1280}, {1280, 720}, {960, 720}, {720, 960}};
  game().load_state(DevStates::mid_game());
  int number = 0;
  for (const Tip& tip : Tips::CARDS) {
    if (tip.id.starts_with("page:")) continue;
    const Vec2 view = VIEWS[number / 2 % std::size(VIEWS)];
    lang().set_locale(number++ % 2 ? "ru" : "en");
    program->app().resize(int(view.x), int(view.y));
    tree().view_resized();
    hud().show_hint(tip.id);
    EXPECT_EQ(title(), messages().text(tip.title)) << tip.id;
    save("hint_" + std::string(tip.id));
    tap("CardAction");
  }
}

}  // namespace
}  // namespace kelbrin
