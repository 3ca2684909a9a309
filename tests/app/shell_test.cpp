// The shell's rules: pages and their protocol, the back action, changes of field that fail, and a
// splash that is left early.
#include "player.h"
#include "shell/exit_confirm.h"
#include "shell/page_window.h"

namespace kelbrin {
namespace {

class ShellTest : public Player {
 protected:
  void SetUp() override {
    Player::SetUp();
    open(360, 640);
    ASSERT_TRUE(until([this] { return splash() && splash()->ready_to_start(); }));
  }
  // Without the look of the splash.
  void begin() {
    splash()->enter_game();
    frames(60);
    ASSERT_TRUE(scene()->as<GameShell>());
  }
  void back() {
    press(Key::ESCAPE);
    frames(20);
  }
};

// A page with a view inside, a hint, and a wish to open another page.
class LetterPage : public Page {
 public:
  static inline std::string seen_params;
  Text info_text() const override { return "Letters are kept for a week."; }
  bool go_back() override { return std::exchange(letter_open, false); }
  bool letter_open = false;

 protected:
  void on_ready() override {
    seen_params = std::string(section_id) + " " + std::to_string(params.whole("id"));
    letter_open = params.has("id");
    title_changed("Letter 7");
    if (params.view("tab") == "forward") page_requested("screen.settings", {});
  }
};

TEST_F(ShellTest, back_closes_what_was_opened_last) {
  scenes().add("screens/mail", {[] { return std::make_unique<LetterPage>(); }});
  begin();
  hud().open_page("screen.mail", {{"id", 7}});
  frames(20);
  EXPECT_EQ(LetterPage::seen_params, "screen.mail 7");
  EXPECT_EQ(seen("Title")->as<Label>()->text().value(), "Letter 7");
  tap("Info");
  ASSERT_TRUE(seen("HintText"));
  back();
  EXPECT_FALSE(seen("HintText"));
  auto* page = hud().pages().page()->as<LetterPage>();
  EXPECT_TRUE(page->letter_open);
  back();
  EXPECT_FALSE(page->letter_open);
  EXPECT_TRUE(hud().is_overlay_open());
  back();
  EXPECT_FALSE(hud().is_overlay_open());
  EXPECT_EQ(hud().pages().page(), nullptr);
  back();
  EXPECT_TRUE(seen("Quit"));
  back();
  EXPECT_FALSE(seen("Quit"));
  // Two sources in one frame are one action.
  tree().back_requested();
  tree().back_requested();
  frames(20);
  EXPECT_TRUE(seen("Quit"));
}

TEST_F(ShellTest, page_may_replace_itself_while_it_opens) {
  scenes().add("screens/mail", {[] { return std::make_unique<LetterPage>(); }});
  begin();
  hud().open_page("screen.mail", {{"tab", "forward"}});
  frames(20);
  EXPECT_EQ(hud().pages().screen(), PageName("screen.settings"));
  EXPECT_EQ(seen("Title")->as<Label>()->text().value(), "Settings");
  EXPECT_FALSE(seen("Info"));
}

TEST_F(ShellTest, field_that_cannot_be_built_leaves_the_old_one_and_can_be_tried_again) {
  begin();
  auto& camera = shell().field()->as<IsoV2BaseMap>()->camera();
  camera.nudge_to({camera.position().x + 300, camera.position().y}, 0);
  const Vec2 place = camera.position();
  const Scene world = *scenes().find(WorldView::SCENE);
  scenes().add(std::string(WorldView::SCENE), {[] { return nullptr; }});

  tap("FieldToggle");
  ASSERT_TRUE(until([this] { return !shell().switching(); }));
  EXPECT_EQ(shell().field_id(), HudChrome::MODE_BASE);
  EXPECT_EQ(hud().field_mode(), HudChrome::MODE_BASE);
  EXPECT_EQ(shell().field_child_count(), 1u);
  EXPECT_NEAR(shell().field()->as<IsoV2BaseMap>()->camera().position().x, place.x, 0.01);

  scenes().add(std::string(WorldView::SCENE), world);
  tap("Retry");
  ASSERT_TRUE(until([this] { return !shell().switching(); }));
  EXPECT_EQ(hud().field_mode(), HudChrome::MODE_WORLD);
  EXPECT_FALSE(seen("Retry"));
}

TEST_F(ShellTest, resource_panel_stays_inside_every_view) {
  begin();
  constexpr Vec2 VIEWS[] = {{720, 1560}, {720, 960}, {960, 720}, {1080, 720}, {1560, 720}};
  for (const char* language : {"en", "ru"}) {
    lang().set_locale(language);
    for (Vec2 view : VIEWS) {
      tree().view(view, 1);
      frames(1);
      tap("gold");
      frames(2);
      Control* close = seen("Close");
      ASSERT_TRUE(close) << language << ' ' << view.x;
      const Rect all{0, 0, view.x, view.y};
      EXPECT_TRUE(all.encloses(close->view_rect())) << language << ' ' << view.x;
      EXPECT_TRUE(all.encloses(seen("Collect")->view_rect())) << language << ' ' << view.x;
      back();
    }
  }
}

TEST_F(ShellTest, requests_during_a_change_of_field_are_dropped) {
  begin();
  shell().switch_field(std::string(HudChrome::MODE_WORLD));
  shell().reopen_field();
  shell().switch_field("field.nowhere");
  back();
  ASSERT_TRUE(until([this] { return !shell().switching(); }));
  EXPECT_EQ(shell().field_id(), HudChrome::MODE_WORLD);
  EXPECT_FALSE(seen("Quit"));
  shell().switch_field("field.nowhere");
  EXPECT_FALSE(shell().switching());
}

TEST_F(ShellTest, next_shell_starts_where_it_is_told_once) {
  begin();
  GameShell::start_field = HudChrome::MODE_WORLD;
  GameShell::start_page = "screen.arena";
  tree().stage().change(GameShell::SCENE);
  frames(20);
  EXPECT_EQ(shell().field_id(), HudChrome::MODE_WORLD);
  EXPECT_EQ(hud().pages().screen(), PageName("screen.arena"));
  tree().stage().change(GameShell::SCENE);
  frames(20);
  EXPECT_EQ(shell().field_id(), HudChrome::MODE_BASE);
  EXPECT_FALSE(hud().is_overlay_open());
}

// A duel that was agreed on before a restart begins while Start is still there.
TEST_F(ShellTest, splash_left_early_takes_its_shell_along) {
  ASSERT_TRUE(root().child("GameShell"));
  scenes().add("test/duel", {[] { return std::make_unique<Element>(); }});
  tree().stage().change("test/duel");
  frames(3);
  EXPECT_FALSE(root().child("GameShell"));
}

TEST_F(ShellTest, start_does_nothing_behind_the_question_to_leave) {
  press(Key::ESCAPE);
  frames(20);
  ASSERT_TRUE(seen("Quit"));
  splash()->enter_game();
  EXPECT_TRUE(splash());
  tap("Cancel");
  frames(20);
  EXPECT_FALSE(seen("Quit"));
  tap("Start");
  frames(60);
  EXPECT_TRUE(scene()->as<GameShell>());
}

}  // namespace
}  // namespace kelbrin
