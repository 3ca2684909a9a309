// The small red marks on the buttons of the HUD: how many things wait there, or that something
// does.
#pragma once

#include "engine/control.h"

namespace kelbrin {

// One badge a host. A number when it is asked for and above 0, else a dot; none for 0 and less.
void show_badge(Control* host, int64_t count, bool with_number);

}  // namespace kelbrin
