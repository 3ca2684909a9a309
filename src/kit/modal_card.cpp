// Filling, fitting and closing the modal card.
#include "kit/modal_card.h"

#include <algorithm>

#include "core/text.h"
#include "engine/layer.h"
#include "engine/tree.h"
#include "kit/popups.h"
#include "kit/safe_insets.h"
#include "kit/tile_ground.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "kit/window_header.h"

namespace kelbrin {

namespace {
// The card is built once with its possible parts in place; show_card then sets them from the data
// and hides those left empty. After filling, appear makes a hidden card visible, and fit_height
// sizes the panel from what is now shown. Later changes of the content's least size, of the shade
// or of the keyboard's height lead back to fit_height. The close and cancel buttons, the back
// handler and a tap outside go to close, while the action button and a submitted text field pass
// through confirm, so confirmed is emitted before closed.
constexpr double WIDTH = 632, TILE_CARD_HEIGHT = 520, TILE = 160;
constexpr double VIEW_MARGIN = 24;

// The light in which the tile stands: an ellipse from the header to the text.
void draw_stage(Canvas& canvas, Vec2 size) {
  constexpr double ACROSS = 290;
  const double down = size.y / 2 + UiKit::GAP;
  // A round glow of radius 290 is squeezed to the vertical radius `down`, which reaches one GAP
  // beyond the room at top and bottom.
  canvas.set_transform(Transform::move(size / 2) * Transform::scale({1, down / ACROSS}));
  draw_glow(canvas, {}, ACROSS, Color::rgb(0x1C5F93, 0.7f));
}
}  // namespace

// The card lies in a layer of its own, so that it covers the view wherever its host stands.
ModalCard::ModalCard() {
  // The control itself takes no room in its host and no pointer; it starts hidden, which is also
  // what is_open() reads.
  pointer(Pointer::IGNORE)->laid_out(false)->visible(false);
  frame_steps(true)->steps_when_seen(true);
  layer_ = add<Layer>(UiLayers::HUD_MODAL);
  shade_ = layer_->add<ColorRect>(Chrome::PAGE.with_opacity(0.62f));
  shade_->pointer(Pointer::STOP)->fill();
  panel_ = shade_->add<Panel>()->name("CardPanel")->look("ModalPanel")->pointer(Pointer::STOP);

  Column* column = panel_->add<Column>()->gap(UiKit::GAP);
  constexpr float PAD = UiKit::PAD;
  header_ = column->add<WindowHeader>(Text{}, Edges{PAD, PAD, PAD, 0})->name("CardTitle");
  header_->close_button()->name("CardClose")->on_press([this] { close(); });
  tile_room_ = column->add<Centre>()->expand_y();
  // Left out of the layout, so the light fills the room without adding to its size.
  tile_room_->add<Drawing>(draw_stage)->laid_out(false)->fill();
  tile_ = tile_room_->add<TileIcon>(TileRow{}, TILE)->name("CardTile");

  // What may be longer than the view.
  scroll_ = column->add<ScrollArea>();
  content_ = scroll_->add<Column>()->gap(UiKit::GAP_TIGHT);
  body_ = content_->add(UiKit::label({}, 23, Color::rgb(0xDFE7F1), true))->name("CardBody");
  body_->align(TextAlign::CENTRE);
  rewards_caption_ = content_->add(UiKit::label("Rewards"_t, 20, UiKit::DIM));
  rewards_caption_->name("CardRewardsCaption")->align(TextAlign::CENTRE);
  rewards_ = content_->add<RewardRow>()->name("CardRewards");
  rewards_->align(Fit::CENTRE);
  note_ = content_->add(UiKit::label({}, 19, UiKit::GOLD, true))->name("CardNote");
  note_->align(TextAlign::CENTRE);
  input_ = content_->add<TextField>()->name("CardInput")->least({0, UiKit::CONTROL_H});
  slot_ = content_->add<Column>()->name("CardSlot")->gap(UiKit::GAP_TIGHT);

  buttons_ = column->add(UiKit::row(UiKit::GAP_TIGHT));
  cancel_ = buttons_->add(UiKit::button({}, UiKit::DARK))->name("CardCancel")->expand_x();
  action_ = buttons_->add(UiKit::button({}, UiKit::LIGHT))->name("CardAction")->expand_x();

  cancel_->on_press([this] { close(); });
  action_->on_press([this] { confirm(); });
  input_->submitted.connect(*this, [this](const std::string&) {
    // Submitting from the field obeys set_action_enabled just as the button does.
    if (!action_->disabled()) confirm();
  });
  content_->least_changed.connect(this, &ModalCard::fit_height);
  shade_->resized.connect(this, &ModalCard::fit_height);
}

void ModalCard::on_ready() {
  UiCover::add(shade_);
  UiBack::add(this, [this] { close(); });
  TapOutside::attach(panel_, [this] { close(); });
}

void ModalCard::on_enter() {
  // Above everything of the layer on which the host lies.
  if (const Layer* outer = above<Layer>()) layer_->number(outer->number());
}

// Parts are set even from empty fields, since an earlier showing may have left something in them.
// An open card may be filled again; it then changes in place, without the opening animation.
void ModalCard::show_card(const ModalCardData& data) {
  id_ = data.id;
  header_->title(data.title);
  tile_->set_item({.id = data.id,
                   .title = data.title,
                   .icon = data.icon,
                   .texture = data.texture,
                   .letters = data.letters,
                   .tint = data.tint,
                   .count = data.count});
  tile_room_->visible(data.tile);
  // The lines of a list begin below each other.
  const bool list = data.body.shown().contains("\n• ");
  body_->text(data.body)->align(list ? TextAlign::LEFT : TextAlign::CENTRE);
  body_->visible(!data.body.empty());
  rewards_->set_rewards(data.rewards);
  rewards_caption_->visible(!data.rewards.empty());
  note_->text(data.note)->visible(!data.note.empty());
  input_->greatest_length(data.input_max)
      ->text(data.input.value_or(""))
      ->placeholder(data.placeholder)
      ->visible(data.input.has_value());
  slot_->clear();
  slot_->visible(data.slot);
  // Enabled again here, so a caller who wants the action blocked has to call set_action_enabled
  // after show_card.
  action_->text(data.action)->disabled(false)->look(data.role)->visible(!data.action.empty());
  cancel_->text(data.cancel)->visible(!data.cancel.empty());
  buttons_->visible(action_->visible() || cancel_->visible());

  if (!visible()) appear();
  scroll_->scroll_to({});
  if (data.input) {
    input_->select_all();  // typing replaces the old text
    input_->take_focus();
  }
  // Comes after appear, because fit_height returns at once while the card is hidden.
  fit_height();
}

void ModalCard::appear() {
  constexpr double SECONDS = 0.16, SMALLER = 0.94;
  // A hint may come by itself, or in the place of the one that a tap has closed.
  Input& input = tree()->input();
  input.surprise();
  if (input.tapped()) input.renew();
  visible(true);
  animate(this)
      .to(opacity_of(shade_), 1, SECONDS, Curve::CUBIC_OUT)
      .from(0)
      .to(scale_of(panel_), 1, SECONDS, Curve::CUBIC_OUT)
      .from(SMALLER);
}

// The card keeps above the device's keyboard.
void ModalCard::on_frame(double) {
  const double keyboard = std::max(UiKit::keyboard_height(tree()->view_size().y), 0.0);
  if (std::exchange(keyboard_, keyboard) != keyboard) fit_height();
}

// As high as the content, at least so high that a tile has air around it, at most as the view; what
// then does not fit scrolls.
void ModalCard::fit_height() {
  if (!visible() || !in_tree()) return;
  const bool has_content = std::ranges::any_of(content_->children(),
                                               [](const Element* part) { return part->visible(); });
  // The height given by the last fit is taken back first; otherwise `frame` would contain it and
  // `shown` would be added on top.
  scroll_->visible(has_content)->least({0, 0});
  const double greatest = tree()->view_size().y - keyboard_ - 2 * VIEW_MARGIN;
  const double frame = panel_->least_height(WIDTH);
  const double needed = has_content ? content_->least_height(WIDTH - 2 * UiKit::PAD) : 0;
  // With a view 800 high and a keyboard of 300, greatest is 800 - 300 - 48 = 452. A frame of 200
  // leaves 252, so content of 400 shows 252 and scrolls the rest.
  const double shown = std::min(needed, std::max(greatest - frame, 0.0));
  scroll_->least({0, shown});
  const double least = tile_room_->visible() ? std::min(TILE_CARD_HEIGHT, greatest) : 0;
  const Vec2 size{WIDTH, std::max(frame + shown, least)};
  // Moved up by half the keyboard, the card is centred in what remains of the view. The pivot in
  // its middle lets the opening animation grow it from there.
  panel_->pin(CENTRE, size, {0, -keyboard_ / 2})->pivot(size / 2);
}

// A handler may free the card or fill it anew, so the id is passed as a copy and the card is
// touched again only if it still exists.
void ModalCard::confirm() {
  const Weak<ModalCard> self(this);
  const std::string id = id_;
  confirmed(id);
  if (self) close();
}

void ModalCard::close() {
  // A second call finds the card hidden and ends here, so `closed` is emitted once per showing.
  if (!is_open()) return;
  tree()->input().closes(buttons_->view_rect());
  input_->drop_focus();
  visible(false);
  // Comes last, with the card already hidden, because a handler may free the card, as the one in
  // `ask` does.
  closed();
}

std::string ModalCard::input_text() const {
  return trimmed(input_->text());
}

ModalCardData ModalCard::confirm_card(std::string id, Text title, Text body, Text action) {
  return {.id = std::move(id),
          .title = std::move(title),
          .tile = false,
          .body = std::move(body),
          .action = std::move(action),
          .role = UiKit::RED,
          .cancel = "Cancel"_t};
}

// Yes runs on_yes and then closes the card; the other ways out just close it. Closing frees the
// card, so the returned pointer must not be used after that.
ModalCard* ModalCard::ask(Element* host, Text title, Text body, Text action,
                          std::function<void()> on_yes) {
  auto* card = host->add<ModalCard>();
  card->confirmed.connect(*card, [on_yes = std::move(on_yes)](const std::string&) { on_yes(); });
  card->closed.connect(*card, [card] { card->free(); });
  card->show_card(confirm_card({}, std::move(title), std::move(body), std::move(action)));
  return card;
}

}  // namespace kelbrin
