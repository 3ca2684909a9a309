// The window with all missions: the main quest and what else is worth doing; daily missions with
// their chests on a second tab where this build has them.
#pragma once

#include <string>
#include <vector>

#include "engine/animation.h"
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/scroll_area.h"
#include "shell/quest_board.h"

namespace kelbrin {

class Refresh;

class QuestPanel : public Control {
 public:
  QuestPanel();
  std::string_view kind() const override { return "QuestPanel"; }

  void set_rows(std::vector<QuestBoardRow> main, std::vector<QuestBoardRow> side);
  void open();
  void close();
  // The daily missions, or the main ones.
  void show_daily(bool on);
  // Without the animation, as something else takes its place.
  void close_now();

  Signal<const std::string&> activated;  // id of a row
  Signal<> opened;

 protected:
  void on_ready() override;

 private:
  void fit();
  void refill();
  void add_heading(Text title);
  void add_rows(const std::vector<QuestBoardRow>& rows, Text if_none);
  void add_row(const QuestBoardRow& row);
  void add_chests();

  Control* shade_;
  Panel* card_;
  Row* tabs_;
  Button* tab_buttons_[2];  // main, daily
  ScrollArea* scroll_;
  Column* list_;
  Refresh* refresh_;
  Animation shade_fade_, slide_;
  std::vector<QuestBoardRow> main_, side_;
  bool daily_ = false;
};

}  // namespace kelbrin
