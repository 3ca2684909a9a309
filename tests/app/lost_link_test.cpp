// The server stops in the middle of anything: what the player still holds, asks and says.
#include "fields/field_camera.h"
#include "game/rules/world_map.h"
#include "player.h"

namespace kelbrin {
namespace {

class LostLink : public Player {
 protected:
  void play() {
    start_server();
    open(360, 640);
    sign_up("Kestrel");
    ASSERT_TRUE(until([this] { return net().connected() && scene()->as<GameShell>(); }));
    frames(60);
  }
  std::string text_of(std::string_view name) {
    Control* label = seen(name);
    return label ? std::string(label->as<Label>()->text().shown()) : "";
  }
};

TEST_F(LostLink, nothing_is_held_after_a_pause) {
  play();
  auto* camera = shell().field()->all_below<FieldCamera>()[0];
  const Vec2 middle = tree().view_size() / 2;
  tree().input().button(middle, true), frames(1);
  tree().input().motion(middle + Vec2{40, 40}), frames(2);
  stop_server();
  ASSERT_TRUE(until([this] { return tree().paused(); }));
  tree().input().button(middle, false), frames(1);
  start_server();
  ASSERT_TRUE(until([this] { return net().connected() && !tree().paused(); }));
  frames(60);
  const Vec2 there = camera->position();
  for (int i = 0; i < 10; ++i) tree().input().motion(middle + Vec2{10.0 * i, 0}), frames(1);
  EXPECT_EQ(camera->position(), there) << "the map follows a mouse without a button";
}

TEST_F(LostLink, the_first_screen_is_gone_when_the_game_is_held) {
  play();
  open(360, 640);
  ASSERT_TRUE(until([this] { return seen("Start") != nullptr; }));
  stop_server();
  ASSERT_TRUE(until([] { return net().shown_silence() > NetStatus::PAUSE_AFTER; }));
  tap("Start");
  EXPECT_TRUE(until([this] { return tree().paused() && !seen("Start"); }));
}

TEST_F(LostLink, the_question_to_leave_is_answered_while_the_game_is_held) {
  play();
  stop_server();
  ASSERT_TRUE(until([this] { return seen("NetRetry") != nullptr; }));
  const Vec2 retry = seen("NetRetry")->view_rect().centre();
  for (const bool down : {true, false}) tree().input().button(retry, down), frames(1);
  EXPECT_TRUE(seen("NetRetry")) << "a finger that was on its way means what lies below";
  EXPECT_TRUE(tree().paused());
  for (const bool by_key : {true, false}) {
    press(Key::ESCAPE);
    frames(20);
    ASSERT_TRUE(seen("Quit"));
    for (const Element* e = seen("Quit"); e; e = e->parent()) EXPECT_EQ(e->opacity(), 1);
    by_key ? press(Key::ESCAPE) : tap("Cancel");
    frames(20);
    EXPECT_FALSE(seen("Quit"));
  }
  tap("NetRetry");
  EXPECT_FALSE(seen("NetRetry"));
}

TEST_F(LostLink, who_signs_in_meanwhile_gets_his_answer) {
  start_server();
  open(360, 640);
  ASSERT_TRUE(until([this] { return seen("Send") != nullptr; }));
  frames(40);
  write("NameField", "Nobody");
  write("PasswordField", "secret1");
  stop_server();
  tap("Send");
  ASSERT_TRUE(until([this] { return seen("NetRetry") != nullptr; }));
  frames(20);
  save("sign_in_lost");
  const Control* retry = seen("NetRetry");
  EXPECT_EQ(tree().input().control_at(retry->view_rect().centre()), retry) << "lies above the form";
  start_server();
  tap("NetRetry");
  EXPECT_TRUE(until([this] { return !text_of("FormError").empty(); }));
}

TEST_F(LostLink, a_wrong_fingerprint_is_called_so) {
  start_server();
  set_command_line(CommandLine({"--net=" + command_line().value("net"), "--trust=0123abcd"}));
  open(360, 640);
  ASSERT_TRUE(until([this] { return !text_of("NetReason").empty(); }));
  frames(20);
  EXPECT_NE(text_of("NetReason").find("--trust="), std::string::npos);
  save("wrong_fingerprint");
}

// The map would show lakes where others see meadows.
TEST_F(LostLink, another_world_is_called_so_and_keeps_the_player_out) {
  play();
  const std::string id = net().my_id();
  for (const int64_t world : {WorldMap::version() + 1, WorldMap::version()}) {
    const_cast<GameCore&>(*server->game_of(id)).state.set("world_v", world);
    const bool fits = world == WorldMap::version();
    if (fits) {
      tap("NetRetry");
    } else {
      net().session.retry();
    }
    ASSERT_TRUE(until([&] { return fits ? net().connected() : seen("NetReason") != nullptr; }));
    frames(20);
    EXPECT_EQ(net().connected(), fits);
    EXPECT_EQ(game().core.state.whole("world_v"), WorldMap::version());
    EXPECT_EQ(text_of("NetReason").find("--relief") != std::string::npos, !fits);
    if (!fits) save("another_world");
  }
}

TEST_F(LostLink, a_server_that_comes_back_with_another_world_is_called_so) {
  play();
  const std::string id = net().my_id();
  stop_server();
  ASSERT_TRUE(until([this] { return seen("NetReason") != nullptr; }));
  start_server();
  const_cast<GameCore&>(*server->game_of(id)).state.set("world_v", WorldMap::version() + 1);
  EXPECT_TRUE(until([this] { return text_of("NetReason").find("--relief") != std::string::npos; }));
}

}  // namespace
}  // namespace kelbrin
