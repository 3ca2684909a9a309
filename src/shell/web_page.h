// What the game and the web page around it tell each other. Does nothing outside browsers.
#pragma once

#include <string_view>

#include "core/geometry.h"

namespace kelbrin {

// What stands on a field, but is drawn elsewhere than its depth says. Checks of the page aim at it.
class HasFoot {
 public:
  virtual Vec2 foot() const = 0;  // in its own coordinates

 protected:
  ~HasFoot() = default;
};

}  // namespace kelbrin

namespace kelbrin::WebPage {

// The game can be seen from now on. Calls "window.kelbrinReady", where the page has it, which may
// call "window.kelbrinBack" from then on: a request as that of a phone's back key.
void ready();
// The language that the game speaks from now on.
void speak(std::string_view language);
// The player wants to leave. Calls "window.kelbrinLeave", where the page has it.
void leave();

}  // namespace kelbrin::WebPage
