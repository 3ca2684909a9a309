#include "pages/emoji_panel.h"

#include "core/text.h"
#include "engine/button.h"
#include "engine/tree.h"
#include "kit/tokens.h"
#include "kit/view_shape.h"

namespace kelbrin {

EmojiPanel::EmojiPanel() : TileGrid(UiKit::TOUCH) {
  for (const char32_t emoji : EMOJI) {
    const std::string text = from_characters({&emoji, 1});
    add<Button>(text)->look("EmojiAction")->on_press(text, [this](const auto& text) {
      picked(text);
    });
  }
}

void EmojiPanel::on_enter() {
  tree()->view_resized.connect(this, &EmojiPanel::fit);
  fit();
}

// Messages need the height of low views more.
void EmojiPanel::fit() {
  own("h_separation", is_low(tree()->view_size()) ? 0 : 6);
}

}  // namespace kelbrin
