/*
 * Finds in the loaded content how things are drawn and turns a tank's running effects into a list
 * that tint can colour. The looks are references into that content or to a static empty look, so
 * callers get something to draw even for an unknown id.
 */
#include "duel/duel_effects.h"

#include <algorithm>
#include <cmath>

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

Color item_color(std::string_view kind) {
  const auto* found = std::ranges::find(ITEMS, kind, &ItemLook::kind);
  return found == std::end(ITEMS) ? Color{} : found->color;
}

std::vector<Active> active(const DuelTables& tables, const DuelTankState& tank) {
  std::vector<Active> running;
  // Effects pair with the tables by index; the shorter list ends the loop.
  for (size_t i = 0; i < std::min(tank.effects.size(), tables.effects.size()); ++i) {
    const RunningEffect& effect = tank.effects[i];
    if (effect.left > 0) running.push_back({tables.effects[i].id, effect.left, effect.level});
  }
  return running;
}

Color tint(const std::vector<Active>& effects, double time) {
  for (const Active& effect : effects) {
    // An effect without a tint leaves the choice to the next one. The share of the colour swings
    // between 0.3 and 1.0, one full swing per 0.79 of time.
    if (const auto& color = look(effect.id).tint)
      return Color{}.mix(*color, static_cast<float>(0.65 + 0.35 * std::sin(8 * time)));
  }
  return {};
}

}  // namespace kelbrin::DuelEffects
