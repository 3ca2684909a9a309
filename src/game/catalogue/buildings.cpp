#include "game/catalogue/buildings.h"

#include <algorithm>
#include <cmath>

#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/troops.h"
#include "game/i18n.h"

namespace kelbrin {

// One building a row, with its text below.
// clang-format off
constinit const std::array<BuildingType, 16> Buildings::TYPES = {{
    {.id = "hq", .name = "HQ"_t, .width = 5, .height = 5, .time_k = 1.0, .cost_k = 1.0,
     .power_k = 3.0, .action = "quests", .box_height = 2.4,
     .about = "Maps, field telephones and the last working coffee machine: no building on the "
              "base can outgrow its HQ."_t},
    {.id = "refinery", .name = "Ore Plant"_t, .width = 4, .height = 4, .time_k = 0.45,
     .cost_k = 0.35, .power_k = 0.5, .produces = Res::GOLD, .rate = 400, .box_height = 1.6,
     .about = "A truck brings the ore, the plant turns it into gold, and the foreman swears that "
              "not a gram goes missing."_t},
    {.id = "steel", .name = "Steel Mill"_t, .width = 3, .height = 3, .time_k = 0.45,
     .cost_k = 0.35, .power_k = 0.5, .produces = Res::STEEL, .rate = 260, .box_height = 1.8,
     .about = "Melts down scrap and old grudges and rolls them into steel for tanks and walls."_t},
    {.id = "derrick", .name = "Oil Rig"_t, .width = 2, .height = 2, .time_k = 0.45,
     .cost_k = 0.35, .power_k = 0.5, .produces = Res::OIL, .rate = 160, .box_height = 2.2,
     .about = "Pumps oil day and night; the crew stopped hearing the noise years ago."_t},
    {.id = "barracks", .name = "Barracks"_t, .width = 3, .height = 3, .time_k = 0.7,
     .cost_k = 0.5, .power_k = 1.0, .trains = "inf", .action = "train", .page = "screen.troops",
     .box_height = 1.2,
     .about = "Turns lads with backpacks into infantry; boots come in two sizes, too big and "
              "too small."_t},
    {.id = "factory", .name = "Tank Factory"_t, .width = 4, .height = 4, .time_k = 0.7,
     .cost_k = 0.55, .power_k = 1.0, .trains = "tank", .action = "train",
     .page = "screen.troops", .box_height = 1.6,
     .about = "Builds tanks that start at the first kick, or at the second if the winter is a "
              "hard one."_t},
    {.id = "artillery", .name = "Artillery Park"_t, .width = 3, .height = 3, .time_k = 0.7,
     .cost_k = 0.55, .power_k = 1.0, .trains = "art", .action = "train", .page = "screen.troops",
     .box_height = 1.1,
     .about = "Trains crews who can tell a mortar from a howitzer by ear, and who answer every "
              "question with \"What?\""_t},
    {.id = "hospital", .name = "Hospital"_t, .width = 3, .height = 3, .time_k = 0.55,
     .cost_k = 0.4, .power_k = 0.8, .action = "heal", .page = "screen.troops", .box_height = 1.3,
     .about = "Patches up the wounded and sends them back to their units; whoever finds no bed "
              "here does not come back."_t},
    {.id = "recruit", .name = "Recruitment Post"_t, .width = 2, .height = 2, .time_k = 0.55,
     .cost_k = 0.4, .power_k = 0.8, .action = "recruit", .page = "screen.heroes",
     .box_height = 1.1,
     .about = "A poster, a table and hot tea: heroes sign up here, and every so often one "
              "joins for free."_t},
    {.id = "comms", .name = "Comms Hub"_t, .width = 2, .height = 2, .time_k = 0.55,
     .cost_k = 0.4, .power_k = 0.8, .action = "alliance", .page = "screen.alliance",
     .box_height = 2.6,
     .about = "One call, and your allies lend a hand with whatever takes too long."_t},
    {.id = "lab", .name = "Research Center"_t, .width = 3, .height = 3, .time_k = 0.8,
     .cost_k = 0.6, .power_k = 1.0, .action = "research", .page = "screen.research",
     .box_height = 1.6,
     .about = "Chalk, professors and the occasional bang: new technology for the economy and "
              "the front."_t},
    {.id = "command", .name = "Command Post"_t, .width = 3, .height = 3, .time_k = 0.6,
     .cost_k = 0.45, .power_k = 0.8, .action = "march",
     .about = "Decides how many squads are out at once and how many soldiers march in each."_t},
    {.id = "depot", .name = "Warehouse"_t, .width = 3, .height = 3, .time_k = 0.5, .cost_k = 0.4,
     .power_k = 0.6, .box_height = 1.1,
     .about = "Thick doors and one strict storekeeper: raiders leave without whatever lies in "
              "here."_t},
    {.id = "power", .name = "Power Plant"_t, .width = 3, .height = 3, .time_k = 0.8,
     .cost_k = 0.6, .power_k = 1.0, .box_height = 2.0,
     .about = "Keeps every machine on the base humming, and a machine that hums produces more."_t},
    {.id = "radar", .name = "Radar"_t, .width = 2, .height = 2, .time_k = 0.55, .cost_k = 0.45,
     .power_k = 0.8, .action = "march", .box_height = 1.8,
     .about = "Turns day and night and logs all that flies, geese included. That seems to be all, "
              "until one day the HQ refuses to grow without it."_t},
    {.id = "tesla", .name = "Storm Tower"_t, .width = 2, .height = 2, .time_k = 0.6,
     .cost_k = 0.45, .power_k = 1.2, .box_height = 2.6,
     .about = "Greets raiders with lightning while they are still looking for the gate."_t},
}};
// clang-format on

namespace Buildings {
namespace {

// What the headquarters asks for at the levels 2 to 10 …
constexpr std::string_view HQ_NEEDS[] = {"refinery_1", "barracks", "steel_1", "hospital", "factory",
                                         "comms",      "lab",      "command", "power"};
// … and in turn from level 11 on.
constexpr std::string_view HQ_CYCLE[] = {"barracks", "lab",      "factory", "comms", "artillery",
                                         "command",  "hospital", "recruit", "radar", "depot"};
constexpr int64_t CYCLE_SIZE = std::size(HQ_CYCLE);
constexpr int64_t CYCLE_FROM = 11;
// From here on the Power Plant is always asked for as well.
constexpr int64_t POWER_FROM = 20;

constexpr BuildingType UNKNOWN;

const BuildingType& row(std::string_view type) {
  const BuildingType* found = def(type);
  return found ? *found : UNKNOWN;
}

// Levels come from stored states: whatever they hold, the arithmetic below must not overflow.
int64_t sane(int64_t level) {
  return std::clamp<int64_t>(level, 0, 1000);
}

// A plot of a switched-off building gives way to the next one of the cycle.
std::string_view enabled_need(std::string_view slot_id) {
  for (int64_t tries = 0; tries < CYCLE_SIZE && !Features::slot(slot_id); ++tries) {
    const auto* at = std::find(std::begin(HQ_CYCLE), std::end(HQ_CYCLE), slot_id);
    const int64_t next = at == std::end(HQ_CYCLE) ? 0 : (at - HQ_CYCLE + 1) % CYCLE_SIZE;
    slot_id = HQ_CYCLE[next];
  }
  return slot_id;
}

}  // namespace

const BuildingSlot* slot(PlotId slot_id) {
  for (const BuildingSlot& one : SLOTS) {
    if (one.id == slot_id) return &one;
  }
  return nullptr;
}

const BuildingType* def(std::string_view type) {
  for (const BuildingType& one : TYPES) {
    if (one.id == type) return &one;
  }
  return nullptr;
}

std::string_view type_of(PlotId slot_id) {
  const BuildingSlot* found = slot(slot_id);
  return found ? found->type : std::string_view();
}

std::string name_of(std::string_view type) {
  const BuildingType* found = def(type);
  return found ? I18n::text(found->name) : std::string(type);
}

std::pair<int, int> size_of(std::string_view type) {
  return {row(type).width, row(type).height};
}

int tier(int64_t level) {
  int found = 0;
  for (int i = 0; i < static_cast<int>(TIER_FROM.size()); ++i) {
    if (level >= TIER_FROM[i]) found = i;
  }
  return found;
}

int64_t nice(double value) {
  if (!(value >= 100)) return to_nearest(value);
  double step = 1;
  while (value / step >= 100 && step < 1e17) step *= 10;
  return to_nearest(std::round(value / step) * step);
}

ResourceCost cost(std::string_view type, int64_t level) {
  const double k = row(type).cost_k;
  const double gold =
      level <= 1 ? 100 * k : 150 * k * std::pow(1.5, static_cast<double>(level - 2));
  Dict cost{{Res::GOLD, nice(gold)}};
  if (level >= 4) cost.set(Res::STEEL, nice(gold * 0.6));
  if (level >= 8) cost.set(Res::OIL, nice(gold * 0.35));
  return cost;
}

double build_seconds(std::string_view type, int64_t level) {
  const double k = row(type).time_k;
  if (level <= 1) return std::max(3.0, 5 * k);
  return std::round(6 * k * std::pow(1.464, static_cast<double>(level - 2)));
}

int64_t power(std::string_view type, int64_t level) {
  const auto size = static_cast<double>(sane(level));
  return to_nearest(40 * row(type).power_k * size * size);
}

std::vector<Need> needs(PlotId slot_id, int64_t level) {
  if (level <= 1) return {};
  if (slot_id != "hq") return {{"hq", level}};
  const bool listed = level < CYCLE_FROM;
  const std::string_view wanted =
      listed ? HQ_NEEDS[level - 2] : HQ_CYCLE[(level - CYCLE_FROM) % CYCLE_SIZE];
  std::vector<Need> needs = {{enabled_need(wanted), level - 1}};
  if (!listed && level >= POWER_FROM) needs.push_back({"power", level - 1});
  return needs;
}

int64_t rate(std::string_view type, int64_t level) {
  if (level <= 0) return 0;
  return to_nearest(row(type).rate * std::pow(1.25, static_cast<double>(sane(level) - 1)));
}

std::string_view produces(std::string_view type) {
  return row(type).produces;
}

std::string_view trains(std::string_view type) {
  return row(type).trains;
}

int64_t batch(int64_t level) {
  return 10 + 10 * sane(level);
}

int64_t troop_tier(int64_t level) {
  return level <= 0 ? 0 : std::min<int64_t>(Troops::MAX_TIER, 1 + (sane(level) - 1) / 3);
}

int64_t hospital_capacity(int64_t level) {
  return level <= 0 ? 0 : 300 + 300 * sane(level);
}

int64_t help_limit(int64_t level) {
  return level <= 0 ? 0 : 5 + sane(level) / 3;
}

int64_t march_queues(int64_t level) {
  return level <= 0 ? 0 : 1 + sane(level) / 10;
}

int64_t march_size(int64_t level) {
  return 200 + 150 * sane(level);
}

int64_t protected_amount(int64_t level) {
  return level <= 0 ? 0 : nice(5000 * std::pow(1.3, static_cast<double>(sane(level) - 1)));
}

double power_bonus(int64_t level) {
  return 0.01 * static_cast<double>(sane(level));
}

int64_t tesla_defense(int64_t level) {
  return level <= 0 ? 0 : nice(1000 * std::pow(1.3, static_cast<double>(sane(level) - 1)));
}

int64_t recruit_hours(int64_t level) {
  return std::max<int64_t>(8, 24 - 16 * sane(level) / 30);
}

}  // namespace Buildings
}  // namespace kelbrin
