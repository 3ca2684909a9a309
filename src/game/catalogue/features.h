// The feature switches of this build. A switch hides the way in (pages, buttons, plots); the rules
// behind it stay complete.
#pragma once

#include <string_view>

namespace kelbrin::Features {

// Shows everything that is still switched off: for tests, and for pictures of what is to come.
void reveal_all(bool on);

// An id that the table lacks is on.
bool on(std::string_view feature);
// A page id, also with ":" and a tab behind it.
bool screen(std::string_view page);
bool building(std::string_view type);
bool slot(std::string_view slot);
// Where a "go" button leads: "slot:" and a plot id, or a page.
bool target(std::string_view target);

}  // namespace kelbrin::Features
