// First-time hints: short cards, each shown once when the player first meets the matter.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "core/message_id.h"

namespace kelbrin {

class GameCore;

struct Tip {
  std::string_view id;
  MessageId title;
  std::string_view art = {};   // name of a building picture
  std::string_view icon = {};  // packaged picture, when there is no art
  MessageId text = {};         // paragraphs parted by blank lines
};

struct TipCard {
  std::string id;
  MessageId title;
  MessageId body;
  std::string icon;
  MessageId action;
};

namespace Tips {

extern const std::array<Tip, 35> CARDS;

bool has(std::string_view id);
// Title, body and icon are empty for an unknown id.
TipCard card(std::string_view id);
bool seen(const GameCore& core, std::string_view id);
void mark(GameCore& core, std::string_view id);
// Older games may hold any.
void forget_unknown(GameCore& core);

}  // namespace Tips
}  // namespace kelbrin
