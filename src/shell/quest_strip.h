// The current main quest in one line over the field, with the button that opens all missions.
#pragma once

#include <optional>
#include <string>

#include "engine/button.h"
#include "engine/label.h"

namespace kelbrin {

struct QuestBoardRow;

class QuestStrip : public Button {
 public:
  QuestStrip();
  std::string_view kind() const override { return "QuestStrip"; }

  void set_row(const std::optional<QuestBoardRow>& row);
  // Without a quest there is nothing to see.
  bool has_row() const { return !id_.empty(); }
  Button* list_button() const { return list_; }

  Signal<const std::string&> activated;  // id of the quest
  Signal<> list_pressed;

 private:
  void fit_title();
  void point_out();  // the reward that waits

  Button* list_;
  Label *section_, *title_, *count_, *claim_;
  std::string id_;
};

}  // namespace kelbrin
