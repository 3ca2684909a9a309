// The feature switches of this build. A switch hides the way in (pages, buttons, plots); the rules
// behind it stay complete.
#pragma once

#include <array>
#include <string_view>

#include "core/name.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/pages.h"

namespace kelbrin::Features {

struct Switch {
  std::string_view feature;
  bool on;
  PageName page = {};              // opened only with the feature
  std::string_view building = {};  // type that stands only with the feature
  // Other features that this one sends players to.
  std::array<std::string_view, 4> needs = {};

  constexpr operator std::string_view() const { return feature; }
};

inline constexpr Switch SWITCHES[] = {
    {"backpack", true, "screen.inventory"},
    {"alliance", true, "screen.alliance"},
    {"events", false, "screen.events", {}, {"heroes"}},
    {"rewards", false, "screen.rewards", {}, {"daily", "alliance", "shop"}},
    {"shop", true, "screen.store"},
    {"vip", false},
    {"power", true},
    {"daily", false, {}, {}, {"heroes", "research", "conquest", "alliance"}},
    {"research", false, "screen.research", "lab"},
    {"heroes", false, "screen.heroes", "recruit"},
    {"tech", true, "screen.tech"},
    {"conquest", false, "screen.conquest", {}, {"heroes"}},
    {"arena", true, "screen.arena"},
    {"search", false},
};
using FeatureId = Id<SWITCHES>;

// Shows everything that is still switched off: for tests, and for pictures of what is to come.
void reveal_all(bool on);

// An id that the table lacks is on.
bool on(FeatureId feature);
// A page id, also with ":" and a tab behind it.
bool screen(std::string_view page);
bool building(std::string_view type);
bool slot(Buildings::PlotId slot);
// Where a "go" button leads: "slot:" and a plot id, or a page.
bool target(std::string_view target);

}  // namespace kelbrin::Features
