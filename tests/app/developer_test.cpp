// The developer sheet in the whole game: from its badge on a field to the other scenes and back.
#include "content/tanks.h"
#include "devtools/dev_sheet.h"
#include "devtools/devtools.h"
#include "devtools/plateau_showcase.h"
#include "duel/duel_balance.h"
#include "engine/scroll_area.h"
#include "fields/tune.h"
#include "kit/dev_mode.h"
#include "player.h"
#include "shell/toast.h"

namespace kelbrin {
namespace {

// The tools are tried out in release builds too.
class DeveloperTest : public Player {
 protected:
  void SetUp() override {
    IsoV2Tune::enabled = true;
    Player::SetUp();
    add_devtools();
  }
  void TearDown() override {
    DuelBalance::apply({});
    GameShell::base_v3 = true;
    DevMode::sheet = {};
    IsoV2Tune::enabled = DEBUG_BUILD;
  }
  void press_text(std::string_view text) {
    for (Button* button : root().all_below<Button>()) {
      if (!button->seen() || button->text().value() != text) continue;
      if (auto* area = button->above<ScrollArea>()) area->show(*button), frames(2);
      return press_on(button);
    }
    FAIL() << text;
  }
  bool reaches(std::string_view path) {
    return until([&] { return tree().stage().path() == path && !tree().stage().changing(); });
  }
};

TEST_F(DeveloperTest, badges_open_the_sheet_and_it_leads_to_the_other_scenes) {
  open_game(720, 1280);
  save("devtools_badge");
  tap("Developer");
  ASSERT_TRUE(DevSheet::open());
  game().act("dev_rally");
  frames(1);
  const Layer *sheet = DevSheet::open(), *toast = hud().all_below<Toast>().front();
  EXPECT_LT(std::ranges::find(tree().layers(), sheet), std::ranges::find(tree().layers(), toast))
      << "refusals are read above it";
  tap("go");
  press_text("Карта базы: v3 (нарисованная) — вернуться на v2");
  ASSERT_TRUE(until([this] { return !shell().switching(); }));
  EXPECT_TRUE(shell().field()->as<IsoWorld>());
  EXPECT_TRUE(DevSheet::open()) << "stays while fields change";
  press_text("Витрина плато: все формы и въезды");
  ASSERT_TRUE(reaches(PlateauShowcase::SCENE));
  EXPECT_FALSE(DevSheet::open());
  tap("Back");
  ASSERT_TRUE(reaches(GameShell::SCENE));
  frames(90);
  tap("Developer");
  press_text("Пробный бой без сервера (мишень)");
  ASSERT_TRUE(reaches(Net::DUEL_SCENE));
  frames(180);
  press_text("DEV");
  ASSERT_TRUE(DevSheet::open());
  tap("item");
  save("devtools_duel");
  tap("DevClose");
  EXPECT_FALSE(DevSheet::open());
}

// Servers take developers' numbers in debug builds only, and from nobody but an admin.
TEST_F(DeveloperTest, an_admin_tunes_the_duels_of_the_server) {
  if (!DEBUG_BUILD) GTEST_SKIP();
  start_server();
  open(720, 1280);
  sign_up("Chief");
  ASSERT_TRUE(until([this] { return net().connected() && scene()->as<GameShell>(); }));
  const auto numbers = [] { return game().core.section<World>("world").dict("balance"); };
  const std::string tank = Tanks::kinds().front().id;
  frames(60);
  tap("Developer");
  ASSERT_TRUE(DevSheet::open());
  DevSheet::open()->select_tab("balance");
  frames(3);
  DuelBalance::set_value("tanks", tank, "hp", 222);
  press_text("Применить на сервере");
  ASSERT_TRUE(until([&] { return !numbers().empty(); }));
  ASSERT_TRUE(until([this] { return shows("сервер: отличий от кода 1"); }));
  save("devtools_balance_sent");
  EXPECT_EQ(numbers(), (Dict{{"tanks", Dict{{tank, Dict{{"hp", 222}}}}}}));
  tap("DevClose");
  DuelBalance::apply({});

  net().duels.arena_find();
  ASSERT_TRUE(until([] { return net().duels.duel.has("balance"); }));
  EXPECT_EQ(DuelBalance::value("tanks", tank, "hp"), 222);
}

}  // namespace
}  // namespace kelbrin
