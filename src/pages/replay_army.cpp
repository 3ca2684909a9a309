#include "pages/replay_army.h"

#include <algorithm>
#include <cmath>

#include "game/catalogue/troops.h"

namespace kelbrin {

namespace {
// In view units.
constexpr double FIRST_LINE = 80, LINE_GAP = 86, FIGURE_GAP = 58;
constexpr double LINE_LENGTH = 330;  // fuller lines close up
}  // namespace

int ReplayArmy::Unit::figures() const {
  constexpr double NOBODY = 0.01;
  if (start <= 0 || now <= NOBODY) return 0;
  return static_cast<int>(std::clamp(std::ceil(FIGURES * now / start), 1.0, double(FIGURES)));
}

ReplayArmy::ReplayArmy(const View<>& troops, bool enemy) : enemy_(enemy) {
  for (int line = 0; line < static_cast<int>(Troops::FRONT_ORDER.size()); ++line) {
    const std::string_view cls = Troops::FRONT_ORDER[line];
    for (const auto& [troop, value] : troops) {
      const double count = value.num();
      if (Troops::class_of(troop) != cls || count <= 0) continue;
      units_.push_back({std::string(troop), cls, line, places_[line], count, count, count});
      places_[line] += units_.back().figures();
    }
  }
}

void ReplayArmy::begin_round(const View<>& counts) {
  for (Unit& unit : units_) unit.before = unit.now = counts.num(unit.troop);
}

void ReplayArmy::show(const View<>& counts, double share) {
  for (Unit& unit : units_) unit.now = lerp(unit.before, counts.num(unit.troop), share);
}

double ReplayArmy::power() const {
  double sum = 0;
  for (const Unit& unit : units_) sum += unit.now * double(Troops::power(unit.troop));
  return sum;
}

double ReplayArmy::power_share() const {
  double whole = 0;
  for (const Unit& unit : units_) whole += unit.start * double(Troops::power(unit.troop));
  return power() / std::max(whole, 1.0);
}

Vec2 ReplayArmy::toward() const {
  return Vec2{1, -0.62}.normalized() * (enemy_ ? -1 : 1);
}

Vec2 ReplayArmy::anchor(Vec2 view) const {
  return enemy_ ? Vec2{0.7 * view.x, 0.36 * view.y} : Vec2{0.3 * view.x, 0.66 * view.y};
}

Vec2 ReplayArmy::place(Vec2 view, const Unit& unit, int figure) const {
  const Vec2 ahead = toward(), across{ahead.y, -ahead.x};
  const int last = places_[unit.line] - 1;
  const double gap = std::min(FIGURE_GAP, LINE_LENGTH / std::max(last, 1));
  return anchor(view) + ahead * (FIRST_LINE - LINE_GAP * unit.line) +
         across * ((unit.place + figure - last / 2.0) * gap);
}

std::vector<Vec2> ReplayArmy::front(Vec2 view) const {
  constexpr double SOMEBODY = 0.5;
  std::vector<Vec2> places;
  int line = -1;  // units are listed from the front to the back
  for (const Unit& unit : units_) {
    if (unit.now <= SOMEBODY || (line >= 0 && unit.line != line)) continue;
    line = unit.line;
    for (int i = 0; i < unit.figures(); ++i) places.push_back(place(view, unit, i));
  }
  if (places.empty()) places.push_back(anchor(view));
  return places;
}

}  // namespace kelbrin
