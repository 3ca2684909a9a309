// What happens at the wrong moment of a start.
#include "content/content_host.h"
#include "content/modules.h"
#include "player.h"

namespace kelbrin {
namespace {

class StartTest : public Player {};

TEST_F(StartTest, who_needs_a_newer_game_reads_so_once) {
  constexpr std::string_view NEWER = "A new game version is out — update to unlock everything new";
  constexpr int LONG = 900;  // frames
  ContentHost host;
  Modules::rescan();
  for (const auto& [key, hash] : Modules::builtin_hashes())
    host.list.set(key, Dict{{"hash", hash}});
  host.publish("events/newer", "v1", {{"module.json", "{}"}}, 4);
  set_command_line(CommandLine({"--save=" + home + "/save.json", "--modules-host=" + host.url}));
  open(360, 640);
  ASSERT_TRUE(until([&] {
    host.poll();
    return splash() && splash()->ready_to_start();
  }));
  frames(LONG);  // he looks at the picture
  splash()->enter_game();
  ASSERT_TRUE(until([&] { return shows(NEWER); }));
  hud().open_page("screen.mail");
  frames(LONG);
  EXPECT_FALSE(shows(NEWER));
  hud().close_overlay();
  ASSERT_TRUE(until([&] { return shows(NEWER); }));
  frames(LONG);
  for (int i = 0; i < LONG; ++i, frames(1)) ASSERT_FALSE(shows(NEWER));
}

TEST_F(StartTest, whoever_is_signed_out_while_the_form_fades_signs_in_anew) {
  start_server();
  open(360, 640);
  ASSERT_TRUE(until([this] { return seen("ModeSwitch") != nullptr; }));
  frames(40);
  tap("ModeSwitch");
  write("NameField", "Kestrel");
  write("PasswordField", "secret1");
  tap("BirthDate");
  tap("BirthDate");
  const Vec2 send = seen("Send")->view_rect().centre();
  tree().input().button(send, true), frames(1);
  tree().input().button(send, false);
  ASSERT_TRUE(until([] { return net().connected(); }));
  frames(3);
  const Weak<Control> fades(seen("NameField"));
  net().session.sign_out();  // as when another device takes over
  ASSERT_TRUE(wait_until([] { return net().session.register_pending; },
                         [this] { server->frame(), net().frame(); }));
  EXPECT_TRUE(until([&] { return !fades && seen("NameField"); }));
}

TEST_F(StartTest, news_are_told_to_whom_they_happened) {
  start_server();
  open(360, 640);
  sign_up("Kestrel");
  const std::string kestrel = net().my_id();
  const auto come_back_to = [&](const char* news) {
    program.reset();
    ASSERT_TRUE(wait_until([&] { return server->online() == 0; }, [&] { server->frame(); }));
    const_cast<GameCore*>(server->game_of(kestrel))->tell("home", MessageId::from_data(news), {});
    open(360, 640);
    ASSERT_TRUE(until([&] { return shows(news); })) << "below the splash";
  };
  come_back_to("First squad");
  enter();
  EXPECT_TRUE(shows("First squad")) << "he has not read it yet";
  come_back_to("Second squad");
  net().session.sign_out();
  sign_up("Boar");
  for (int i = 0; i < 300; ++i) {
    frames(1);
    ASSERT_FALSE(shows("Second squad"));
  }
}

TEST_F(StartTest, whoever_signs_in_next_reads_nothing_half_typed) {
  start_server();
  open(360, 640);
  const auto say_bar = [this]() -> TextField* {
    hud().open_page("screen.chat");
    frames(40);
    return seen("Say")->as<TextField>();
  };
  sign_up("Kestrel");
  press_on(say_bar());
  tree().input().type("Between us");
  net().session.sign_out();  // as when another device takes over
  sign_up("Boar");
  EXPECT_EQ(say_bar()->text(), "");
}

}  // namespace
}  // namespace kelbrin
