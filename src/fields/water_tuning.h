// Numbers of the water's shaders that developers have tuned on this device, kept in the player's
// folder as "water_tuning.json". Every build shows its water with them.
#pragma once

#include <string_view>
#include <vector>

#include "core/failure.h"
#include "core/value.h"
#include "draw/shader.h"

namespace kelbrin {

// A water surface that is tuned while it is seen: a member of the group `WaterTuningValues::GROUP`.
class TunedWater {
 public:
  virtual ~TunedWater() = default;
  // A number that is not its own is left alone.
  virtual void set_param(std::string_view name, double value) = 0;
};

namespace WaterTuningValues {

inline constexpr std::string_view SAVE = "water_tuning.json", GROUP = "base_water";
// The painted water, its currents, and the sample lake, whose numbers all begin with LAKE.
inline constexpr std::string_view SHADER = "iso_v2/base_map/base_water",
                                  CURRENT_SHADER = "iso_v2/base_map/base_water_layers",
                                  LAKE_SHADER = "iso_v2/base_map/sample_lake";
inline constexpr std::string_view LAKE = "lake_";

// Every number with a range, in the order of the shaders; its default is the first of `initial`.
std::vector<ShaderParameter> parameters();

// Parameter → number, held within its range; empty when the file is missing or broken.
Dict load_saved();
Failure save(const View<>& values);
void forget();

}  // namespace WaterTuningValues
}  // namespace kelbrin
