// Faults of an open page that can be found without looking at it.
#pragma once

#include <string>
#include <vector>

#include "engine/control.h"

namespace kelbrin {

// A word broken inside, a text cut, a control out of reach, a list with room for less than three of
// its rows, a scroll bar for a few units. The page must be laid out; nothing is drawn.
std::vector<std::string> page_faults(const Control& page);

}  // namespace kelbrin
