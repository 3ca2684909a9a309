#include "shell/save_notice.h"

#include "engine/app.h"
#include "engine/tree.h"
#include "game/i18n.h"
#include "kit/ui_layers.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

// The system's own words, where they are likely.
constexpr MessageId REASONS[] = {"No space left on device"_t, "Permission denied"_t,
                                 "Read-only file system"_t, "Disk quota exceeded"_t};

std::string translated(const std::string& reason) {
  for (const MessageId known : REASONS) {
    if (reason == known.id()) return I18n::text(known);
  }
  return reason;
}

}  // namespace

SaveNotice::SaveNotice() : Layer(UiLayers::DIALOG) {
  pause(Pause::RUNS)->frame_steps(true);
}

void SaveNotice::tell(Text title, Text body, const std::string& note, Text action) {
  if (!card_) {
    card_ = add<ModalCard>();
    card_->closed.connect(*this, [this] {
      App* app = App::current();
      if (leaving_ && app) app->quit();
    });
  }
  card_->show_card({.title = std::move(title),
                    .tile = false,
                    .body = std::move(body),
                    .note = note,
                    .action = std::move(action)});
}

void SaveNotice::on_frame(double) {
  // Nobody has time to read in a duel.
  if (leaving_ || tree()->stage().path() == Net::DUEL_SCENE) return;
  const SaveFile::Trouble trouble = game().file.trouble();
  if (trouble.open_elsewhere) {
    leaving_ = true;
    return tell("The game is open already"_t, "Go on in its other window."_t, {}, "Exit"_t);
  }
  if (!trouble.unsaved && std::exchange(told_unsaved_, false)) {
    card_->close();
    game().notice.raise(I18n::text("The game is saved again"_t));
  }
  if (card_ && card_->is_open()) return;
  if (!trouble.aside.empty() && !std::exchange(told_aside_, true)) {
    tell("A new game begins"_t,
         trouble.newer ? "The saved game comes from a newer version. It is kept here:"_t
                       : "The saved game cannot be read. It is kept here:"_t,
         trouble.aside);
  } else if (trouble.unsaved && !std::exchange(told_unsaved_, true)) {
    tell("The game cannot be saved"_t, "It is tried again every few seconds."_t,
         translated(trouble.unsaved.reason()));
  }
}

}  // namespace kelbrin
