// Working on texels; all of this may run beside the main thread.
#include "draw/texels.h"

#include <algorithm>
#include <cstring>

#include "draw/texture.h"

namespace kelbrin {

const TexelFacts& texel_facts(TexelFormat format) {
  // By TexelFormat.
  static constexpr TexelFacts FACTS[] = {{4, 4, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE},
                                         {4, 4, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE},
                                         {3, 3, GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE},
                                         {2, 2, GL_RG8, GL_RG, GL_UNSIGNED_BYTE},
                                         {1, 1, GL_R8, GL_RED, GL_UNSIGNED_BYTE},
                                         {8, 0, GL_RG32F, GL_RG, GL_FLOAT},
                                         {16, 0, GL_RGBA16F, GL_RGBA, GL_FLOAT},
                                         {2, 0, GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5}};
  return FACTS[int(format)];
}

void premultiply(uint8_t* texels, size_t count) {
  for (size_t i = 0; i < count; ++i, texels += 4) {
    const unsigned a = texels[3];
    if (a == 255) continue;
    for (int k = 0; k < 3; ++k) texels[k] = uint8_t((texels[k] * a + 127) / 255);
  }
}

std::vector<uint8_t> coarse(const Pixels& pixels) {
  const size_t count = size_t(pixels.width()) * pixels.height();
  std::vector<uint8_t> texels(count * 2);
  const uint8_t* from = pixels.data();
  for (size_t i = 0; i < count; ++i, from += 4) {
    const auto bits = uint16_t((from[0] * 31 + 127) / 255 << 11 | (from[1] * 63 + 127) / 255 << 5 |
                               (from[3] * 31 + 127) / 255);
    std::memcpy(&texels[2 * i], &bits, 2);
  }
  return texels;
}

namespace {

// The mean of four texels of four bytes: two channels at a time, in 16 bits each.
uint32_t mean(uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
  constexpr uint32_t EVEN = 0x00ff00ff, HALF = 0x00020002;
  const uint32_t even = (a & EVEN) + (b & EVEN) + (c & EVEN) + (d & EVEN) + HALF;
  const uint32_t odd = (a >> 8 & EVEN) + (b >> 8 & EVEN) + (c >> 8 & EVEN) + (d >> 8 & EVEN) + HALF;
  return (even >> 2 & EVEN) | (odd >> 2 & EVEN) << 8;
}

uint32_t load(const uint8_t* at) {
  uint32_t value;
  std::memcpy(&value, at, 4);
  return value;
}

void halve(const uint8_t* from, int width, int height, int size, uint8_t* to) {
  const int w = std::max(1, width / 2), h = std::max(1, height / 2);
  const size_t row = size_t(width) * size, right = width > 1 ? size : 0;
  for (int y = 0; y < h; ++y) {
    const uint8_t* top = from + 2 * y * row;
    const uint8_t* low = top + (height > 1 ? row : 0);
    for (int x = 0; x < w; ++x, top += 2 * size, low += 2 * size, to += size) {
      if (size == 4) {
        const uint32_t texel = mean(load(top), load(top + right), load(low), load(low + right));
        std::memcpy(to, &texel, 4);
        continue;
      }
      for (int k = 0; k < size; ++k) {
        to[k] = uint8_t((top[k] + top[right + k] + low[k] + low[right + k] + 2) / 4);
      }
    }
  }
}

}  // namespace

std::vector<uint8_t> smaller_levels(const uint8_t* texels, int width, int height, int texel_size) {
  size_t bytes = 0;
  for (int w = width, h = height; w > 1 || h > 1;) {
    w = std::max(1, w / 2);
    h = std::max(1, h / 2);
    bytes += size_t(w) * h * texel_size;
  }
  std::vector<uint8_t> levels(bytes);
  uint8_t* to = levels.data();
  while (width > 1 || height > 1) {
    halve(texels, width, height, texel_size, to);
    width = std::max(1, width / 2);
    height = std::max(1, height / 2);
    texels = to;
    to += size_t(width) * height * texel_size;
  }
  return levels;
}

std::vector<uint8_t> halved(const uint8_t* texels, int& width, int& height, int texel_size,
                            bool blended) {
  const int w = std::max(1, width / 2), h = std::max(1, height / 2);
  std::vector<uint8_t> half(size_t(w) * h * texel_size);
  uint8_t* to = half.data();
  if (blended) halve(texels, width, height, texel_size, to);
  for (int y = 0; !blended && y < h; ++y) {
    for (int x = 0; x < w; ++x, to += texel_size) {
      std::memcpy(to, texels + (size_t(2 * y) * width + 2 * x) * texel_size, size_t(texel_size));
    }
  }
  width = w;
  height = h;
  return half;
}

OpaqueMask::OpaqueMask(const Pixels& pixels) : width_(pixels.width()), height_(pixels.height()) {
  const size_t count = size_t(width_) * height_;
  const uint8_t* opacity = pixels.data() + 3;
  bits_.resize((count + 63) / 64);
  for (size_t i = 0; i < count; ++i, opacity += 4) {
    bits_[i / 64] |= uint64_t(*opacity >> 7) << i % 64;
  }
}

}  // namespace kelbrin
