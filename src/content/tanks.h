// Tank kinds: hit points, driving numbers, five weapons (one for each star), looks, march bonuses.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/failure.h"
#include "core/geometry.h"
#include "core/messages.h"
#include "core/value.h"

namespace kelbrin {

struct ModuleRecord;

// What a weapon does not say, the view decides.
struct WeaponLook {
  std::optional<Color> color;
  std::optional<double> shell;  // radius of the shell's head, px
  std::optional<double> size;   // drawn as a fireball of this size
  std::string cloud;            // the pool it leaves, if any
  std::optional<double> boom;   // calibre of its explosions
  std::optional<double> crater;
  std::optional<int> fire_level;
};

struct TankWeapon {
  std::string id;
  Text name;
  // All numbers of the weapon in one flat row; counts are whole numbers. The duel tunes copies of
  // it.
  View<> row;
  WeaponLook look;
};

struct TankLook {
  Text name, about;
  std::optional<Color> shell, ultimate, color, tint;
};

struct TankKind {
  static constexpr int STARS = 5;

  std::string id;
  Text name, about;
  std::string model, icon;  // file names, see `Modules::file`
  View<> stats;             // the duel tunes copies of it
  std::array<TankWeapon, STARS> weapons;
  TankLook look;
  std::vector<std::pair<std::string, double>> expedition;  // march bonus → fraction (0.1 = +10 %)

  double expedition_bonus(std::string_view key) const;
};

struct TankTable {
  std::vector<TankKind> kinds;  // the first one is the default everywhere

  const TankKind* find(std::string_view id) const;
  const TankWeapon* weapon(std::string_view id) const;
};

// Questions about the tanks in use now. Pointers hold until the next `Modules::rescan`.
namespace Tanks {

const std::vector<TankKind>& kinds();
const TankKind* find(std::string_view id);
// Id of the default kind, or "" when there is none.
std::string first();

// Empty when a module's data is usable, else the reason.
Failure validate(const View<>& data);
TankTable make_table(const std::vector<const ModuleRecord*>& modules);

}  // namespace Tanks
}  // namespace kelbrin
