#include "content/tanks.h"

#include <algorithm>

#include "content/module_data.h"
#include "content/modules.h"
#include "core/format.h"
#include "core/log.h"

namespace kelbrin {

namespace {

constexpr std::string_view WHOLE[] = {"hp", "dmg", "edge", "shots", "volley", "charges", "level"};

// The ways a weapon can fire, and the numbers each needs besides damage and reload.
struct Block {
  std::string_view name;
  std::vector<std::string_view> needs;
};
const Block BLOCKS[] = {{"shell", {}},
                        {"beam", {"range", "speed", "length", "width"}},
                        {"jet", {"burn", "jet", "range"}}};

const Block* block_of(std::string_view name) {
  for (const Block& block : BLOCKS) {
    if (block.name == name) return &block;
  }
  return nullptr;
}

Failure weapon_problem(const Value& entry) {
  const View<> weapon = entry.dict();
  const std::string id = weapon.text("id");
  if (id.empty()) return "every weapon needs an id";
  const Block* block = block_of(weapon.view("block"));
  if (!block) return fill("weapon %s: unknown block \"%s\"", {id, weapon.text("block")});
  const View<> params = weapon.dict("params");
  if (!params.has("dmg") || !params.has("reload"))
    return fill("weapon %s: params need dmg and reload", {id});
  for (const std::string_view name : block->needs) {
    if (!params.has(name))
      return fill("weapon %s: block %s needs params.%s", {id, block->name, name});
  }
  return {};
}

WeaponLook weapon_look(const View<>& look) {
  const auto fire_level = module_data::number(look, "fire_level");
  return {.color = module_data::color(look["color"]),
          .shell = module_data::number(look, "shell"),
          .size = module_data::number(look, "size"),
          .cloud = look.text("cloud"),
          .boom = module_data::number(look, "boom"),
          .crater = module_data::number(look, "crater"),
          .fire_level = fire_level ? std::optional(std::clamp<int>(to_whole(*fire_level), 1, 5))
                                   : std::nullopt};
}

TankWeapon weapon_of(const View<>& data) {
  TankWeapon weapon{.id = data.text("id"), .look = weapon_look(data.dict("look"))};
  weapon.name = data["name"].is_text() ? module_data::message(data, "name") : Text(weapon.id);
  Dict row = module_data::with_whole(data.dict("params"), WHOLE);
  const View<> effects = module_data::with_whole(data.dict("effects"), WHOLE);
  for (const auto& [key, value] : effects) {
    if (!row.has(key)) row.set(key, value);
  }
  if (data["charge"].is_text()) row.set("charge", data["charge"]);
  if (data.view("block") == "beam") row.set("beam", true);
  weapon.row = row;
  return weapon;
}

TankKind kind_of(const ModuleRecord& module) {
  const View<>& data = module.data;
  const View<> look = data.dict("look");
  Dict stats = module_data::with_whole(data.dict("stats"), WHOLE);
  for (const auto& [key, otherwise] : {std::pair{"star_hp", 0.0}, std::pair{"weight", 1.0}}) {
    stats.set(key, stats.num(key, otherwise));
  }
  TankKind kind{.id = module.id,
                .name = module_data::message(data, "name"),
                .about = module_data::message(data, "about"),
                .model = data.text("model"),
                .icon = data.text("icon"),
                .stats = stats};
  const Views<> weapons = data.list("weapons");
  for (int star = 0; star < TankKind::STARS; ++star)
    kind.weapons[star] = weapon_of(weapons[star].dict());
  kind.look = {.name = kind.name,
               .about = kind.about,
               .shell = module_data::color(look["shell"]),
               .ultimate = module_data::color(look["ultimate"]),
               .color = module_data::color(look["color"]),
               .tint = module_data::color(look["tint"])};
  const View<> expedition = data.dict("expedition");
  for (const auto& [key, value] : expedition) {
    if (module_data::number(expedition, key)) kind.expedition.emplace_back(key, value.num());
  }
  return kind;
}

}  // namespace

double TankKind::expedition_bonus(std::string_view key) const {
  for (const auto& [name, value] : expedition) {
    if (name == key) return value;
  }
  return 0;
}

const TankKind* TankTable::find(std::string_view id) const {
  return module_data::find(kinds, id);
}

const TankWeapon* TankTable::weapon(std::string_view id) const {
  for (const TankKind& kind : kinds) {
    for (const TankWeapon& weapon : kind.weapons) {
      if (weapon.id == id) return &weapon;
    }
  }
  return nullptr;
}

namespace Tanks {

const std::vector<TankKind>& kinds() {
  return Modules::content()->tanks.kinds;
}
const TankKind* find(std::string_view id) {
  return Modules::content()->tanks.find(id);
}
std::string first() {
  return kinds().empty() ? std::string() : kinds().front().id;
}

Failure validate(const View<>& data) {
  for (const char* name : {"name", "model"}) {
    if (data.view(name).empty()) return fill("needs \"%s\"", {name});
  }
  if (!(data.dict("stats").num("hp") > 0)) return "needs stats.hp > 0";
  const Views<> weapons = data.list("weapons");
  if (weapons.size() != TankKind::STARS) {
    return fill("needs exactly %d weapons (one per star)", {TankKind::STARS});
  }
  for (const Value& weapon : weapons) {
    if (Failure problem = weapon_problem(weapon)) return problem;
  }
  return {};
}

TankTable make_table(const std::vector<const ModuleRecord*>& modules) {
  TankTable table;
  for (const ModuleRecord* module : modules) {
    TankKind kind = kind_of(*module);
    const auto taken = [&](const TankWeapon& weapon) {
      return table.weapon(weapon.id) ||
             std::ranges::count(kind.weapons, weapon.id, &TankWeapon::id) > 1;
    };
    if (std::ranges::any_of(kind.weapons, taken)) {
      log_warning("tanks", fill("%s: weapon id already used by another tank", {kind.id}));
      continue;
    }
    table.kinds.push_back(std::move(kind));
  }
  return table;
}

}  // namespace Tanks
}  // namespace kelbrin
