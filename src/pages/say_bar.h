// Where a chat is written: a text field that names the chat it sends to, emoji, and the arrow.
#pragma once

#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/text_field.h"
#include "pages/emoji_panel.h"

namespace kelbrin {

class SayBar : public Column {
 public:
  SayBar();
  std::string_view kind() const override { return "SayBar"; }

  // The tag stands inside the field, before the text.
  void set_place(const Text& tag, const Text& placeholder);
  TextField* field() const { return field_; }
  // Opens more ways to send; inside the field, at its end.
  Button* more() const { return more_; }
  bool shows_emoji() const { return emoji_->visible(); }
  void show_emoji(bool on);
  // Puts "@name " behind the text, unless the name is there already.
  void mention(const std::string& name);

  Signal<> sent;           // by the arrow or the keyboard
  Signal<> emoji_toggled;  // its panel has appeared or gone

 protected:
  void on_ready() override;

 private:
  void fit();

  EmojiPanel* emoji_;
  TextField* field_;
  Label* tag_;
  Button* more_;
  Button* smile_;
  BoxRef plain_;  // the field's box without room for the tag
};

}  // namespace kelbrin
