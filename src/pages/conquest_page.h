// The campaign: the next stage with its enemy and reward, and the trophies of the cleared ones.
#pragma once

#include "kit/page_body.h"
#include "pages/battle_view.h"
#include "shell/page.h"

namespace kelbrin {

class ConquestPage : public Page {
 public:
  Text info_text() const override;
  bool go_back() override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_chapter(int64_t stage);
  void show_fight(int64_t stage);
  void show_lineup(Column* rows);
  void show_trophies(int64_t cleared);
  Task<> fight();

  PageBody* body_;
  Weak<BattleView> replay_;
};

}  // namespace kelbrin
