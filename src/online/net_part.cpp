#include "online/net_part.h"

#include "game/game.h"
#include "online/session.h"

namespace kelbrin {

void NetPart::send(const Dict& message) {
  session_.send(message);
}

void NetPart::show_notice(const std::string& text) {
  if (game_ && !text.empty()) game_->notice.raise(text);
}

}  // namespace kelbrin
