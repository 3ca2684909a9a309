// Profile and settings.
#include "engine/text_field.h"
#include "kit/chrome.h"
#include "page_test.h"
#include "shell/sound_service.h"

namespace kelbrin {
namespace {

class ProfilePages : public PageTest {};

TEST_F(ProfilePages, pictures) {
  root().add<SoundService>();
  save("profile", "screen.profile");
  for (const char* section : {"", "game", "account", "privacy", "language"}) {
    save(std::string("settings_") + section, "screen.settings", {{"section", section}});
  }
  const auto follow = [this](size_t link) {
    return [this, link] { press_control(window->all_below<Link>().at(link)); };
  };
  save("profile_face", "screen.profile", {}, follow(0));
  save("profile_name", "screen.profile", {}, follow(1));
  Features::reveal_all(true);
  state.own_dict("profile").set("name", "Верховный Главк");
  save("profile_all", "screen.profile");
}

TEST_F(ProfilePages, name_and_face_change) {
  state.own_dict("profile").set("avatar", 0);
  state.own_dict("profile").set("name", "Falcon");
  const int by_name = Chrome::avatar_index("Falcon");
  ASSERT_NE(by_name, Chrome::avatar_index("Kestrel"));
  open("screen.profile");
  press("Change name");
  auto* field = window->all_below<TextField>().at(0);
  field->text("  Kestrel ");
  press("Change");
  EXPECT_EQ(game().profile().text("name"), "Kestrel");
  EXPECT_TRUE(reads("Kestrel"));
  press("Change name");
  EXPECT_TRUE(reads("works only once"));
  press("OK");

  press("Change avatar");
  EXPECT_TRUE(button("Save")->disabled());
  std::vector<Button*> faces;
  for (Button* one : window->all_below<Button>()) {
    if (one->look().starts_with("Card")) faces.push_back(one);
  }
  ASSERT_EQ(faces.size(), Chrome::AVATARS.size());
  EXPECT_EQ(faces[by_name]->look(), "CardOn") << "the name has changed, not the face";
  const int other = (by_name + 3) % 7;
  press_control(faces[other]);
  press("Save");
  EXPECT_EQ(game().profile().whole("avatar"), other + 1);
}

TEST_F(ProfilePages, settings_lead_back_to_the_profile) {
  open("screen.settings");
  press_control(entry("Privacy"));
  EXPECT_TRUE(reads("This section is coming soon."));
  EXPECT_TRUE(window->page()->go_back());
  frames();
  EXPECT_TRUE(entry("Account"));
  EXPECT_TRUE(window->page()->go_back());
  EXPECT_EQ(asked_page, "screen.profile");
}

// Opening a section changes nothing; the choice does.
TEST_F(ProfilePages, language_and_sound_follow_the_choice) {
  root().add<SoundService>();
  SoundService::find()->set_on(false);
  lang().set_locale("ru");
  open("screen.settings", {{"section", "game"}});
  EXPECT_FALSE(SoundService::find()->is_on());
  open("screen.settings", {{"section", "language"}});
  EXPECT_EQ(lang().locale(), "ru");
  press("English");
  EXPECT_EQ(lang().locale(), "en");
  EXPECT_EQ(asked_with.text("section"), "language");
  open("screen.settings", {{"section", "game"}});
  press("On");
  EXPECT_TRUE(SoundService::find()->is_on());
}

// On the way to a server that does not answer.
class AccountPages : public PageTest {
 protected:
  AccountPages() { words = {"--net=127.0.0.1:1"}; }
};

TEST_F(AccountPages, pictures) {
  save("account", "screen.settings", {{"section", "account"}});
  save("account_sign_out", "screen.settings", {{"section", "account"}},
       [this] { press_control(window->page()->all_below<Button>().back()); });
}

TEST_F(AccountPages, passwords_that_cannot_be_sent_are_told) {
  open("screen.settings", {{"section", "account"}});
  TextField* field = window->all_below<TextField>().at(0);
  field->text("пять5");
  press("Save");
  EXPECT_TRUE(reads("At least 6 characters"));
  field->text("шесть6");
  press("Save");
  EXPECT_TRUE(reads("Connection lost: you can only look around for now"));
  EXPECT_FALSE(button("Save")->disabled());

  net().session.password_result(false, "Too simple");
  EXPECT_TRUE(reads("Too simple"));
  EXPECT_EQ(field->text(), "шесть6");
  net().session.password_result(true, "");
  EXPECT_TRUE(reads("Password saved"));
  EXPECT_EQ(field->text(), "");
  window->page()->go_back();
  frames();
  net().session.password_result(false, "Too late");
  EXPECT_FALSE(reads("Too late"));
}

}  // namespace
}  // namespace kelbrin
