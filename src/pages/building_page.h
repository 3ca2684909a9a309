// One plot of the base: what its building does, what the next level asks for and starts it, and how
// far a running build is.
#pragma once

#include "game/command_names.h"
#include "game/records.h"
#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

// Opened with {slot}.
class BuildingPage : public Page {
 public:
  Text info_text() const override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_about(double height);  // of the picture
  void show_effect(Element* place);
  void show_needs();
  void show_build(const View<Job>& job);
  void show_next_level();
  void to_backpack(std::string_view item);
  Task<> start_build(CommandName command);

  PageBody* body_;
  std::string slot_;
  std::string_view type_;
  int64_t level_ = 0;
};

}  // namespace kelbrin
