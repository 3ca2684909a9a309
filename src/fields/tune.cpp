/*
 * Lays tuned numbers and picture shifts over built-in bases and keeps them in a JSON file. All
 * state sits in one store, read from the file at its first use. The setters change an entry and
 * write the whole file again, or erase the entry when it is back at its base or at zero. When
 * tuning is off, the file is neither read nor written, and num() and sprite_shift() answer as if
 * nothing were tuned.
 */
#include "fields/tune.h"

#include <algorithm>
#include <map>

#include "core/files.h"
#include "core/json.h"
#include "core/json_file.h"
#include "core/log.h"
#include "core/text.h"

namespace kelbrin::IsoV2Tune {

namespace {

// clang-format off
constexpr Row ROWS[] = {
    {"Водопад/Спуск: ток перед кромкой, клеток", FALLS, "LIP_NEAR", 0, 3, 1.6},
    {"Водопад/Спуск: гребень за кромкой, клеток", FALLS, "LIP_FAR", 0, 1.5, 0.3},
    {"Водопад/Спуск: гребень под соседние камни, клеток", FALLS, "LIP_EXTEND", 0, 1.5, 0.4},
    {"Водопад/Спуск: тень провала до, клеток", FALLS, "GAP", 0, 2, 0.55},
    {"Водопад/Спуск: пена внизу от, клеток", FALLS, "FOAM_FROM", 0, 2, 0.35},
    {"Водопад/Спуск: пена внизу до, клеток", FALLS, "FOAM_TO", 0.5, 4, 2},
    {"Водопад/Подъём: подножие (низ пелены v3) от контура, клеток", FALLS, "DROP", 0, 2, 0.7},
};
// clang-format on

struct Store {
  // A key looks like "falls:GAP". The open comparison lets find() take a string_view.
  std::map<std::string, double, std::less<>> values;  // by "component:param"
  std::map<std::string, Vec2, std::less<>> shifts;
};

// Rounds to half a px and then holds the result in range, so 57 becomes 40.
double shift_part(double px) {
  return std::clamp(snapped(px, 0.5), -SHIFT_RANGE, SHIFT_RANGE);
}

// The file may hold anything: what is no finite number is left out.
Store read_store() {
  Store store;
  if (!enabled) return store;
  const View<> file = read_json_dict(user_files(), USER).value_or(Dict());
  for (const auto& [key, value] : file.dict("values")) {
    // Numbers are kept as they stand and held in range by num(); shifts are held in range right
    // here.
    if (value.is_number() && std::isfinite(value.num())) store.values.emplace(key, value.num());
  }
  for (const auto& [key, value] : file.dict("shifts")) {
    const Vec2 shift{value.dict().num("dx"), value.dict().num("dy")};
    if (!std::isfinite(shift.x) || !std::isfinite(shift.y)) continue;
    store.shifts.emplace(key, Vec2{shift_part(shift.x), shift_part(shift.y)});
  }
  return store;
}

// The file is read on the first call and not again until load().
Store& store() {
  static Store store = read_store();
  return store;
}

Value written(Vec2 shift) {
  return Dict{{"dx", shift.x}, {"dy", shift.y}};
}

// Both maps are written each time, or a change to one would lose the other. When writing fails,
// the new value still holds in memory.
void save() {
  if (!enabled) return;
  Dict values, shifts;
  for (const auto& [key, value] : store().values) values.set(key, value);
  for (const auto& [key, shift] : store().shifts) shifts.set(key, written(shift));
  const View<> all{{"values", values}, {"shifts", shifts}};
  if (const Failure failure = user_files().write(USER, to_json(all, 1))) {
    log_warning("tune", failure.about(USER).reason());
  }
}

std::string key_of(std::string_view component, std::string_view param) {
  return std::string(component) + ":" + std::string(param);
}

}  // namespace

std::span<const Row> catalog() {
  return ROWS;
}

void load() {
  store() = read_store();
}

// ── Numbers ──────────────────────────────────────────────────────────────────────────────────────

double num(std::string_view component, std::string_view param, double base) {
  if (!enabled || store().values.empty()) return base;
  const auto found = store().values.find(key_of(component, param));
  if (found == store().values.end()) return base;
  const auto row = std::ranges::find_if(
      ROWS, [&](const Row& r) { return r.component == component && r.param == param; });
  // A stored 5 for LIP_NEAR comes back as 3, its greatest. A number without a row has no range and
  // comes back as stored.
  return row == std::end(ROWS) ? found->second
                               : std::clamp(found->second, row->least, row->greatest);
}

// A name without a row gives 0.
double falls(std::string_view param) {
  const auto row = std::ranges::find(ROWS, param, &Row::param);
  return row == std::end(ROWS) ? 0 : num(FALLS, param, row->base);
}

void set_num(std::string_view component, std::string_view param, double value, double base) {
  if (!std::isfinite(value)) return;
  const std::string key = key_of(component, param);
  // Erased rather than stored, so the number follows its base again, even if that changes later.
  if (nearly_equal(value, base)) {
    store().values.erase(key);
  } else {
    store().values[key] = value;
  }
  save();
}

// ── Shifts ───────────────────────────────────────────────────────────────────────────────────────

std::string kind_key(std::string_view name, std::string_view kind) {
  // Only the first "_v" is looked at, and a digit must follow: "edge_09_v3" is cut at 7 to
  // "edge_09", while "old_vase" is not cut and goes by its kind or, without one, by its full name.
  const size_t variant = name.find("_v");
  if (variant != std::string_view::npos && variant > 0 && variant + 2 < name.size() &&
      is_digit(name[variant + 2])) {
    return std::string(name.substr(0, variant));
  }
  return std::string(kind.empty() ? name : kind);
}

Vec2 shift_of(std::string_view key) {
  const auto found = store().shifts.find(key);
  return found == store().shifts.end() ? Vec2{} : found->second;
}

Vec2 sprite_shift(std::string_view name, std::string_view kind) {
  if (!enabled || store().shifts.empty()) return {};
  // Each part is held to SHIFT_RANGE by itself, so the sum may reach twice that.
  return shift_of("kind:" + kind_key(name, kind)) + shift_of("sprite:" + std::string(name));
}

void set_shift(std::string_view key, Vec2 shift) {
  if (!std::isfinite(shift.x) || !std::isfinite(shift.y)) return;
  shift = {shift_part(shift.x), shift_part(shift.y)};
  // Tested after rounding, so a shift of 0.1 px counts as none and removes the entry.
  if (shift == Vec2{}) {
    store().shifts.erase(std::string(key));
  } else {
    store().shifts[std::string(key)] = shift;
  }
  save();
}

// ── All together ─────────────────────────────────────────────────────────────────────────────────

Dict changed() {
  Dict component, sprite, kind;
  for (const auto& [key, value] : store().values) {
    const size_t colon = key.find(':');
    // The setter puts a colon into each key, but the file may hold keys without one.
    if (colon == std::string::npos) continue;
    component.own_dict(key.substr(0, colon)).set(key.substr(colon + 1), snapped(value, 0.001));
  }
  for (const auto& [key, shift] : store().shifts) {
    // Without a colon, find() gives npos, and npos + 1 is 0: the key is then taken whole.
    const std::string name = key.substr(key.find(':') + 1);
    (key.starts_with("sprite") ? sprite : kind).set(name, written(shift));
  }
  return {{"component", component}, {"sprite", sprite}, {"kind", kind}};
}

void reset() {
  // Memory is emptied in any build, the file removed only where tuning is on.
  store() = {};
  if (enabled && user_files().exists(USER)) (void)user_files().remove(USER);
}

}  // namespace kelbrin::IsoV2Tune
