// Checks of the model in whole levels, for those who change how it is built.
#pragma once

#include <string>
#include <vector>

namespace kelbrin {

class IsoV2GridPlateau;

namespace IsoV2Cubes {

// Every corner of the model has to lie on whole cells and levels.
struct Audit {
  int points = 0, bad = 0;
  std::string first_bad;  // what and where
};
Audit audit(const IsoV2GridPlateau& plateau);

// A line for each ramp: its size, its stairs, what closes cells beside it and how wide the way is.
std::vector<std::string> ramp_report(const IsoV2GridPlateau& plateau);

}  // namespace IsoV2Cubes
}  // namespace kelbrin
