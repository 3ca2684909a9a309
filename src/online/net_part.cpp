#include "online/net_part.h"

#include "game/game.h"
#include "game/i18n.h"
#include "online/session.h"

namespace kelbrin {

void NetPart::send(const View<>& message) {
  session_.send(message);
}

bool NetPart::deliver(const View<>& message) {
  if (session_.deliver(message)) return true;
  show_notice(I18n::text(GameLink::LOST));
  return false;
}

void NetPart::show_notice(const std::string& text) {
  if (game_ && !text.empty()) game_->notice.raise(text);
}

}  // namespace kelbrin
