#include "shell/exit_confirm.h"

#include "core/build_facts.h"
#include "core/message_id.h"
#include "engine/app.h"
#include "engine/tree.h"
#include "kit/popups.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "shell/web_page.h"

namespace kelbrin {

namespace {

// In a browser the page around the game decides what leaving means.
void leave_game() {
  if constexpr (BROWSER_BUILD) {
    WebPage::leave();
  } else if (App* app = App::current()) {
    app->quit();
  }
}

}  // namespace

ExitConfirm::ExitConfirm() : Layer(UiLayers::DIALOG) {
  using namespace UiKit;
  constexpr double WIDTH = 520;
  pause(Pause::RUNS)->unhandled_input(true);
  box_ = add<ColorRect>(Chrome::PAGE.with_opacity(0.62f));
  box_->fill()->pointer(Pointer::STOP)->opacity(0)->visible(false);

  card_ = box_->add<Panel>()->look("ModalPanel");
  card_->pointer(Pointer::STOP)->pin(CENTRE, {WIDTH, 0})->growth({0.5, 0.5});
  Column* column = card_->add<Column>()->gap(GAP_BLOCK);
  column->add(label("Leave the game?"_t, 30))->font(Font::bold())->align(TextAlign::CENTRE);
  Row* buttons = column->add(row(GAP_TIGHT));
  buttons->add(button("Cancel"_t, DARK))->name("Cancel")->expand_x()->on_press([this] {
    hide_dialog();
  });
  buttons->add(button("Quit"_t, RED))->name("Quit")->expand_x()->on_press([] { leave_game(); });
}

void ExitConfirm::on_ready() {
  UiBack::add(box_, [this] { hide_dialog(); });
  TapOutside::attach(card_, [this] { hide_dialog(); });
}

void ExitConfirm::on_unhandled_input(InputEvent& event) {
  if (!tree()->paused() || !event.is_cancel_key()) return;
  event.consume();
  toggle();
}

void ExitConfirm::toggle() {
  if (std::exchange(toggled_, tree()->time().number) == tree()->time().number) return;
  is_open() ? hide_dialog() : show_dialog();
}

void ExitConfirm::show_dialog() {
  fade_.stop();
  box_->visible(true);
  reachable(true);
  fade_ = animate(this).to(opacity_of(box_), 1, FADE_SEC, Curve::CUBIC_OUT);
}

void ExitConfirm::hide_dialog() {
  if (!box_->visible()) return;
  fade_.stop();
  reachable(false);
  fade_ = animate(this).to(opacity_of(box_), 0, FADE_SEC, Curve::CUBIC_IN).then([this] {
    box_->visible(false);
  });
}

}  // namespace kelbrin
