#include "game/catalogue/resources.h"

#include <cmath>

#include "core/format.h"
#include "core/text.h"
#include "game/i18n.h"

namespace kelbrin::Res {
namespace {

struct Row {
  std::string_view id;
  MessageId name;
  MessageId counted;  // behind an amount; languages with cases decline it there
  std::string_view icon;
};

constexpr Row ROWS[] = {
    {GOLD, "Gold"_t, "gold"_t, "ui/hud_icons/resource_gold.png"},
    {STEEL, "Steel"_t, "steel"_t, "ui/hud_icons/resource_silver.png"},
    {OIL, "Oil"_t, "oil"_t, "ui/hud_icons/resource_oil.png"},
    {DIAMONDS, "Diamonds"_t, "diamonds"_t, "ui/hud_icons/resource_diamonds.png"},
};

const Row* row(std::string_view id) {
  for (const Row& one : ROWS) {
    if (one.id == id) return &one;
  }
  return nullptr;
}

struct Unit {
  double size;
  MessageId whole, tenths;
};
constexpr Unit UNITS[] = {
    {1e9, "%dB"_t, "%.1fB"_t}, {1e6, "%dM"_t, "%.1fM"_t}, {1e3, "%dK"_t, "%.1fK"_t}};

std::string listed(const ResourceCost& amounts, std::string_view between) {
  std::string text;
  for (std::string_view id : ALL) {
    const double amount = amounts.num(id);
    if (amount <= 0) continue;
    if (!text.empty()) text += between;
    text += amount_text(id, amount);
  }
  return text;
}

}  // namespace

std::string name_of(std::string_view id) {
  const Row* found = row(id);
  return found ? I18n::text(found->name) : std::string(id);
}

std::string lower_name_of(std::string_view id) {
  const Row* found = row(id);
  return found ? I18n::text(found->counted) : to_lower(name_of(id));
}

std::string_view icon(std::string_view id) {
  const Row* found = row(id);
  return found ? found->icon : std::string_view();
}

std::string short_text(double number) {
  const std::string sign = number < 0 ? "-" : "";
  const double size = std::abs(number);
  for (const Unit& unit : UNITS) {
    if (size < unit.size) continue;
    const double share = size / unit.size;
    if (share >= 100) return sign + I18n::fmt(unit.whole, {share});
    const bool whole = fixed(share, 1).ends_with(".0");
    return sign + I18n::fmt(whole ? unit.whole : unit.tenths, {whole ? std::round(share) : share});
  }
  return sign + std::to_string(to_whole(size));
}

std::string amount_text(std::string_view id, double amount) {
  return short_text(amount) + "\u00A0" + lower_name_of(id);
}

std::string cost_text(const ResourceCost& cost) {
  return listed(cost, " · ");
}
std::string amounts_text(const ResourceCost& amounts) {
  return listed(amounts, ", ");
}

}  // namespace kelbrin::Res
