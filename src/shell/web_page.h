// What the game and the web page around it tell each other. Does nothing outside browsers.
#pragma once

#include <functional>

namespace kelbrin::WebPage {

// The program is up. Calls "window.kelbrinReady", where the page has it.
void ready();
// The player wants to leave. Calls "window.kelbrinLeave", where the page has it.
void leave();
// From now on the page's call of "window.kelbrinBack" runs this; an empty function ends that.
void on_back(std::function<void()> call);

}  // namespace kelbrin::WebPage
