// The small effects of a map that run by themselves: smoke, steam, flames, dust, lights and sparks.
#pragma once

#include <memory>
#include <string_view>

#include "draw/canvas.h"
#include "engine/element.h"

namespace kelbrin::BaseFx {

// At a point of the parent: "smoke", "soot", "steam", "flame", "dust", "beacon", "lamp", "glow"
// ("blue" or orange) or "spark". Null for any other kind.
std::unique_ptr<Element> make(std::string_view kind, Vec2 at, std::string_view color = {});

// Soft round pictures: a cloud, and a light.
const TextureRef& puff();
const TextureRef& dot();

// The effects' own pictures lie in one small sheet, so that a field full of them is drawn at once.
// Of a cloud and a flame there are four variants side by side.
enum class Picture : uint8_t { CLOUD, FLAME, HALO, GLINT };
void draw(Canvas& canvas, Picture picture, Vec2 centre, double side, const Color& color,
          int variant = 0);

}  // namespace kelbrin::BaseFx
