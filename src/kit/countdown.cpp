#include "kit/countdown.h"

#include <algorithm>

#include "game/game_core.h"
#include "kit/page_body.h"

namespace kelbrin::UiKit {

void count_down(Label* label, const GameCore& core, double end,
                std::function<std::string(double)> text) {
  keep_current(label, [&core, end, text = std::move(text)] {
    return text(std::max(end - core.now(), 0.0));
  });
  fill_again_at(label, core, end);
}

// What is over already waits for the game's new state, which fills the page by itself.
void fill_again_at(Element* shown, const GameCore& core, double end) {
  if (core.now() >= end) return;
  shown->every(CLOCK_POLL, [&core, shown, end, told = false]() mutable {
    if (core.now() >= end && !std::exchange(told, true)) fill_page_around(*shown);
  });
}

void fill_page_around(const Element& shown) {
  if (auto* page = shown.above<PageBody>()) page->refresh();
}

}  // namespace kelbrin::UiKit
