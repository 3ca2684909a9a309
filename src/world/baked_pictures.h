// Pictures of the world's ground that take a while to work out. The packaged record of the world
// may hold them; all else that is shown of the land follows from them and the model.
#pragma once

#include <functional>
#include <string_view>

#include "draw/pixels.h"
#include "game/rules/world_bake.h"

namespace kelbrin {

// From the record that the world was taken from; made where there is none.
Pixels baked_picture(std::string_view name, const std::function<Pixels()>& make);

// Makes the world anew and answers its record with these pictures, for the package.
Edit<WorldBake> bake_world();

}  // namespace kelbrin
