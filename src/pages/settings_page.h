// The player's settings: a hub of sections, of which sound, account and language work. Going back
// leads to the profile, from where the page is opened.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

class Button;
class Label;
class TextField;

// Opened with {section}, or with nothing.
class SettingsPage : public Page {
 public:
  bool go_back() override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_hub();
  void show_version();
  void show_sound();
  void show_account();
  void show_language();
  void save_password();
  void await_password(bool on);
  void note_password(Text text, const Color& color);
  void sign_out();

  PageBody* body_;
  // Of the account section, while it is shown.
  Weak<TextField> password_;
  Weak<Button> save_, sign_out_;
  Weak<Label> note_;
};

}  // namespace kelbrin
