// Ready-made states for developers.
#pragma once

#include "core/value.h"

namespace kelbrin::DevStates {

// A base with HQ 12 in the middle of its next upgrade.
Dict mid_game();

}  // namespace kelbrin::DevStates
