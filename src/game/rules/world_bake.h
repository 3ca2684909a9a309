// A whole world in a record, so that it need not be made. The package holds none: making one takes
// a few milliseconds. A tool that wants one there writes what `WorldMap::bake_fresh` answers.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/record.h"
#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"

namespace kelbrin {

struct BakedSite : Record {
  static constexpr Member MEMBERS[] = {
      {"id", TEXT},     {"cell", LIST},  // x and y
      {"kind", NUMBER}, {"level", NUMBER}, {"res", TEXT}, {"general", NUMBER},
  };
};

struct BakedCourse : Record {
  static constexpr Member MEMBERS[] = {
      {"points", LIST},  // x and y in turn
      {"width", NUMBER},
      {"top", NUMBER},
  };
};

struct WorldBake : Record {
  static constexpr Member MEMBERS[] = {
      {"version", NUMBER},  // WorldMap::version()
      {"size", LIST},       // cells
      // A number for each corner of a cell, row by row.
      {"water", LIST},
      {"road", LIST},
      {"height", LIST},
      {"ridge", LIST},
      {"light", LIST},
      {"rivers", LIST, BakedCourse::MEMBERS},
      {"roads", LIST, BakedCourse::MEMBERS},
      {"ridges", LIST, BakedCourse::MEMBERS},
      {"sites", LIST, BakedSite::MEMBERS},  // in placement order
  };
  static constexpr std::string_view FILE = "world/baked/world_bake";  // in the package

  static Edit<WorldBake> make(const WorldRelief& relief, const std::vector<WorldSite>& sites);
  static std::string to_file(Edit<WorldBake> record);
  // The packaged one; nothing when it is of another version or size.
  static std::optional<View<WorldBake>> load_valid();
  static WorldRelief relief(const View<WorldBake>& record);
  static std::vector<WorldSite> sites(const View<WorldBake>& record);
};

}  // namespace kelbrin
