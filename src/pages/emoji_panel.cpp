#include "pages/emoji_panel.h"

#include "core/text.h"
#include "engine/button.h"
#include "kit/tokens.h"

namespace kelbrin {

EmojiPanel::EmojiPanel() : TileGrid(UiKit::TOUCH) {
  own("h_separation", 6);
  for (const char32_t emoji : EMOJI) {
    const std::string text = from_characters({&emoji, 1});
    add<Button>(text)->look("EmojiAction")->on_press([this, text] { picked(text); });
  }
}

}  // namespace kelbrin
