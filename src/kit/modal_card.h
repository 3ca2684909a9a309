// The program's one modal card: questions, notices, small forms.
//
//   ModalCard::ask(this, "Sign out?"_t, "You can sign in again at any time."_t, "Sign out"_t,
//                  [] { net().session.sign_out(); });
//
// A page that asks more often keeps a card and fills it anew:
//
//   card_->show_card({.title = "New name"_t, .tile = false, .input = name, .input_max = 16,
//                     .action = "Change"_t, .role = UiKit::GREEN});
//   card_->confirmed.connect(*this, [this](const std::string&) { rename(card_->input_text()); });
#pragma once

#include "core/message_id.h"
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/text_field.h"
#include "kit/tiles.h"
#include "kit/tokens.h"

namespace kelbrin {

class Layer;
class ScrollArea;
class WindowHeader;

struct ModalCardData {
  std::string id = {};  // handed back by `confirmed`; also the tile's
  Text title = {};
  std::string icon = {};  // the tile's, like the next four
  TextureRef texture = {};
  std::string letters = {};
  std::optional<Color> tint = {};
  std::string count = {};
  bool tile = true;
  Text body = {};
  std::vector<TileRow> rewards = {};
  Text note = {};
  std::optional<std::string> input = {};  // shows a text field with this text
  int input_max = 0;                      // characters; 0: no limit
  Text placeholder = {};
  Text action = "OK"_t;  // empty: no such button
  std::string_view role = UiKit::LIGHT;
  Text cancel = {};   // empty: no such button
  bool slot = false;  // shows `slot()`
};

class ModalCard : public Control {
 public:
  ModalCard();
  std::string_view kind() const override { return "ModalCard"; }

  // Each showing starts afresh, with an empty slot.
  void show_card(const ModalCardData& data);
  // Any way out but the action ends here.
  void close();
  bool is_open() const { return visible(); }
  // For content of the caller's own, after `show_card`.
  Column* slot() const { return slot_; }
  void set_action_enabled(bool on) { action_->disabled(!on); }
  std::string input_text() const;

  Signal<const std::string&> confirmed;  // the card's id; it closes afterwards
  Signal<> closed;

  // A red question for one use, with Cancel.
  static ModalCard* ask(Element* host, Text title, Text body, Text action,
                        std::function<void()> on_yes);
  static ModalCardData confirm_card(std::string id, Text title, Text body, Text action);

 protected:
  void on_enter() override;
  void on_ready() override;
  void on_frame(double seconds) override;

 private:
  void appear();
  void fit_height();
  void confirm();

  std::string id_;
  double keyboard_ = 0;  // height of the view that it covers
  Layer* layer_;
  ColorRect* shade_;
  Panel* panel_;
  WindowHeader* header_;
  Centre* tile_room_;
  TileIcon* tile_;
  ScrollArea* scroll_;
  Column* content_;  // of `scroll_`
  Label* body_;
  Label* rewards_caption_;
  RewardRow* rewards_;
  Label* note_;
  TextField* input_;
  Column* slot_;
  Row* buttons_;
  Button* cancel_;
  Button* action_;
};

}  // namespace kelbrin
