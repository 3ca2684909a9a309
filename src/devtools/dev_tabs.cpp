#include "devtools/dev_tabs.h"

#include "battle/duel_tune.h"
#include "content/element_ramps.h"
#include "core/json.h"
#include "devtools/dev_sheet.h"
#include "devtools/theme_tune.h"
#include "duel/duel_balance.h"

namespace kelbrin {

namespace {

int64_t entries_in(const View<>& groups) {
  int64_t count = 0;
  for (const auto& [name, rows] : groups) count += rows.dict().size();
  return count;
}

DevPayload payload_of(std::initializer_list<std::string_view> members) {
  const View<> all = DevSheet::report_tune();
  DevPayload payload;
  for (const std::string_view member : members) {
    payload.tune.set(member, all[member]);
    payload.count += member == "component" ? entries_in(all.dict(member)) : all.dict(member).size();
  }
  return payload;
}

DevPayload theme_payload() {
  List lines;
  for (const std::string& line : DevThemeTune::diff_lines()) lines.add(line);
  return {{{"theme", lines}}, DevThemeTune::count()};
}

DevPayload balance_payload() {
  Dict drawn;
  const DuelTune& tune = DuelTune::now();
  if (!nearly_equal(tune.flight, DuelTune::FLIGHT)) drawn.set("shell_fly", tune.flight);
  if (!nearly_equal(tune.turret_fix, 0)) drawn.set("turret_fix_deg", tune.turret_fix * 180 / PI);
  const View<> ramps = Elements::ramp_diff();
  DevPayload payload{{{"balance", DuelBalance::diff()}}, DuelBalance::count()};
  payload.count += int64_t(drawn.size()) + entries_in(ramps);
  if (!drawn.empty()) payload.tune.set("duel_draw", drawn);
  if (!ramps.empty()) payload.tune.set("element_ramp", ramps);
  return payload;
}

constexpr DevTab TABS[] = {
    {"go", "Переходы", DevTabs::go},
    {"view", "Вид", DevTabs::view},
    {"water", "Вода", DevTabs::water, [] { return payload_of({"water"}); }, DevTabs::water_closing},
    {"falls", "Водопад", DevTabs::falls, [] { return payload_of({"component"}); }},
    {"item", "Предмет", DevTabs::item, [] { return payload_of({"sprite", "kind"}); }},
    {"game", "Игра", DevTabs::game},
    {"balance", "Баланс", DevTabs::balance, balance_payload, nullptr, DevTabs::adopt_balance},
    {"ui", "Компоненты", DevTabs::ui, theme_payload, DevTabs::ui_closing},
    {"service", "Сервис", DevTabs::service},
};

}  // namespace

std::span<const DevTab> dev_tabs() {
  return TABS;
}

}  // namespace kelbrin
