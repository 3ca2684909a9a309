#include "content/effects.h"

#include <algorithm>

#include "content/module_data.h"
#include "content/modules.h"

namespace kelbrin {

namespace {

constexpr int LEVELS = 5;

std::optional<EffectStack> stack_of(std::string_view name) {
  if (name == "refresh") return EffectStack::REFRESH;
  if (name == "stronger") return EffectStack::STRONGER;
  if (name == "keep") return EffectStack::KEEP;
  return {};
}

}  // namespace

const EffectKind* EffectTable::find(std::string_view id) const {
  return module_data::find(kinds, id);
}

namespace Effects {

const std::vector<EffectKind>& kinds() {
  return Modules::content()->effects.kinds;
}
const EffectKind* find(std::string_view id) {
  return Modules::content()->effects.find(id);
}

double value(std::string_view id, int64_t level, std::string_view key, double fallback) {
  const EffectKind* kind = find(id);
  if (!kind) return fallback;
  if (level > 0 && kind->levels) {
    const View<> row = (*kind->levels)[std::min<int64_t>(level, LEVELS) - 1].dict();
    if (row.has(key)) return row.num(key, fallback);
  }
  return kind->rules.num(key, fallback);
}

Failure validate(const View<>& data) {
  if (!(data.dict("rules").num("time") > 0)) return "needs rules.time > 0";
  if (!data["order"].is_number()) return "needs \"order\" (place in the battle snapshot)";
  if (data.dict("look").view("label").empty()) return "needs look.label";
  if (data.has("levels")) {
    const Views<> levels = data.list("levels");
    const bool rows = std::ranges::all_of(levels, [](const Value& row) { return row.is_dict(); });
    if (levels.size() != LEVELS || !rows) return "levels: exactly 5 rows (levels 1–5)";
  }
  if (data.has("stack") && !stack_of(data.view("stack")))
    return "stack: one of refresh, stronger, keep";
  return {};
}

EffectTable make_table(const std::vector<const ModuleRecord*>& modules) {
  EffectTable table;
  for (const ModuleRecord* module : modules) {
    const View<>& data = module->data;
    const View<> look = data.dict("look");
    EffectKind kind{.id = module->id, .rules = data.dict("rules").deep_copy()};
    if (data.has("levels")) kind.levels = data.list("levels").deep_copy();
    kind.stack = stack_of(data.view("stack")).value_or(EffectStack::REFRESH);
    kind.look = {.label = module_data::message(look, "label"),
                 .color = module_data::color(look["color"]),
                 .tint = module_data::color(look["tint"]),
                 .notice = module_data::message(look, "notice"),
                 .fx = look.text("fx")};
    table.kinds.push_back(std::move(kind));
  }
  return table;
}

}  // namespace Effects
}  // namespace kelbrin
