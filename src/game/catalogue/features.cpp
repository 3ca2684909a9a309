#include "game/catalogue/features.h"

#include <algorithm>

namespace kelbrin::Features {
namespace {

constexpr bool is_on(std::string_view feature) {
  return std::ranges::any_of(
      SWITCHES, [feature](const Switch& one) { return one.feature == feature && one.on; });
}

constexpr bool has_needs(const Switch& one) {
  return std::ranges::all_of(one.needs,
                             [](std::string_view need) { return need.empty() || is_on(need); });
}

static_assert(std::ranges::all_of(SWITCHES,
                                  [](const Switch& one) { return !one.on || has_needs(one); }),
              "a feature is on without all those that it needs");

constexpr std::string_view SLOT_TARGET = "slot:";

bool all_revealed = false;

// Ids that no switch governs are on.
template <class Id>
bool judge(std::string_view id, Id Switch::* member) {
  if (id.empty() || all_revealed) return true;
  for (const Switch& one : SWITCHES) {
    if (std::string_view(one.*member) == id) return one.on;
  }
  return true;
}

}  // namespace

void reveal_all(bool on) {
  all_revealed = on;
}

bool on(FeatureId feature) {
  return judge(feature, &Switch::feature);
}

bool screen(std::string_view page) {
  return judge(page.substr(0, page.find(':')), &Switch::page);
}

bool building(std::string_view type) {
  return judge(type, &Switch::building);
}

bool slot(Buildings::PlotId slot) {
  return building(Buildings::type_of(slot));
}

bool target(std::string_view target) {
  if (target.starts_with(SLOT_TARGET)) return slot(target.substr(SLOT_TARGET.size()));
  return screen(target);
}

}  // namespace kelbrin::Features
