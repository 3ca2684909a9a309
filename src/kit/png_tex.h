// Pictures that the interface loads by path. Development builds trim sprites and cut out their
// black ground; released ones take them as they were packaged.
#pragma once

#include <string_view>

#include "draw/texture.h"

namespace kelbrin::PngTex {

// Null when there is no such picture.
TextureRef load_png(std::string_view path);
// Cut to what is not transparent.
TextureRef load_sprite(std::string_view path);
// The same, with near-black pixels made transparent before.
TextureRef load_cut_black(std::string_view path);
TextureRef cut_texture(const TextureRef& picture);

}  // namespace kelbrin::PngTex
