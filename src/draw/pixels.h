// A picture in memory: 8-bit red, green, blue and opacity, not premultiplied. Reading, writing, and
// the few operations that screens need on pixels.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/files.h"
#include "core/geometry.h"

namespace kelbrin {

struct Texel {
  uint8_t r = 0, g = 0, b = 0, a = 0;
  bool operator==(const Texel&) const = default;
};

// How texels mix when a picture changes its size: softly, evenly, or as sharp as it can be.
enum class Scaling : uint8_t { BILINEAR, CUBIC, LANCZOS };

class Pixels {
 public:
  // No side of a packaged picture is longer.
  static constexpr int MAX_SIDE = 8192;

  Pixels() = default;
  Pixels(int width, int height, Texel fill = {});

  // PNG, JPEG or WebP, told by the first bytes. Nothing for damaged or too large pictures.
  static std::optional<Pixels> decode(std::span<const uint8_t> file, std::string* error = nullptr);
  // From the packaged tree, unless told otherwise. The log says what is wrong with a file.
  static std::optional<Pixels> load(std::string_view path, const Folder& folder = packaged_files());
  std::vector<uint8_t> png() const;
  std::vector<uint8_t> jpeg(float quality = 0.85f) const;

  int width() const { return width_; }
  int height() const { return height_; }
  bool empty() const { return data_.empty(); }
  uint8_t* data() { return reinterpret_cast<uint8_t*>(data_.data()); }
  const uint8_t* data() const { return reinterpret_cast<const uint8_t*>(data_.data()); }

  // Outside the picture there is nothing to read and nothing is written.
  Texel at(int x, int y) const { return inside(x, y) ? data_[size_t(y) * width_ + x] : Texel{}; }
  void set(int x, int y, Texel texel) {
    if (inside(x, y)) data_[size_t(y) * width_ + x] = texel;
  }
  Color color(int x, int y) const;
  void set_color(int x, int y, const Color& color);

  void fill(Texel texel);
  Pixels crop(int x, int y, int width, int height) const;
  // Puts another picture here, replacing or covering what is there.
  void copy(const Pixels& from, int x, int y);
  void blend(const Pixels& from, int x, int y);
  Pixels scaled(int width, int height, Scaling by = Scaling::BILINEAR) const;

 private:
  bool inside(int x, int y) const { return x >= 0 && y >= 0 && x < width_ && y < height_; }

  int width_ = 0, height_ = 0;
  std::vector<Texel> data_;
};

}  // namespace kelbrin
