/*
 * Turns the data of element modules into a table of burning rules and colours, and answers lookups
 * from the content in use. `make_table` reads without checks what `validate` demands, so data has
 * to pass the one before it reaches the other. The lookups ask `Modules::content()` afresh at each
 * call.
 */
#include "content/elements.h"

#include <algorithm>

#include "content/module_data.h"
#include "content/modules.h"
#include "core/format.h"

namespace kelbrin {

const ElementKind* ElementTable::find(std::string_view id) const {
  return module_data::find(kinds, id);
}

namespace Elements {

const std::vector<ElementKind>& kinds() {
  return Modules::content()->elements.kinds;
}
const ElementKind* find(std::string_view id) {
  return Modules::content()->elements.find(id);
}

// Both parts are clamped before they are added, so the sum stays within ±200 and fits an int. Base
// 3 with bonus 4 gives 7 and ends as 5.
int level(int64_t base, int64_t bonus) {
  return static_cast<int>(std::clamp<int64_t>(
      wrap_add(std::clamp<int64_t>(base, -100, 100), std::clamp<int64_t>(bonus, -100, 100)), 1,
      MAX));
}

Failure validate(const View<>& data) {
  if (!data["order"].is_number()) return "needs \"order\" (number in the burn map)";
  const Views<> levels = data.list("levels");
  if (levels.size() != MAX) return fill("needs exactly %d levels", {MAX});
  for (const Value& entry : levels) {
    const View<> row = entry.dict();
    // The negated comparison refuses NaN as well.
    if (!(row.num("time") > 0) || !row["dps"].is_number())
      return "every level needs time > 0 and dps";
    if (!module_data::color(row["hot"]) || !module_data::color(row["cold"])) {
      return "every level needs hot and cold colors";
    }
    if (row.has("ramp") && module_data::colors(row["ramp"]).size() < 3) {
      return "ramp needs at least 3 colors: dark edge … core";
    }
  }
  return {};
}

ElementTable make_table(const std::vector<const ModuleRecord*>& modules) {
  ElementTable table;
  for (const ModuleRecord* module : modules) {
    const View<>& data = module->data;
    ElementKind kind{.id = module->id, .fx = data.text("fx"), .buff = data.text("buff")};
    const Views<> levels = data.list("levels");
    List rows;
    for (int n = 0; n < MAX; ++n) {
      const View<> source = levels[n].dict();
      // Dereferenced unchecked: `validate` has made sure of five levels with both colours.
      kind.looks[n] = {.hot = *module_data::color(source["hot"]),
                       .cold = *module_data::color(source["cold"]),
                       .ramp = module_data::colors(source["ramp"]),
                       .jet_ramp = module_data::colors(source["jet_ramp"])};
      // Defaults come first, so that the module's own numbers and texts replace them.
      Dict row{{"size", 1.0}, {"effect", ""}};
      for (const auto& [key, value] : source) {
        if (value.is_number() || value.is_text()) row.set(key, value);
      }
      rows.add(row);
    }
    kind.levels = rows;
    // A level without a ramp of its own is drawn with the first one.
    for (ElementLook& look : kind.looks) {
      if (look.ramp.size() < 2) look.ramp = kind.looks[0].ramp;
      if (look.jet_ramp.size() < 2) look.jet_ramp = kind.looks[0].jet_ramp;
    }
    // The order of `modules` decides each element's slot.
    table.kinds.push_back(std::move(kind));
  }
  return table;
}

}  // namespace Elements
}  // namespace kelbrin
