#include "game/catalogue/tech.h"

#include <cmath>

#include "content/tanks.h"
#include "core/format.h"
#include "core/message_id.h"

namespace kelbrin::Tech {
namespace {

struct Label {
  std::string_view key;
  MessageId text;
};
constexpr Label BONUS_TEXT[] = {
    {"all_hp", "Troop survivability on march"_t},
    {"all_def", "Troop defense on march"_t},
    {"all_atk", "Squad attack on march"_t},
    {"march_speed", "March speed"_t},
};

Text label_of(std::string_view key) {
  for (const Label& one : BONUS_TEXT) {
    if (one.key == key) return one.text;
  }
  return key;
}

}  // namespace

std::vector<std::string> kinds() {
  std::vector<std::string> ids;
  for (const TankKind& kind : Tanks::kinds()) ids.push_back(kind.id);
  return ids;
}

bool known(std::string_view kind) {
  return Tanks::find(kind) != nullptr;
}

Text name_of(std::string_view kind) {
  const TankKind* tank = Tanks::find(kind);
  if (!tank && !Tanks::kinds().empty()) tank = &Tanks::kinds().front();
  return tank ? tank->look.name : Text();
}

double bonus(std::string_view kind, std::string_view key) {
  const TankKind* tank = Tanks::find(kind);
  return tank ? tank->expedition_bonus(key) : 0;
}

std::vector<Row> expedition_rows(std::string_view kind) {
  std::vector<Row> rows;
  if (const TankKind* tank = Tanks::find(kind)) {
    for (const auto& [key, share] : tank->expedition) {
      rows.push_back({label_of(key), fill("+%d %%", {to_nearest(share * 100)})});
    }
  }
  return rows;
}

}  // namespace kelbrin::Tech
