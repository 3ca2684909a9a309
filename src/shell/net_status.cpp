#include "shell/net_status.h"

#include <numbers>

#include "core/build_facts.h"
#include "core/format.h"
#include "core/log.h"
#include "core/message_id.h"
#include "engine/app.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "shell/game_shell.h"

namespace kelbrin {

namespace {

constexpr double SIGN = 96;
// Of the view. There ring and sign have their own middle, and the dialog its upper edge.
constexpr float ABOVE_MIDDLE = 150;

MessageId reason_of(Session::Obstacle obstacle) {
  switch (obstacle) {
    case Session::Obstacle::UNTRUSTED:
      return "The server's fingerprint does not fit.\nThe option --trust= takes the one that the "
             "server shows when it starts."_t;
    case Session::Obstacle::OTHER_WORLD:
      return "The server has another world map.\nStart both the server and the game with the "
             "option --relief, or neither of them."_t;
    case Session::Obstacle::NONE:
      break;
  }
  return "The server does not answer.\nThe game waits until the connection is back."_t;
}

std::unique_ptr<Plate> sign() {
  auto plate = std::make_unique<Plate>();
  plate->look("NetSign")->pointer(Pointer::IGNORE);
  return plate;
}

}  // namespace

NetStatus::NetStatus() : Layer(UiLayers::NET_STATUS) {
  constexpr double RING = 60;
  sign_ = add(sign())->pin(CENTRE, {SIGN, SIGN}, {0, -ABOVE_MIDDLE})->visible(false);
  loader_ = sign_->add(UiKit::icon(Texture::load("ui/skin/loader.png"), RING))->name("NetLoader");
  loader_->pin(CENTRE, {RING, RING})->pivot({RING / 2, RING / 2});
  build_dialog();
  visible(false);
}

void NetStatus::build_dialog() {
  using namespace UiKit;
  constexpr double WIDTH = 632, ICON = 62;
  dialog_ = add<ColorRect>(Chrome::PAGE.with_opacity(0.62f))->fill()->pointer(Pointer::STOP);
  dialog_->visible(false);
  Panel* card = dialog_->add<Panel>()->look("ModalPanel")->pointer(Pointer::STOP);
  card->anchors({0.5, 0.5, 0.5, 0.5})
      ->offsets({-WIDTH / 2, -ABOVE_MIDDLE, WIDTH / 2, -ABOVE_MIDDLE});
  Column* column = card->add<Margins>(Edges{0, SIGN / 2 - 8, 0, 0})->add<Column>()->gap(GAP);
  column->add(label("No connection"_t, 32))->font(Font::bold())->align(TextAlign::CENTRE);
  reason_ = column->add(label({}, 23, DIM, true))->name("NetReason")->align(TextAlign::CENTRE);
  buttons_ = column->add(row(GAP));
  if (!BROWSER_BUILD) {  // a page cannot be left from inside
    buttons_->add(button("Exit"_t, OUTLINE))->name("NetExit")->expand_x()->on_press([] {
      if (App* app = App::current()) app->quit();
    });
  }
  buttons_->add(button("Retry"_t, LIGHT))->name("NetRetry")->expand_x()->on_press([this] {
    hide_dialog();
    retry_chosen();
  });
  Plate* offline = dialog_->add(sign())->pin(CENTRE, {SIGN, SIGN}, {0, -ABOVE_MIDDLE});
  offline->add(icon(Texture::load("ui/icons/offline.svg"), ICON))->pin(CENTRE, {ICON, ICON});
}

void NetStatus::show_state(double silence, Session::Obstacle obstacle, double seconds) {
  const bool playing = tree()->stage().path() == GameShell::SCENE;
  if (silence <= 0) {
    stalled_ = false;
    hide_dialog();
  } else if (silence >= PAUSE_AFTER && playing) {
    stalled_ = true;
  }
  hold_game(playing && stalled_);

  const bool waits = playing && silence < DIALOG_AFTER && (stalled_ || silence >= LOADER_AFTER);
  sign_->visible(waits);
  if (waits) {
    loader_->rotation(loader_->rotation() + SPIN_SPEED * 2 * std::numbers::pi * seconds);
  }
  const bool in_vain =
      silence >= DIALOG_AFTER || (silence > 0 && obstacle != Session::Obstacle::NONE);
  // What keeps him out may show only after the server has been away for a while.
  if (in_vain && (!dialog_->visible() || obstacle != Session::Obstacle::NONE))
    reason_->text(reason_of(obstacle));
  if (in_vain && !dialog_->visible()) show_dialog(silence);
  // Shown later, it lies above the sign-in form.
  visible(sign_->visible() || dialog_->visible());
}

// Lifts only a pause of its own.
void NetStatus::hold_game(bool on) {
  if (holds_game_ == on) return;
  holds_game_ = on;
  tree()->paused(on);
}

void NetStatus::show_dialog(double silence) {
  log_warning("net", fill("окно «Нет связи»: сервер молчит %.0f с", {silence}));
  tree()->input().surprise();
  dialog_->visible(true)->opacity(0);
  fade_ = animate(this).to(opacity_of(dialog_), 1, Chrome::SLIDE_SEC);
}

void NetStatus::hide_dialog() {
  if (!dialog_->visible()) return;
  tree()->input().closes(buttons_->view_rect());
  fade_.stop();
  dialog_->visible(false);
}

}  // namespace kelbrin
