#include "pages/say_bar.h"

#include "core/text.h"
#include "engine/device.h"
#include "kit/chat_row.h"
#include "kit/page_parts.h"
#include "online/chats.h"

namespace kelbrin {

namespace {

constexpr double TAG_GAP = 10;

}  // namespace

SayBar::SayBar() {
  gap(UiKit::GAP_TIGHT);
  emoji_ = add<EmojiPanel>()->visible(false);
  Row* row = add(UiKit::row(10));
  field_ = row->add<TextField>()->name("Say")->greatest_length(Chats::MOST_TEXT)->expand_x();
  field_->least({0, UiKit::CONTROL_H});
  tag_ = field_->add(UiKit::label({}, 22, ChatRow::NAME));
  more_ = field_->add<Button>()->look("HeaderAction")->visible(false);
  more_->icon(Texture::load("ui/icons/plus.svg"))->icon_side(Button::Icon::MIDDLE)->icon_fits();
  more_->own("icon_max_width", 24)->pin(RIGHT, {UiKit::TOUCH, UiKit::TOUCH}, {-6, 0});
  smile_ = row->add(UiKit::icon_button("ui/icons/smile.svg"))->name("Smile");
  smile_->on_press([this] { show_emoji(!shows_emoji()); });
  row->add(UiKit::icon_button("ui/icons/send.svg", UiKit::LIGHT))->name("Send")->on_press([this] {
    sent();
  });
}

void SayBar::on_ready() {
  plain_ = field_->shared_box("normal");
  tag_->least_changed.connect(this, &SayBar::fit);
  more_->visibility_changed.connect(this, &SayBar::fit);
  field_->submitted.connect(*this, [this](const std::string&) { sent(); });
  emoji_->picked.connect(*this, [this](const std::string& emoji) { field_->insert(emoji); });
  // Keyboard and emoji share the place below the field.
  field_->editing_began.connect(*this, [this] {
    if (device().has_screen_keyboard()) show_emoji(false);
  });
  fit();
}

void SayBar::show_emoji(bool on) {
  if (on == shows_emoji()) return;
  if (on && device().has_screen_keyboard()) field_->drop_focus();
  emoji_->visible(on);
  smile_->look(on ? UiKit::LIGHT : UiKit::DARK);
  emoji_toggled();
}

void SayBar::set_place(const Text& tag, const Text& placeholder) {
  tag_->text(tag);
  field_->placeholder(placeholder);
  fit();
}

// The text begins behind the tag and ends before the button.
void SayBar::fit() {
  if (!plain_) return;
  const double width = tag_->least_width();
  tag_->pin(LEFT, {width, 0}, {plain_->margin.left, 0});
  BoxRef box = plain_->copy();
  box->margin.left += static_cast<float>(width + TAG_GAP);
  if (more_->visible()) box->margin.right += UiKit::TOUCH;
  const Box* present = field_->look_box("normal");
  if (!present || present->margin != box->margin) field_->own("normal", std::move(box));
}

void SayBar::mention(const std::string& name) {
  const std::string tag = "@" + name, text = field_->text();
  if (text.find(tag) == std::string::npos) {
    const std::string before = trimmed(text);
    field_->text(before + (before.empty() ? "" : " ") + tag + " ");
  }
  field_->set_caret(static_cast<int>(character_count(field_->text())));
  field_->take_focus();
}

}  // namespace kelbrin
