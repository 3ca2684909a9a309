// A small menu beside the button that opens it.
//
//   menu_ = add<DropMenu>(std::vector<Control*>{dots_});
//   dots_->on_press([this] { menu_->toggle(*dots_, {{"Leave"_t, [this] { leave(); }}}); });
#pragma once

#include <functional>
#include <vector>

#include "engine/containers.h"

namespace kelbrin {

class DropMenu : public Panel {
 public:
  struct Entry {
    Text text;
    std::function<void()> act;  // after the menu has closed
    bool disabled = false;
  };

  // Several buttons may share it.
  explicit DropMenu(std::vector<Control*> openers);
  std::string_view kind() const override { return "DropMenu"; }
  // Opens it below the button, or above one in the lower half; closes it when it is open there.
  void toggle(Control& opener, const std::vector<Entry>& entries);
  void close() { visible(false); }
  bool is_open() const { return visible(); }

 protected:
  void on_ready() override;

 private:
  void act(size_t entry);

  std::vector<Control*> openers_;
  Weak<Control> opener_;
  Column* entries_;
  std::vector<std::function<void()>> acts_;
};

}  // namespace kelbrin
