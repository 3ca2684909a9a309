// Time that passes on a page. When it has run out, the page around it is filled again: what was
// waited for is there, or looks different now. Bars do the same (timer_bar.h).
#pragma once

#include <functional>
#include <string>

#include "engine/label.h"
#include "game/time_text.h"

namespace kelbrin {

class GameCore;

namespace UiKit {

constexpr double CLOCK_POLL = 0.25;  // seconds between two looks at the clock

// Has a label or button show what changes with time alone, like how long ago something was.
void keep_current(auto* shown, std::function<std::string()> text) {
  const auto show = [shown, text = std::move(text)] { shown->text(text()); };
  show();
  shown->every(CLOCK_POLL, show);
}
// Has a label show the time until `end` of the game's clock.
void count_down(Label* label, const GameCore& core, double end,
                std::function<std::string(double left)> text = clock_text);
// The same for what is shown without a time that moves.
void fill_again_at(Element* shown, const GameCore& core, double end);
void fill_page_around(const Element& shown);

}  // namespace UiKit
}  // namespace kelbrin
