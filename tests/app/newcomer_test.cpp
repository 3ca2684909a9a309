// A newcomer on a fresh server: signs up in the form, plays, loses the link and is back. Stations
// leave pictures: pictures/newcomer_*.png.
#include "draw/text_layout.h"
#include "engine/device.h"
#include "kit/safe_insets.h"
#include "kit/wheel_picker.h"
#include "player.h"
#include "shell/register_dialog.h"

namespace kelbrin {
namespace {

struct Way {
  const char* language;
  bool upright;
};

class Newcomer : public Player, public testing::WithParamInterface<Way> {
 protected:
  void SetUp() override {
    Player::SetUp();
    start_server();
    open(GetParam().upright ? 1080 : 1920, GetParam().upright ? 2340 : 1080);
  }
  void station(const std::string& name) {
    save(std::string("newcomer_") + GetParam().language +
         (GetParam().upright ? "_upright_" : "_wide_") + name);
  }
  std::string error() {
    Control* label = seen("FormError");
    return label ? std::string(label->as<Label>()->text().shown()) : "";
  }
  bool form_is_open() {
    auto* form = splash() ? splash()->child<RegisterDialog>("Register") : nullptr;
    return form && form->is_open();
  }
  bool is_playing() { return scene()->as<GameShell>() && !root().find("Register"); }
  static std::string text(std::string_view id) {
    return std::string(messages().text(MessageId::from_data(id)));
  }
};

TEST_P(Newcomer, signs_up_plays_loses_the_link_and_is_back) {
  ASSERT_TRUE(until([this] { return form_is_open(); }));
  frames(40);
  choose_language(GetParam().language);
  station("sign_in");
  write("NameField", "Nobody");
  write("PasswordField", "secret1");
  tap("Send");
  ASSERT_TRUE(until([this] { return !error().empty(); })) << "there is no such account";
  station("refused");

  tap("ModeSwitch");
  frames(3);
  tap("Send");
  EXPECT_EQ(error(), text("Choose your date of birth"));
  tap("BirthDate");
  frames(3);
  EXPECT_EQ(error(), "") << "a hint goes when its matter is settled";
  EXPECT_FALSE(seen("Consent")) << "there is no site where the rules could be read";
  station("birth_date");
  press(Key::ESCAPE);
  EXPECT_FALSE(seen("Quit"));
  EXPECT_TRUE(std::ranges::none_of(root().all_below<WheelPicker>(), &WheelPicker::seen));
  press(Key::ESCAPE);
  EXPECT_TRUE(seen("Quit")) << "nothing else is open";
  press(Key::ESCAPE);
  frames(30);
  write("NameField", "Kestrel");
  frames(2);
  station("sign_up");
  tap("Send");
  stop_server();  // before it could answer
  frames(30);
  start_server();
  const auto can_send = [this] { return seen("Send") && !seen("Send")->as<Button>()->disabled(); };
  ASSERT_TRUE(until([&] { return can_send() || is_playing(); }));
  if (can_send() && form_is_open()) tap("Send");
  ASSERT_TRUE(until([this] { return is_playing(); }))
      << "nobody presses Start after signing in; " << error();
  frames(60);
  station("base");
  EXPECT_EQ(game().profile().text("name"), "Kestrel");

  stop_server();
  ASSERT_TRUE(until([this] { return seen("NetLoader"); }));
  station("waiting");
  EXPECT_FALSE(tree().paused());
  ASSERT_TRUE(until([this] { return seen("NetRetry"); }));
  frames(20);
  station("lost");
  EXPECT_TRUE(tree().paused());
  start_server();
  tap("NetRetry");
  ASSERT_TRUE(until([this] { return net().connected() && !tree().paused(); }));
  frames(2);
  EXPECT_FALSE(seen("NetRetry"));
  EXPECT_FALSE(seen("NetLoader"));
  tap("steel");
  frames(2);
  EXPECT_TRUE(seen("Collect"));
  station("back");
  press(Key::ESCAPE);

  // Signed out, the name is taken for everybody but its owner.
  net().session.sign_out();
  ASSERT_TRUE(until([this] { return form_is_open(); }));
  frames(40);
  tap("ModeSwitch");
  frames(3);
  write("NameField", "Kestrel");
  write("PasswordField", "secret2");
  tap("BirthDate");
  tap("BirthDate");
  tap("Send");
  ASSERT_TRUE(until([this] { return !error().empty(); }));
  station("taken");
  tap("ModeSwitch");
  frames(3);
  write("PasswordField", "secret1");
  tap("Send");
  ASSERT_TRUE(until([this] { return is_playing(); })) << error();
  EXPECT_EQ(game().profile().text("name"), "Kestrel");
}

// A phone whose keyboard takes the lower 40 percent of the screen.
class Phone : public Device {
 public:
  Rect window() const override { return {0, 0, 1080, 2340}; }
  bool has_screen_keyboard() const override { return true; }
  void show_keyboard(const KeyboardRequest&) override { up_ = true; }
  void hide_keyboard() override { up_ = false; }
  double keyboard_height() const override { return up_ ? 940 : 0; }

 private:
  bool up_ = false;
};

TEST_P(Newcomer, sees_what_he_types) {
  Phone phone;
  Device* before = replace_device(&phone);
  ASSERT_TRUE(until([this] { return form_is_open(); }));
  frames(40);
  tap("ModeSwitch");
  frames(3);
  for (const char* name : {"PasswordField", "NameField", "PasswordField"}) {
    tap(name);
    frames(60);
    const double free = tree().view_size().y - UiKit::keyboard_height(tree().view_size().y);
    ASSERT_LT(free, tree().view_size().y);
    EXPECT_LE(seen(name)->view_rect().bottom(), free) << name;
    EXPECT_GE(seen(name)->view_rect().y, 0) << name;
  }
  station("keyboard");
  replace_device(before);
}

INSTANTIATE_TEST_SUITE_P(LanguagesAndOrientations, Newcomer,
                         testing::Values(Way{"en", true}, Way{"ru", false}), [](const auto& info) {
                           return std::string(info.param.language) +
                                  (info.param.upright ? "_upright" : "_wide");
                         });

// He has asked to leave while the server was still thinking, and stays.
TEST_F(Player, who_cancels_leaving_while_he_signs_up_gets_in) {
  start_server();
  open(360, 640);
  ASSERT_TRUE(until([this] { return seen("ModeSwitch") != nullptr; }));
  frames(40);
  tap("ModeSwitch");
  frames(3);
  write("NameField", "Kestrel");
  write("PasswordField", "secret1");
  tap("BirthDate");
  tap("BirthDate");
  std::unique_ptr<GameServer> thinking = std::move(server);
  tap("Send");
  press(Key::ESCAPE);
  frames(20);
  ASSERT_TRUE(seen("Quit"));
  server = std::move(thinking);
  ASSERT_TRUE(until([this] { return splash()->ready_to_start(); }));
  frames(30);
  tap("Cancel");
  EXPECT_TRUE(until([this] { return !splash(); }));
}

// The narrowest windows in which the fields stand beside each other.
TEST_F(Player, the_form_is_read_whole_in_nearly_square_windows) {
  start_server();
  open(480, 480);
  ASSERT_TRUE(until([this] { return seen("ModeSwitch") != nullptr; }));
  frames(40);
  tap("ModeSwitch");
  for (const char* language : {"en", "ru"}) {
    lang().set_locale(language);
    frames(3);
    for (const TextField* field : root().all_below<TextField>()) {
      const std::string hint(field->placeholder().shown());
      const double room = field->size().x - field->look_box("normal")->margin_size().x;
      EXPECT_LE(text_size(hint, field->text_style()).x, room) << hint;
    }
  }
}

TEST_F(Player, the_chat_bar_has_room_for_words_in_nearly_square_windows) {
  constexpr std::string_view LINE = "Who has artillery?";
  start_server();
  open(480, 480);
  sign_up("Kestrel");
  net().chat.world_chat_send(LINE);
  ASSERT_TRUE(until([&] { return shows(LINE); }));
  frames(1);
  for (const Label* label : root().all_below<Label>()) {
    if (label->text().shown() == LINE) EXPECT_GE(label->size().x, 110);
  }
}

TEST(BirthDate, months_have_their_days) {
  EXPECT_EQ(RegisterDialog::days_in_month(2024, 2), 29);
  EXPECT_EQ(RegisterDialog::days_in_month(1900, 2), 28);
  EXPECT_EQ(RegisterDialog::days_in_month(2000, 2), 29);
  EXPECT_EQ(RegisterDialog::days_in_month(2023, 4), 30);
  EXPECT_EQ(RegisterDialog::days_in_month(2023, 12), 31);
}

}  // namespace
}  // namespace kelbrin
