#include "pages/tank_stats.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "content/tanks.h"
#include "core/format.h"
#include "core/text.h"
#include "duel/duel_balance.h"
#include "duel/duel_effects.h"
#include "game/catalogue/tech.h"
#include "game/i18n.h"
#include "game/rules/march_rules.h"
#include "kit/page_parts.h"
#include "kit/selectors.h"
#include "shell/client.h"

namespace kelbrin::TankStats {

using namespace UiKit;

namespace {

constexpr std::string_view ARENA = "arena", TRIP = "trip";

// With a comma in every language, and without zeros at the end.
std::string number(double value, int decimals = 1) {
  std::string text = fixed(value, decimals);
  if (text.find('.') != std::string::npos) {
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
  }
  std::ranges::replace(text, '.', ',');
  return text;
}

std::string times(double factor) {
  return "×" + number(factor, 2);
}

std::string percent(double share) {
  return std::to_string(to_nearest(share * 100)) + " %";
}

// The speed that is left to whom the weapon hits.
double slowing(const DuelTables& tables, const DuelWeapon& weapon) {
  const int effect = weapon.hit_effect >= 0 ? weapon.hit_effect : weapon.effect;
  return effect >= 0 ? tables.effects[effect].levels[0].speed : 1;
}

// Lines break between parts, never inside one.
std::string joined(const std::vector<std::string>& parts) {
  std::string text;
  for (const std::string& part : parts) {
    if (!text.empty()) text += "\u00A0· ";
    for (const char c : part) c == ' ' ? text += "\u00A0" : text += c;
  }
  return text;
}

void show_trip(Column* card, std::string_view kind) {
  for (const Tech::Row& row : Tech::expedition_rows(kind))
    card->add(pair(row.label, row.value, OK));
  const Views<> busy = MarchRules::busy_tanks(game().core);
  if (std::ranges::any_of(busy, [kind](const Value& tank) { return tank.view() == kind; })) {
    card->add(label("On a march now."_t, 22, DIM));
  }
}

void show_weapons(Column* card, std::string_view kind) {
  const TankKind* tank = Tanks::find(kind);
  if (!tank) return;
  for (int star = 1; star <= TankKind::STARS; ++star) {
    if (star > 1) card->add<Plate>()->look("RowRule")->pointer(Pointer::IGNORE);
    const Weapon weapon = TankStats::weapon(kind, star);
    Column* rows = card->add<Column>()->gap(0);
    Row* line = rows->add(row(8));
    line->add(label(stars(star, star), 20, GOLD))->fit_y(Fit::BEGIN);
    line->add(title_row(tank->weapons[star - 1].name, weapon.damage, TEXT, 22))->expand_x();
    rows->add(label(weapon.more, 18, DIM, true));
  }
}

}  // namespace

Weapon weapon(std::string_view kind, int star) {
  const auto tables = DuelBalance::tables();
  const TankKind* known = Tanks::find(kind);
  if (!known || !tables->has_tank(kind)) return {};
  const int tank = tables->tank_index(kind), id = tables->weapon_id(tank, star);
  const DuelWeapon& weapon = tables->weapons[id];

  std::string damage = std::to_string(to_nearest(tables->damage(tank, star, id)));
  if (weapon.shots > 1) damage = std::to_string(weapon.shots) + " × " + damage;
  if (weapon.volley > 1) damage = I18n::fmt("%d × %s per burst"_t, {weapon.volley, damage});
  const std::string reload = number(weapon.reload);
  std::vector<std::string> parts;
  if (weapon.burn > 0) {
    damage = I18n::fmt("%s/s"_t, {damage});
    parts = {I18n::fmt("fire %s s"_t, {number(weapon.burn)}), I18n::fmt("reload %s s"_t, {reload})};
  } else {
    parts = {I18n::fmt("%s s"_t, {reload})};
  }
  // Shells without a range of their own fly as far as any.
  if (known->weapons[star - 1].row.has("range")) {
    parts.push_back(I18n::fmt("%s cells"_t, {number(weapon.range)}));
  }
  if (weapon.beam) parts.push_back(I18n::text("beam"_t));
  if (weapon.zone) {
    const DuelElement* element = weapon.element >= 0 ? &tables->elements[weapon.element] : nullptr;
    const bool burns = element && element->id == "fire";
    const double time = element ? element->at(weapon.level).time : 0;
    parts.push_back(I18n::text(burns ? "ground burns"_t : "cloud"_t) + " " + number(time, 0) +
                    I18n::text(" s"_t));
  } else if (!weapon.burst.empty()) {
    parts.push_back(I18n::text("blast"_t));
  }
  if (const double left = slowing(*tables, weapon); left < 1) {
    parts.push_back("−" + percent(1 - left));
  }
  return {damage, joined(parts)};
}

std::unique_ptr<Spread> numbers(std::string_view kind) {
  constexpr int SIZE = 21;
  constexpr double LEAST = 230;
  auto rows = std::make_unique<Spread>(LEAST, 2, GAP_TIGHT);
  const auto tables = DuelBalance::tables();
  if (!tables->has_tank(kind)) return rows;
  const DuelTank& tank = tables->tanks[tables->tank_index(kind)];
  const auto show = [&](MessageId name, std::string value, const Color& color = GOLD) {
    rows->add(pair(name, std::move(value), color, SIZE));
  };
  show("Armor"_t, Chrome::grouped_number(to_nearest(tank.hp)));
  if (tank.star_hp > 0) show("Armor per star"_t, "+" + percent(tank.star_hp), OK);
  show("Speed"_t, times(tank.speed));
  show("Hull turn"_t, times(tank.turn));
  show("Turret turn"_t, times(tank.tower));
  show("Damage"_t, times(tank.damage));
  return rows;
}

void fill(Element* container, std::string_view kind) {
  static std::string chosen(ARENA);
  auto* sections = container->add<Segmented>();
  Column* rows = card(container, GAP_TIGHT);
  sections->set_items({{std::string(ARENA), "Arena"_t}, {std::string(TRIP), "Expedition"_t}});
  const auto show = [rows, kind = std::string(kind)](const std::string& section) {
    chosen = section;
    rows->clear();
    section == TRIP ? show_trip(rows, kind) : show_weapons(rows, kind);
  };
  sections->select(chosen);
  show(chosen);
  sections->selected.connect(*rows, show);
}

}  // namespace kelbrin::TankStats
