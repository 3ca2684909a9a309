// The emoji that a chat offers, as buttons.
#pragma once

#include <string>

#include "kit/tiles.h"

namespace kelbrin {

class EmojiPanel : public TileGrid {
 public:
  static constexpr std::u32string_view EMOJI =
      U"😀😃😄😁😆😅😂🤣😊😇🙂😉😍🥰😘😋😜🤪😎🤓🥳😏😒😔😕😭😢🥺😮😱😳😤😠😡🤬🤯🤔🤗🤭🙄😬😴🥱🤢💀"
      U"👍"
      U"👎👏🙏💪👋👌🤝"
      U"🔥💥💯🎉🏆👑🎯🚀💣💎💰🧨🚩";

  EmojiPanel();
  std::string_view kind() const override { return "EmojiPanel"; }

  Signal<const std::string&> picked;

 protected:
  void on_enter() override;

 private:
  void fit();
};

}  // namespace kelbrin
