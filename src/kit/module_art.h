// Pictures and models that content modules bring along, packaged or downloaded:
//
//   ModuleArt::texture("tanks", tank.id, tank.icon)
//
// Everything is loaded once and shared, and failures are remembered, until the modules are read
// again. What is held then stays as it is.
#pragma once

#include "content/modules.h"
#include "draw/model.h"
#include "draw/texture.h"

namespace kelbrin::ModuleArt {

// Null for an empty path, a missing file and a damaged one.
TextureRef texture(const ModuleFile& file);
ModelRef model(const ModuleFile& file);
// A file that the module of that kind and id names.
TextureRef texture(std::string_view kind, std::string_view id, std::string_view name);
ModelRef model(std::string_view kind, std::string_view id, std::string_view name);

}  // namespace kelbrin::ModuleArt
