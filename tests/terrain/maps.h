// A map of a test's own in place of the packaged one, until the test ends.
#pragma once

#include <string>
#include <vector>

#include "terrain/map_data.h"

namespace kelbrin {

class OwnMap {
 public:
  explicit OwnMap(Dict map) {
    IsoV2MapData::replace(std::move(map));
    IsoV2MapData::reset_caches();
  }
  OwnMap(const OwnMap&) = delete;
  ~OwnMap() { IsoV2MapData::refresh(); }
};

inline Value layer(Cell origin, const std::vector<std::string>& rows) {
  List mask;
  for (const std::string& row : rows) mask.add(row);
  return Dict{{"origin", List{origin.x, origin.y}}, {"mask", mask}};
}

}  // namespace kelbrin
