#include "duel/duel_table.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "content/module_data.h"
#include "core/files.h"
#include "core/format.h"
#include "core/json_file.h"
#include "core/log.h"

namespace kelbrin::DuelTable {

namespace {

constexpr const char* PATH = "duel/balance.json";
constexpr std::string_view DELIVERIES[] = {"shell", "beam", "jet"};

struct Building {
  std::string id, material;
  double size = 0;
};
struct Table {
  double base_shot = 0;
  std::vector<Charge> charges;
  std::vector<Building> buildings;
  std::vector<Material> materials;
};

Table read_table() {
  Table table;
  const Result<Dict> data = read_json_dict(packaged_files(), PATH);
  if (!data) {
    log_error("duel", fill("DuelTable: не читается %s", {data.failure().reason()}));
    return table;
  }
  table.base_shot = (*data)["base_shot"].finite();
  const View<> charges = data->dict("charges"), buildings = data->dict("buildings"),
               materials = data->dict("materials");
  for (const auto& [id, value] : charges) {
    const View<> row = value.dict();
    table.charges.push_back({.id = std::string(id),
                             .delivery = row.text("delivery"),
                             .buildings = std::max(0.0, row["buildings"].finite(1)),
                             .complete = row.num("buildings", -1) >= 0,
                             .pierce = row.flag("pierce"),
                             .ignites = row.flag("ignites")});
  }
  for (const auto& [id, value] : buildings) {
    const View<> row = value.dict();
    table.buildings.push_back(
        {.id = std::string(id), .material = row.text("material"), .size = row["size"].finite()});
  }
  for (const auto& [id, value] : materials) {
    const View<> row = value.dict();
    table.materials.push_back({.id = std::string(id),
                               .hp = row["hp"].finite(1),
                               .pierced = row.flag("pierced"),
                               .burn = row["burn"].finite()});
  }
  return table;
}

const Table& table() {
  static const Table TABLE = read_table();
  return TABLE;
}

double hp_of(const Building& building) {
  const Material* material = module_data::find(table().materials, building.material);
  return std::max(0.0, building.size * table().base_shot * (material ? material->hp : 1));
}

}  // namespace

const Charge& charge(std::string_view name) {
  static const Charge NONE;
  const Charge* found = module_data::find(table().charges, name);
  return found ? *found : NONE;
}

const Material& material_of(std::string_view object) {
  static const Material NONE;
  const Building* building = module_data::find(table().buildings, object);
  const Material* found =
      building ? module_data::find(table().materials, building->material) : nullptr;
  return found ? *found : NONE;
}

std::string material_name(std::string_view object) {
  const Building* building = module_data::find(table().buildings, object);
  return building ? building->material : std::string();
}

double hp(std::string_view object) {
  const Building* building = module_data::find(table().buildings, object);
  return building ? hp_of(*building) : 0;
}

std::vector<std::string> buildings() {
  std::vector<std::string> ids;
  for (const Building& building : table().buildings) ids.push_back(building.id);
  return ids;
}

std::vector<std::string> problems() {
  std::vector<std::string> found;
  if (!(table().base_shot > 0)) found.push_back("base_shot должен быть больше 0");
  for (const Charge& charge : table().charges) {
    if (std::ranges::find(DELIVERIES, charge.delivery) == std::end(DELIVERIES)) {
      found.push_back(
          fill("заряд %s: delivery «%s» не из shell, beam, jet", {charge.id, charge.delivery}));
    }
  }
  for (const Charge& charge : table().charges) {
    if (!charge.complete) found.push_back(fill("заряд %s: нужен buildings ≥ 0", {charge.id}));
  }
  for (const Building& building : table().buildings) {
    if (!module_data::find(table().materials, building.material)) {
      found.push_back(fill("здание %s: нет материала «%s»", {building.id, building.material}));
    } else if (!(hp_of(building) > 0)) {
      found.push_back(fill("здание %s: прочность должна быть больше 0", {building.id}));
    }
  }
  return found;
}

}  // namespace kelbrin::DuelTable
