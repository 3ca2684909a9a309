// Points as packaged files hold them: [x, y].
#pragma once

#include "core/geometry.h"
#include "core/value.h"

namespace kelbrin {

inline Vec2 point_of(const Value& value) {
  const Views<> pair = value.list();
  return {pair[0].finite(), pair[1].finite()};
}

}  // namespace kelbrin
