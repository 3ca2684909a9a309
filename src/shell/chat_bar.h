// The newest lines of the world chat, and the way into the chats.
#pragma once

#include "engine/button.h"
#include "engine/label.h"
#include "engine/picture.h"

namespace kelbrin {

class ChatBar : public Button {
 public:
  ChatBar();
  std::string_view kind() const override { return "ChatBar"; }
  void refresh();
  Picture* icon() const { return icon_; }

 private:
  struct Line {
    Control* row;
    Label *head, *text;
  };
  Picture* icon_;
  Line lines_[2];
  bool alone_ = false;  // the first one has the room of both
};

}  // namespace kelbrin
