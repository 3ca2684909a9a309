// Texels as the graphics card takes them, and what is made of them beforehand.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "draw/gl.h"

namespace kelbrin {

class Pixels;
enum class TexelFormat : uint8_t;

struct TexelFacts {
  int size;      // bytes of a texel in memory
  int channels;  // bytes of colour; 0 for other numbers
  GLint inside;
  GLenum layout, kind;
};
const TexelFacts& texel_facts(TexelFormat format);

// Multiplies colours by their opacity, in place.
void premultiply(uint8_t* texels, size_t count);

// Red, green and opacity in 5, 6 and 5 bits.
std::vector<uint8_t> coarse(const Pixels& pixels);

// All smaller levels of a picture, one after the other down to a single texel. Only for formats
// whose channels are bytes.
std::vector<uint8_t> smaller_levels(const uint8_t* texels, int width, int height, int texel_size);
// Half the size each way. Numbers are not blended: every second one stays.
std::vector<uint8_t> halved(const uint8_t* texels, int& width, int& height, int texel_size,
                            bool blended);

// Which texels of a picture are at least half opaque, one bit each.
class OpaqueMask {
 public:
  explicit OpaqueMask(const Pixels& pixels);
  bool at(int x, int y) const {
    if (x < 0 || y < 0 || x >= width_ || y >= height_) return false;
    const size_t bit = size_t(y) * width_ + x;
    return bits_[bit / 64] >> bit % 64 & 1;
  }

 private:
  int width_, height_;
  std::vector<uint64_t> bits_;
};

}  // namespace kelbrin
