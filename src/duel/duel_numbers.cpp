#include "duel/duel_numbers.h"

#include <algorithm>

namespace kelbrin::duel_numbers {

namespace {

Dict base_rows() {
  return {{"move",
           Dict{{"speed", 5.52}, {"turn", 2.6}, {"tower", 3.2}, {"reverse", 1.0}, {"dead", 0.15}}},
          {"shell", Dict{{"speed", 11.0}, {"range", 14.0}}},
          {"items", Dict{{"every", 7.5}, {"first", 5.0}, {"max", 4}, {"pick", 1.4}}}};
}

Dict shot_rows() {
  return {{"shot", Dict{{"pad", 0.3},
                        {"beam_pad", 0.15},
                        {"beam_width", 0.375},
                        {"charge", 0.0},
                        {"muzzle", 1.4}}},
          {"bot", Dict{{"full", 0}, {"idle", 0}}},
          {"lag", Dict{{"on", 1}, {"max", 0.4}}}};
}

Dict item_rows() {
  return {{"star", Dict{{"star", 1}, {"stat", "stars"}, {"weight", 3.0}}},
          {"heal", Dict{{"hp", 25}, {"stat", "heals"}, {"weight", 1.0}}},
          {"boost", Dict{{"effect", "boost"}, {"stat", "boosts"}, {"weight", 1.0}}},
          {"curtain", Dict{{"effect", "curtain"}, {"stat", "curtains"}, {"weight", 1.0}}}};
}

// The bot ladder; what each number means stands with the bot.
Dict bot_rows() {
  static constexpr std::string_view KEYS[] = {"from", "miss", "react", "beam", "grab",
                                              "hide", "zone", "skirt", "cut",  "dodge",
                                              "seek", "hold", "strafe"};
  static constexpr struct {
    std::string_view id;
    double numbers[std::size(KEYS)];
  } TIERS[] = {
      {"novice", {0, 7.0, 2.0, 0.5, 0, 1.0, 3.0, 0, 0, 0, 0, 4.0, 0}},
      {"regular", {300, 3.4, 1.2, 0.35, 8, 0.5, 1.0, 0, 0.2, 0.15, 30, 3.0, 0.5}},
      {"veteran", {600, 2.0, 0.8, 0.2, 14, 0.3, 0.4, 1, 0.4, 0.3, 70, 2.0, 1}},
      {"ace", {1000, 1.3, 0.4, 0.1, 14, 0.15, 0.1, 1, 0.6, 0.6, 160, 1.5, 1}},
  };
  Dict rows;
  for (const auto& tier : TIERS) {
    Dict row;
    for (size_t i = 0; i < std::size(KEYS); ++i) row.set(KEYS[i], tier.numbers[i]);
    rows.set(tier.id, row);
  }
  return rows;
}

}  // namespace

bool is_built_in(std::string_view section) {
  return section == "shot" || section == "bots" || section == "items" || section == "base";
}

Dict make(const Content& content) {
  Dict tanks, weapons, effects, elements, buffs;
  for (const TankKind& kind : content.tanks.kinds) {
    tanks.set(kind.id, kind.stats.deep_copy());
    for (const TankWeapon& weapon : kind.weapons) weapons.set(weapon.id, weapon.row.deep_copy());
  }
  for (const EffectKind& kind : content.effects.kinds) {
    effects.set(kind.id, kind.rules.deep_copy());
    if (kind.levels) buffs.set(kind.id, kind.levels->deep_copy());
  }
  for (const ElementKind& kind : content.elements.kinds)
    elements.set(kind.id, kind.levels.deep_copy());
  return {{"tanks", tanks},      {"weapons", weapons},   {"effects", effects},
          {"shot", shot_rows()}, {"bots", bot_rows()},   {"items", item_rows()},
          {"base", base_rows()}, {"elements", elements}, {"buffs", buffs}};
}

const Value* find(const View<>& numbers, std::string_view section, std::string_view row,
                  std::string_view key) {
  const Value& found = numbers.dict(section)[row].at_path(key);
  return found.is_number() ? &found : nullptr;
}

void set(Dict& numbers, std::string_view section, std::string_view row, std::string_view key,
         double number) {
  if (find(numbers, section, row, key))
    *numbers.own_dict(section).find(row)->own_at_path(key) = number;
}

void each_number(const Value& row, const std::function<void(const std::string&, double)>& call) {
  const std::function<void(const Value&, const std::string&)> walk = [&](const Value& value,
                                                                         const std::string& path) {
    const auto below = [&](std::string_view name) {
      return path.empty() ? std::string(name) : path + "." + std::string(name);
    };
    if (value.is_number()) {
      call(path, value.num());
    } else if (value.is_dict()) {
      const View<> dict = value.dict();
      for (const auto& [name, member] : dict) walk(member, below(name));
    } else if (value.is_list()) {
      const Views<> list = value.list();
      for (size_t i = 0; i < list.size(); ++i)
        walk(list[static_cast<int64_t>(i)], below(std::to_string(i)));
    }
  };
  walk(row, {});
}

void apply(Dict& numbers, const View<>& changes) {
  for (const std::string_view section : SECTIONS) {
    const View<> rows = changes.dict(section);
    for (const auto& [row, keys] : rows) {
      const View<> entries = keys.dict();
      for (const auto& [key, number] : entries) {
        if (number.is_number() && std::isfinite(number.num()))
          set(numbers, section, row, key, number.num());
      }
    }
  }
}

Dict difference(const View<>& numbers, const View<>& base) {
  Dict changes;
  for (const std::string_view section : SECTIONS) {
    Dict changed_rows;
    const View<> rows = numbers.dict(section);
    for (const auto& [row, members] : rows) {
      Dict changed;
      each_number(members, [&, row = row](const std::string& key, double number) {
        const Value* before = find(base, section, row, key);
        if (!nearly_equal(number, before ? before->num() : 0)) changed.set(key, number);
      });
      if (!changed.empty()) changed_rows.set(row, changed);
    }
    if (!changed_rows.empty()) changes.set(section, changed_rows);
  }
  return changes;
}

const std::vector<Limit>& limits() {
  static const std::vector<Limit> LIMITS = {
      {"tanks", "hp", 1, 5000, true},
      {"tanks", "star_hp", 0, 2},
      {"tanks", "speed", 0.05, 5},
      {"tanks", "turn", 0.05, 5},
      {"tanks", "tower", 0.05, 5},
      {"tanks", "damage", 0.05, 10},
      {"tanks", "length", 0.5, 5},
      {"tanks", "width", 0.5, 5},
      {"tanks", "bound", 0.4, 3},
      {"tanks", "weight", 0.1, 20},
      {"tanks", "element", 0, 4, true},
      {"weapons", "dmg", 0.5, 2000},
      {"weapons", "edge", 0, 2000},
      {"weapons", "radius", 0.1, 30},
      {"weapons", "reload", 0.05, 120},
      {"weapons", "burn", 0.1, 120},
      {"weapons", "range", 1, 160},
      {"weapons", "speed", 0.5, 400},
      {"weapons", "shots", 1, 10, true},
      {"weapons", "volley", 1, 20, true},
      {"weapons", "charges", 1, 5, true},
      {"weapons", "gap", 0.01, 5},
      {"weapons", "fuse", 0, 10},
      {"weapons", "length", 0, 60},
      {"weapons", "width", 0, 3},
      {"weapons", "near", 0, 10},
      {"weapons", "far", 0, 10},
      {"weapons", "carry", 0, 1},
      {"weapons", "level", 1, 5, true},
      {"effects", "time", 0.1, 120},
      {"effects", "speed", 0.05, 5},
      {"effects", "armor", 0.1, 20},
      {"shot", "pad", 0, 3},
      {"shot", "beam_pad", 0, 3},
      {"shot", "beam_width", 0, 3},
      {"shot", "charge", 0, 5},
      {"shot", "muzzle", 0, 5},
      {"shot", "full", 0, 1, true},
      {"shot", "idle", 0, 1, true},
      {"shot", "on", 0, 1, true},
      {"shot", "max", 0, 1},
      {"bots", "from", 0, 100000, true},
      {"bots", "miss", 0, 30},
      {"bots", "react", 0, 10},
      {"bots", "beam", 0, 5},
      {"bots", "dodge", 0, 10},
      {"bots", "hide", 0, 1},
      {"bots", "grab", 0, 200},
      {"bots", "zone", 0, 10},
      {"bots", "skirt", 0, 1},
      {"bots", "cut", 0, 1},
      {"bots", "seek", 0, 400},
      {"bots", "hold", 0, 30},
      {"bots", "strafe", 0, 1},
      {"items", "star", 0, 5, true},
      {"items", "hp", 0, 1000, true},
      {"items", "weight", 0, 100},
      {"base", "move.speed", 0.5, 30},
      {"base", "turn", 0.2, 12},
      {"base", "tower", 0.2, 12},
      {"base", "reverse", 0.1, 2},
      {"base", "dead", 0, 0.9},
      {"base", "shell.speed", 1, 100},
      {"base", "range", 1, 160},
      {"base", "every", 0.5, 120},
      {"base", "first", 0, 120},
      {"base", "max", 0, 20, true},
      {"base", "pick", 0.3, 10},
      {"elements", "dps", 0, 500},
      {"elements", "time", 0.1, 120},
      {"elements", "size", 0.1, 5},
      {"buffs", "dps", 0, 500},
      {"buffs", "time", 0.1, 120},
      {"buffs", "speed", 0.05, 5},
      {"buffs", "armor", 0.1, 20},
  };
  return LIMITS;
}

const Limit* limit(std::string_view section, std::string_view row, std::string_view key) {
  const size_t point = key.rfind('.');
  const std::string_view last = point == std::string_view::npos ? key : key.substr(point + 1);
  const std::string narrowed = std::string(row) + "." + std::string(last);
  const Limit* found = nullptr;
  for (const Limit& entry : limits()) {
    if (entry.section != section) continue;
    if (entry.key == narrowed) return &entry;
    if (entry.key == last) found = &entry;
  }
  return found;
}

}  // namespace kelbrin::duel_numbers
