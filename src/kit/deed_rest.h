// What a button does while its press waits for the server: it rests, and shows so after a moment.
// The client attaches one whenever a press gives a command, so pages need nothing for it.
#pragma once

#include "core/task.h"
#include "engine/button.h"
#include "game/command_result.h"

namespace kelbrin {

class ButtonSpinner;

class DeedRest : public Element {
 public:
  static constexpr double SHOWN_AFTER = 0.3;  // seconds

  // Not to a choice: it can be changed at once.
  static void attach(Button& button, const Answer<CommandResult>& answer);
  DeedRest(Button& button, Answer<CommandResult> answer);
  std::string_view kind() const override { return "DeedRest"; }
  // Does a button below this element wait for its answer?
  static bool any_below(const Element& element);

 protected:
  void on_frame(double seconds) override;
  void on_leave() override;

 private:
  Button& button_;  // the parent
  Answer<CommandResult> answer_;
  ButtonSpinner* spinner_;
  double time_ = 0;
};

}  // namespace kelbrin
