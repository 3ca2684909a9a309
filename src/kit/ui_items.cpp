// Looking things up for their tiles.
#include "kit/ui_items.h"

#include <algorithm>

#include "core/grouped_number.h"
#include "core/text.h"
#include "game/catalogue/heroes.h"
#include "game/catalogue/items.h"
#include "game/catalogue/resources.h"
#include "game/i18n.h"

namespace kelbrin::UiItems {

namespace {

constexpr std::string_view HERO = "hero:";

std::string times(int64_t amount) {
  return amount > 1 ? "×" + grouped_number(amount) : std::string();
}

std::string packaged(std::string path) {
  return Texture::exists(path) ? path : std::string();
}

}  // namespace

TileRow tile(std::string_view id, int64_t amount) {
  TileRow row{.id = std::string(id)};
  if (Res::known(id)) {
    row.title = Res::name_of(id);
    row.icon = Res::icon(id);
    if (amount > 0) row.count = Res::short_text(static_cast<double>(amount));
    return row;
  }
  if (id.starts_with(HERO)) {
    const std::string_view hero = id.substr(HERO.size());
    const std::string name = Heroes::name_of(hero);
    row.title = name;
    row.icon = packaged(Heroes::portrait_path(hero));
    row.letters = first_characters(name, 1);
    row.tint = Heroes::rarity_color(Heroes::rarity_of(hero)).darken(0.4f);
  } else {
    const int grades = static_cast<int>(Items::GRADE_COLORS.size());
    row.title = Items::name_of(id);
    row.icon = packaged(Items::icon_path(id));
    row.letters = row.tag = Items::tag_of(id);
    row.tint = Items::GRADE_COLORS[std::clamp(Items::grade_of(id), 0, grades - 1)].darken(0.35f);
  }
  if (amount > 0) row.count = times(amount);
  return row;
}

std::vector<TileRow> bundle(const View<>& bundle) {
  std::vector<std::string> ids;
  for (const auto& [id, amount] : bundle) ids.emplace_back(id);
  std::ranges::sort(ids, [](const std::string& a, const std::string& b) {
    const bool a_first = Res::known(a), b_first = Res::known(b);
    return a_first != b_first ? a_first : a < b;
  });
  std::vector<TileRow> rows;
  for (const std::string& id : ids) rows.push_back(tile(id, bundle.whole(id)));
  return rows;
}

std::string bundle_text(const RewardBundle& bundle) {
  std::vector<std::string> parts;
  for (const auto& [key, value] : bundle) {
    const std::string_view id = key;
    const int64_t amount = value.whole();
    if (Res::known(id)) {
      parts.push_back(Res::amount_text(id, static_cast<double>(amount)));
    } else if (id.starts_with(HERO)) {
      parts.push_back(I18n::fmt("hero %s"_t, {Heroes::name_of(id.substr(HERO.size()))}));
    } else {
      parts.push_back(Items::name_of(id) + (amount > 1 ? " " + times(amount) : ""));
    }
  }
  return join(parts, ", ");
}

}  // namespace kelbrin::UiItems
