// The way into the developer tools. Release builds never call it, so they hold none of them.
#pragma once

namespace kelbrin {

// Puts the developer sheet behind the switchboard of the kit, which HUD and duel ask for it, and
// registers the developers' own scenes.
void add_devtools();

}  // namespace kelbrin
