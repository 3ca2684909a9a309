// Time that runs out on a page. When it is over, the page around it is filled again: what was
// waited for is there, or looks different now. Bars do the same (timer_bar.h).
#pragma once

#include <functional>
#include <string>

#include "engine/label.h"
#include "game/time_text.h"

namespace kelbrin {

class GameCore;

namespace UiKit {

// Has a label show the time until `end` of the game's clock.
void count_down(Label* label, const GameCore& core, double end,
                std::function<std::string(double left)> text = clock_text);
// The same for what is shown without a time that moves.
void fill_again_at(Element* shown, const GameCore& core, double end);
void fill_page_around(const Element& shown);

}  // namespace UiKit
}  // namespace kelbrin
