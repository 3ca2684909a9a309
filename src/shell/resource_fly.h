// What was collected flies from its building to its amount in the header.
#pragma once

#include <cstdint>
#include <string_view>

#include "engine/control.h"

namespace kelbrin {

// From a point of the view to the amount; `host` covers the view. More pictures for more.
void fly_resource(Control* host, std::string_view resource, int64_t amount, Vec2 from, Control* to);

}  // namespace kelbrin
