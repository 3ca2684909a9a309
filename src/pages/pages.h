// All pages that the HUD opens over a field.
#pragma once

namespace kelbrin {

// Registers them under the scenes that `HUD_SCREENS` names.
void add_pages();

}  // namespace kelbrin
