#include "pages/settings_page.h"

#include <algorithm>

#include "content/build_info.h"
#include "core/text.h"
#include "engine/text_field.h"
#include "game/i18n.h"
#include "game/lang.h"
#include "game/passwords.h"
#include "kit/curtain.h"
#include "kit/modal_card.h"
#include "kit/page_parts.h"
#include "kit/selectors.h"
#include "kit/spread.h"
#include "shell/client.h"
#include "shell/sound_service.h"

namespace kelbrin {

using namespace UiKit;

namespace {

struct Section {
  std::string_view id;
  MessageId title;
  std::string_view icon;
  MessageId coming = {};  // what it will be about; empty: it works
};
constexpr Section SECTIONS[] = {
    {"game", "Game settings"_t, "ui/icons/gear.svg"},
    {"account", "Account"_t, "ui/icons/account.svg"},
    {"notifications", "Notifications"_t, "ui/icons/bell.svg",
     "Construction, attacks and events."_t},
    {"language", "Language"_t, "ui/icons/language.svg"},
    {"achievements", "Achievements"_t, "ui/icons/trophy.svg", "Rewards for the general's feats."_t},
    {"privacy", "Privacy"_t, "ui/icons/privacy.svg", "Who sees your profile, block list."_t},
    {"support", "Support"_t, "ui/icons/support.svg", "Questions and bug reports."_t},
    {"about", "About"_t, "ui/icons/about.svg", "Rules and terms of use."_t},
};

const Section* find_section(std::string_view id) {
  const auto* found = std::ranges::find(SECTIONS, id, &Section::id);
  return found == std::end(SECTIONS) ? nullptr : found;
}

void show_coming(Column* place, Text about = {}) {
  Column* rows = card(place, GAP_TIGHT);
  if (!about.empty()) rows->add(label(std::move(about), 24, TEXT, true));
  rows->add(label("This section is coming soon."_t, 22, DIM, true));
}

}  // namespace

void SettingsPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  const std::string wanted = params.text("section");
  body_->open(find_section(wanted) ? wanted : std::string());
}

void SettingsPage::fill() {
  const Section* section = find_section(body_->view());
  title_changed(section ? section->title : "Settings"_t);
  if (!section) return show_hub();
  if (!section->coming.empty()) return show_coming(body_->column(), section->coming);
  if (section->id == "game") return show_sound();
  section->id == "account" ? show_account() : show_language();
}

bool SettingsPage::go_back() {
  if (!body_->back_to("")) page_requested("screen.profile", {});
  return true;
}

void SettingsPage::show_hub() {
  auto* tiles = body_->column()->add<Spread>(280);
  for (const Section& section : SECTIONS) {
    const Text note = section.coming.empty() ? Text() : Text("Soon"_t);
    tiles->add(wide_tile(Texture::load(section.icon), section.title, note))
        ->on_press(section.id, [this](const auto& id) { body_->enter(id); });
  }
  show_version();
}

// Leads to what was downloaded since, if anything was.
void SettingsPage::show_version() {
  const std::string version = BuildInfo::version();
  if (ContentPack::history().empty()) {
    body_->column()->add(remark(I18n::fmt("v. %s"_t, {version}), DIM));
    return;
  }
  body_->column()
      ->add(link(I18n::fmt("v. %s · %s"_t, {version, I18n::text("Updates"_t)})))
      ->fit_x(Fit::CENTRE)
      ->on_press([this] { page_requested("screen.updates", {}); });
}

void SettingsPage::show_sound() {
  SoundService* sound = SoundService::find();
  if (!sound) return show_coming(body_->column());
  Column* rows = card(body_->column());
  rows->add(section_title("Sound"_t));
  rows->add(label("Shots, explosions and destruction in battle."_t, 22, DIM, true));
  auto* choice = rows->add<Segmented>();
  choice->set_items({{"on", "On"_t}, {"off", "Off"_t}});
  choice->select(sound->is_on() ? "on" : "off");
  choice->selected.connect(*choice, [](const std::string& id) {
    if (SoundService* service = SoundService::find()) service->set_on(id == "on");
  });
}

// The page opens anew in the chosen language: composed texts do not follow by themselves.
void SettingsPage::show_language() {
  Column* rows = card(body_->column());
  rows->add(label("Interface language."_t, 22, DIM, true));
  auto* choice = rows->add<Segmented>();
  std::vector<Option> options;
  for (const Lang::Choice& item : lang().items(false)) {
    options.push_back({std::string(item.id), std::string(item.title)});
  }
  choice->set_items(std::move(options));
  choice->select(lang().locale());
  choice->selected.connect(*this, [this](const std::string& id) {
    lang().set_locale(id);
    page_requested("screen.settings", {{"section", "language"}});
  });
}

// ── Account ─────────────────────────────────────────────────────────────────────────────────────

void SettingsPage::show_account() {
  if (!net().enabled()) {
    card(body_->column())
        ->add(label("Password and sign-out work when the game is connected to the server."_t, 22,
                    TEXT, true));
    return;
  }
  Column* rows = section(body_->column(), "Password"_t);
  rows->add(label("Lets you sign in by name on another phone or in a browser."_t, 22, DIM, true));
  Row* line = rows->add(row(GAP_TIGHT));
  auto* password = line->add<TextField>()->placeholder("new password, 6+ characters"_t);
  password->masked(true)->greatest_length(Passwords::MOST)->keyboard(KeyboardKind::PASSWORD);
  password->least({0, CONTROL_H})->expand_x();
  password->submitted.connect(*this, [this](const std::string&) { save_password(); });
  Button* save = line->add(button("Save"_t, GREEN, {150, CONTROL_H}, 24));
  save->on_press([this] { save_password(); });
  password_ = password;
  save_ = save;
  note_ = rows->add(label({}, 21, LACK, true))->visible(false);
  // Not at the foot: there it would stand between the password and an on-screen keyboard.
  Column* way_out = section(body_->column(), "Sign out"_t);
  way_out->add(label("You return with your name and password."_t, 22, DIM, true));
  sign_out_ = way_out->add(button("Sign out"_t, RED))->on_press([this] { sign_out(); });
  await_password(net().session.sets_password());  // the answer to the last one is still to come
  // As long as the form is there: afterwards the answer is told elsewhere.
  net().session.password_result.connect(*save, [this](bool saved, const std::string& problem) {
    await_password(false);
    if (saved) password_->text("");
    saved ? note_password("Password saved"_t, OK) : note_password(problem, LACK);
  });
}

// Whoever signed out now could not come back with the new one: it would never be set.
void SettingsPage::await_password(bool on) {
  password_->read_only(on);
  save_->disabled(on);
  sign_out_->disabled(on);
}

void SettingsPage::note_password(Text text, const Color& color) {
  if (note_) note_->text(std::move(text))->color(color)->visible(true);
}

void SettingsPage::save_password() {
  if (!save_ || save_->disabled()) return;
  const std::string password = password_->text();
  if (character_count(password) < Passwords::LEAST) {
    return note_password("At least 6 characters"_t, LACK);
  }
  // Nothing would be sent, and no answer come.
  if (!net().connected()) return note_password(GameLink::LOST, LACK);
  note_->visible(false);
  await_password(true);
  net().session.set_password(password);
}

void SettingsPage::sign_out() {
  password_->drop_focus();  // below the question, Enter would still save it
  ModalCard::ask(
      this, "Sign out?"_t,
      "The sign-in screen opens — you can sign in under another name there. You can only return "
      "to this account with its name and password: if no password is set, set one above first."_t,
      "Sign out"_t, [] {
        net().session.sign_out();
        if (Curtain* curtain = Curtain::find()) {
          curtain->change_scene(std::string(Net::SIGN_IN_SCENE));
        }
      });
}

}  // namespace kelbrin
