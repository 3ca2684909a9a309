// The mailbox: letters by kind, the archive behind the header button, and the open letter with its
// battle result and attachment.
#pragma once

#include "game/records.h"
#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

class TabStrip;

// Opened with {id} of a letter, or with nothing.
class MailPage : public Page {
 public:
  TextureRef header_action() const override;
  bool header_pressed() override;
  bool go_back() override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_list();
  void show_letter(const View<Letter>& letter);
  void show_battle(const View<BattleReport>& report);
  void open_list(const std::string& list);
  void open_letter(int64_t id);
  void ask(Text title, Text body, std::function<void()> on_yes);
  Task<> remove(int64_t id);

  PageBody* body_;
  TabStrip* tabs_;
  std::string list_ = "all";  // a tab, or the archive
  int64_t letter_ = -1;       // the open one
  bool removing_ = false;     // a second tap would delete the archived letter for good
};

}  // namespace kelbrin
