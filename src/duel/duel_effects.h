// How tanks, weapons and effects look, for everything that shows them. The answers hold until the
// next content refresh.
#pragma once

#include <string_view>

#include "content/modules.h"

namespace kelbrin::DuelEffects {

// An unknown kind looks like the first one; without any tank the look is empty.
const TankLook& tank(std::string_view kind);
// Empty for what is not there.
const WeaponLook& weapon_look(std::string_view weapon);
const EffectLook& look(std::string_view effect);

}  // namespace kelbrin::DuelEffects
