// At a desk the arrows and W, A, S, D move the field. The field's camera adds this to itself where
// the platform has a keyboard.
#pragma once

namespace kelbrin {

void add_field_camera_keys();

}  // namespace kelbrin
