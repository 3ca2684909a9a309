#include "duel/duel_effects.h"

namespace kelbrin::DuelEffects {

const TankLook& tank(std::string_view kind) {
  static const TankLook NONE;
  const TankTable& table = Modules::content()->tanks;
  if (const TankKind* found = table.find(kind)) return found->look;
  return table.kinds.empty() ? NONE : table.kinds.front().look;
}

const WeaponLook& weapon_look(std::string_view weapon) {
  static const WeaponLook NONE;
  const TankWeapon* found = Modules::content()->tanks.weapon(weapon);
  return found ? found->look : NONE;
}

const EffectLook& look(std::string_view effect) {
  static const EffectLook NONE;
  const EffectKind* found = Modules::content()->effects.find(effect);
  return found ? found->look : NONE;
}

}  // namespace kelbrin::DuelEffects
