// Who leads the troops and who could: what the pages about heroes ask and do.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/value.h"

namespace kelbrin {

class Game;
class GameCore;

namespace HeroLineup {

inline constexpr size_t PLACES = 3;
using HeroIds = std::vector<std::string_view>;

// In display order.
HeroIds owned(const GameCore& core);
// The owned ones outside the lineup.
HeroIds free(const GameCore& core);
HeroIds strongest_first(const GameCore& core, HeroIds heroes);
int64_t power(const GameCore& core, std::string_view hero);

// The strongest heroes, of different classes as long as there are any.
List best(const GameCore& core);

bool has(const GameCore& core, std::string_view hero);
void add(Game& game, std::string_view hero);
void remove(Game& game, std::string_view hero);

}  // namespace HeroLineup
}  // namespace kelbrin
