// The player's own card: face, name, power, service record, and the protection of the base.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

class ModalCard;

class ProfilePage : public Page {
 public:
  TextureRef header_action() const override;
  bool header_pressed() override;
  bool go_back() override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_head();
  void show_power();
  void show_record();
  void show_protection();
  void show_links();
  void ask_name();
  void pick_face();
  void choose_face(int face);
  void keep_face();
  void confirm(std::string_view card);

  PageBody* body_;
  ModalCard* card_;
  int face_ = 0;  // the one picked in the open card, as in `Chrome::AVATARS`
};

}  // namespace kelbrin
