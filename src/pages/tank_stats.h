// What a duel tank can do: its numbers, and one of two sections, the five weapons of the arena or
// what it gives a march. All numbers are those in force now, tuned ones included.
#pragma once

#include <memory>
#include <string_view>

#include "engine/containers.h"
#include "kit/spread.h"

namespace kelbrin::TankStats {

// In two columns where there is room.
std::unique_ptr<Spread> numbers(std::string_view kind);

// The switch between the sections and the chosen one. The choice holds for all tanks while the
// program runs.
void fill(Element* container, std::string_view kind);

// What the tank's weapon of that star does: "2 × 12", and "1,6 s · 7 cells · blast".
struct Weapon {
  std::string damage, more;
};
Weapon weapon(std::string_view kind, int star);

}  // namespace kelbrin::TankStats
