// Colours live with the geometry types.
#pragma once

#include "core/geometry.h"
