// Plays the real program without a display: taps what a player sees, waits as long as it takes, and
// saves pictures of what is on the screen.
#pragma once

#include <algorithm>
#include <filesystem>

#include <gtest/gtest.h>
#include <unistd.h>

#include "app/all_scenes.h"
#include "core/build_facts.h"
#include "core/files.h"
#include "core/messages.h"
#include "engine/button.h"
#include "engine/label.h"
#include "engine/text_field.h"
#include "game/lang.h"
#include "keep_picture.h"
#include "own_port.h"
#include "server/game_server.h"
#include "shell/client.h"
#include "shell/game_shell.h"
#include "shell/hud_chrome.h"
#include "shell/program.h"
#include "shell/splash_screen.h"
#include "transport/certificate.h"
#include "wait.h"

namespace kelbrin {

class Player : public testing::Test {
 protected:
  void SetUp() override {
    set_command_line(CommandLine({"--save=" + home + "/save.json"}));
    lang().set_locale("en");
    add_all_scenes();
  }
  void open(int width, int height) {
    program = std::make_unique<Program>();
    ASSERT_TRUE(
        program->open({.title = "test", .width = width, .height = height, .offscreen = true}));
  }
  // Straight to the base.
  void open_game(int width = 360, int height = 640) {
    open(width, height);
    ASSERT_TRUE(until([this] { return splash() && splash()->ready_to_start(); }));
    splash()->enter_game();
    frames(60);
    ASSERT_TRUE(scene()->as<GameShell>());
  }
  ~Player() override {
    program.reset();
    server.reset();
  }
  // From now on the program plays online, with a server of its own. Started again, it goes on where
  // it was stopped.
  void start_server() {
    ServerSetup setup;
    setup.storage = home + "/server.sqlite";
    setup.links = {.port = port_, .certificate = certificate_};
    setup.password_cost = 16;
    setup.admins = {"Chief"};
    if (certificate_.certificate.empty()) {
      setup.links.certificate = certificate_ = make_certificate(TLS_NAME);
      EXPECT_FALSE(user_files().write(NetLink::DEV_CERT, certificate_.certificate));
    }
    server = std::make_unique<GameServer>();
    ASSERT_EQ(server->start(setup).reason(), "");
    set_command_line(CommandLine({"--net=127.0.0.1:" + std::to_string(port_)}));
  }
  void stop_server() {
    server->stop();
    server.reset();
  }
  // Through the splash into the game.
  void enter() {
    ASSERT_TRUE(until([this] { return splash() && splash()->ready_to_start(); }));
    frames(30);
    tap("Start");
    ASSERT_TRUE(until([this] { return !root().find("Start"); }));
    frames(20);
  }

  // In the corner of the splash.
  void choose_language(std::string_view language) {
    const Control* choice = seen("Language");
    ASSERT_TRUE(choice);
    const Rect place = choice->view_rect();
    const bool russian = language == "ru";
    const Vec2 at{place.x + place.w * (russian ? 0.75 : 0.25), place.centre().y};
    tree().input().button(at, true), frames(1);
    tree().input().button(at, false), frames(1);
    EXPECT_EQ(lang().locale(), language);
    EXPECT_EQ(messages().text("Start"_t), russian ? "Играть" : "Start");
  }
  // Through the form, with everything it asks for.
  void sign_up(std::string_view name) {
    ASSERT_TRUE(until([this] { return seen("ModeSwitch") != nullptr; }));
    frames(40);
    tap("ModeSwitch");
    frames(3);
    write("NameField", name);
    write("PasswordField", "secret1");
    tap("BirthDate");
    tap("BirthDate");
    tap("Send");
    ASSERT_TRUE(until([this] { return !splash(); }));
    frames(60);
  }

  Tree& tree() { return program->app().tree(); }
  Element& root() { return tree().root(); }
  Element* scene() { return tree().stage().scene(); }
  SplashScreen* splash() { return scene() ? scene()->as<SplashScreen>() : nullptr; }
  GameShell& shell() { return *scene()->as<GameShell>(); }
  HudChrome& hud() { return shell().hud(); }

  // Only pictures that are saved are drawn.
  void frames(int count) {
    while (count-- > 0) {
      if (server) server->frame();
      tree().frame(1.0 / 60);
      tree().frame_drawn();
    }
  }
  // Worker threads take real time, however fast the frames go by.
  bool until(const std::function<bool()>& condition) {
    return wait_until(condition, [this] { frames(1); });
  }

  // The one on the screen; hidden namesakes do not count.
  Control* seen(std::string_view name) {
    for (Control* control : root().all_below<Control>()) {
      if (control->is_named(name) && control->seen()) return control;
    }
    return nullptr;
  }
  // With the mouse, or with a finger.
  void tap(std::string_view name, bool finger = false) {
    Control* control = seen(name);
    ASSERT_TRUE(control) << name;
    press_on(control, finger);
  }
  void press_on(Control* control, bool finger = false) {
    Vec2 at = control->view_rect().centre();
    const Weak<Control> there(control);
    frames(16);  // nobody taps what he has not seen yet
    if (there) at = control->view_rect().centre();
    for (const bool down : {true, false}) {
      if (finger) {
        tree().input().touch(0, at, down);
      } else {
        tree().input().button(at, down);
      }
      frames(1);
    }
    frames(25);  // what comes next is no second tap of a double tap
  }
  // The uppermost button on the screen that can be pressed and reads so, on itself or right below.
  Button* button_called(std::string_view id) {
    const std::string_view text = messages().text(MessageId::from_data(id));
    Button* found = nullptr;
    for (Button* button : root().all_below<Button>()) {
      if (!button->seen() || button->disabled()) continue;
      const std::vector<Label*> labels = button->parent()->all_below<Label>();
      const bool has_caption = labels.size() == 1 && labels[0]->text().shown() == text &&
                               button->parent()->child_count() == 2;
      if (button->text().shown() != text && !has_caption) continue;
      const Control* hit = tree().input().control_at(button->view_rect().centre());
      if (hit && (hit == button || hit->is_inside(*button))) found = button;
    }
    return found;
  }
  // Does a label on the screen read so?
  bool shows(std::string_view id) {
    const std::string_view text = messages().text(MessageId::from_data(id));
    return std::ranges::any_of(root().all_below<Label>(), [text](const Label* label) {
      return label->seen() && label->text().shown() == text;
    });
  }
  // Replaces what stands in a text field.
  void write(std::string_view field, std::string_view text) {
    tap(field);
    auto* edited = seen(field)->as<TextField>();
    ASSERT_TRUE(edited->is_edited());
    edited->select_all();
    tree().input().type(text);
    frames(1);
    EXPECT_EQ(edited->text(), text);
  }
  // With a finger that rests before it lifts, so that nothing glides on.
  void drag(Vec2 from, Vec2 way) {
    tree().input().touch(0, from, true);
    for (int i = 1; i <= 10; ++i) {
      tree().input().drag(0, from + way * (i / 10.0));
      frames(1);
    }
    frames(10);
    tree().input().touch(0, from + way, false);
    frames(2);
  }
  void press(Key key) {
    tree().input().key(key, true);
    tree().input().key(key, false);
    frames(1);
  }

  void save(const std::string& name) {
    program->app().frame(1.0 / 60);
    keep_picture(program->app().picture(), name);
  }

  FastClock time;
  ClockInUse in_use{time};
  const std::string home = user_files().root();
  std::unique_ptr<GameServer> server;
  std::unique_ptr<Program> program;

 private:
  const int port_ = own_port();
  ServerCertificate certificate_;
};

}  // namespace kelbrin
