// Trimming pictures and cutting out their ground.
#include "kit/png_tex.h"

#include "core/build_facts.h"

namespace kelbrin::PngTex {

namespace {

// Below 0.04 in every channel.
constexpr uint8_t NEAR_BLACK = 10;

std::shared_ptr<const Pixels> pixels_of(const TextureRef& picture) {
  return picture && picture->pixel_width() > 0 ? picture->pixels() : nullptr;
}

Pixels without_black(Pixels pixels) {
  for (int y = 0; y < pixels.height(); ++y) {
    for (int x = 0; x < pixels.width(); ++x) {
      Texel texel = pixels.at(x, y);
      if (texel.r > NEAR_BLACK || texel.g > NEAR_BLACK || texel.b > NEAR_BLACK) continue;
      texel.a = 0;
      pixels.set(x, y, texel);
    }
  }
  return pixels;
}

// A picture that is transparent everywhere stays as it is.
Pixels trimmed(const Pixels& pixels) {
  int left = pixels.width(), top = pixels.height(), right = 0, bottom = 0;
  for (int y = 0; y < pixels.height(); ++y) {
    for (int x = 0; x < pixels.width(); ++x) {
      if (pixels.at(x, y).a == 0) continue;
      left = std::min(left, x);
      top = std::min(top, y);
      right = std::max(right, x + 1);
      bottom = std::max(bottom, y + 1);
    }
  }
  return right > left ? pixels.crop(left, top, right - left, bottom - top) : pixels;
}

}  // namespace

TextureRef load_png(std::string_view path) {
  return path.empty() ? nullptr : Texture::load(path);
}

TextureRef load_sprite(std::string_view path) {
  const TextureRef packaged = load_png(path);
  if (!DEBUG_BUILD) return packaged;
  const auto pixels = pixels_of(packaged);
  return pixels ? Texture::from_pixels(trimmed(*pixels), packaged->density()) : packaged;
}

TextureRef load_cut_black(std::string_view path) {
  const TextureRef packaged = load_png(path);
  if (!DEBUG_BUILD) return packaged;
  const auto pixels = pixels_of(packaged);
  if (!pixels) return nullptr;
  return Texture::from_pixels(trimmed(without_black(*pixels)), packaged->density());
}

TextureRef cut_texture(const TextureRef& picture) {
  const auto pixels = DEBUG_BUILD ? pixels_of(picture) : nullptr;
  return pixels ? Texture::from_pixels(without_black(*pixels), picture->density()) : picture;
}

}  // namespace kelbrin::PngTex
