// The small effects of a map that run by themselves: smoke, steam, flames, dust, lights and sparks.
#pragma once

#include <memory>
#include <string_view>

#include "engine/element.h"

namespace kelbrin::BaseFx {

// At a point of the parent: "smoke", "steam", "flame", "dust", "beacon", "lamp", "glow" ("blue" or
// orange) or "spark". Null for any other kind.
std::unique_ptr<Element> make(std::string_view kind, Vec2 at, std::string_view color = {});

// Soft round pictures: a cloud, and a light.
const TextureRef& puff();
const TextureRef& dot();

}  // namespace kelbrin::BaseFx
