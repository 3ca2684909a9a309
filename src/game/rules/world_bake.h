// A whole world in a record, so that it need not be made. The program `bake_world` writes one into
// the package, which holds none: the flat world's would save players 15 ms once and cost them 0.2
// MB, the other one's 60 ms and 1.1 MB.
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
      {"pictures", MAP},                    // of the ground: PNG files by name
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
