// The looks of the generated terrain: painted, plain, or with the model in whole levels over it.
#pragma once

#include <string_view>

namespace kelbrin::IsoV2ViewMode {

// The last one shows the plain set of cliff pictures and has no name; no control offers it.
enum class Mode { GRAPHICS, PRIMITIVE, CUBES, SOURCE };
inline constexpr std::string_view LABELS[] = {"Graphics", "Примитив", "Кубики"};

Mode current();
std::string_view label(Mode mode);
inline std::string_view label() {
  return label(current());
}
// Fields show their land anew.
void apply(Mode mode);
// The next look with a name.
Mode next();

}  // namespace kelbrin::IsoV2ViewMode
