// Operations on pictures in memory.
#include "draw/pixels.h"

#include <algorithm>
#include <cmath>

#include "core/log.h"

namespace kelbrin {

// Negative sides count as 0. The texels are sized from the members, which are declared before them
// and so are already corrected.
Pixels::Pixels(int width, int height, Texel fill)
    : width_(std::max(width, 0)),
      height_(std::max(height, 0)),
      data_(size_t(width_) * height_, fill) {}

// A file that cannot be read keeps the reason "missing"; otherwise decode() supplies the text for
// the log.
std::optional<Pixels> Pixels::load(std::string_view path, const Folder& folder) {
  auto file = folder.read(path);
  std::string error = "missing";
  std::optional<Pixels> pixels;
  if (file) pixels = decode({reinterpret_cast<const uint8_t*>(file->data()), file->size()}, &error);
  if (!pixels) log_warning("draw", "picture " + std::string(path) + ": " + error);
  return pixels;
}

Color Pixels::color(int x, int y) const {
  const Texel t = at(x, y);
  return {t.r / 255.0f, t.g / 255.0f, t.b / 255.0f, t.a / 255.0f};
}

void Pixels::set_color(int x, int y, const Color& color) {
  // Adding a half rounds to the nearest: 0.5 becomes 128.
  auto byte = [](float v) { return uint8_t(std::clamp(v, 0.0f, 1.0f) * 255 + 0.5f); };
  set(x, y, {byte(color.r), byte(color.g), byte(color.b), byte(color.a)});
}

void Pixels::fill(Texel texel) {
  std::fill(data_.begin(), data_.end(), texel);
}

// Copies at the negated offset, so column x lands in column 0. What reaches beyond this picture
// stays clear.
Pixels Pixels::crop(int x, int y, int width, int height) const {
  Pixels part(width, height);
  part.copy(*this, -x, -y);
  return part;
}

// Cuts the other picture to this one. At x = -3, `left` is 0 and reading starts at the source's
// column 3.
void Pixels::copy(const Pixels& from, int x, int y) {
  const int left = std::max(0, x), right = std::min(width_, x + from.width_);
  // Without this a picture wholly to one side would give std::copy a negative length.
  if (left >= right) return;
  for (int row = std::max(0, y); row < std::min(height_, y + from.height_); ++row) {
    const Texel* source = &from.data_[size_t(row - y) * from.width_ + (left - x)];
    std::copy(source, source + (right - left), &data_[size_t(row) * width_ + left]);
  }
}

// Puts colours over one another with opacity kept apart from them. An opacity of 128 over 255
// leaves rest = 127, together 255; a red of 200 over 100 becomes (25600 + 12700) / 255 = 150.
// Divisions round down.
void Pixels::blend(const Pixels& from, int x, int y) {
  for (int row = std::max(0, y); row < std::min(height_, y + from.height_); ++row) {
    for (int column = std::max(0, x); column < std::min(width_, x + from.width_); ++column) {
      const Texel over = from.data_[size_t(row - y) * from.width_ + (column - x)];
      Texel& under = data_[size_t(row) * width_ + column];
      const int rest = under.a * (255 - over.a) / 255, opacity = over.a + rest;
      // Both are clear: there is nothing to mix, and the division below would be by zero.
      if (opacity == 0) continue;
      auto mix = [&](int a, int b) { return uint8_t((a * over.a + b * rest) / opacity); };
      under = {mix(over.r, under.r), mix(over.g, under.g), mix(over.b, under.b), uint8_t(opacity)};
    }
  }
}

namespace {

// What a texel weighs at a distance, and how many texels away it still counts.
struct Kernel {
  // Measured at the original size; taps() widens it when shrinking.
  double reach;
  double (*weight)(double distance);
};
constexpr double LOBES = 3;
// The value at 0 is the limit, which the formula itself cannot give.
double sinc(double x) {
  return x == 0 ? 1 : std::sin(PI * x) / (PI * x);
}
// By Scaling.
constexpr Kernel KERNELS[] = {{1, [](double d) { return std::max(1e-6, 1 - d); }},
                              {2,
                               [](double d) {
                                 // Is 1 at distance 0 and 0 at 1 and 2, so source texels met
                                 // exactly are kept. Between 1 and 2 it goes below zero, -0.0625
                                 // at 1.5, which sharpens edges.
                                 return d < 1 ? 1 - (2.5 - 1.5 * d) * d * d
                                              : 2 + ((2.5 - 0.5 * d) * d - 4) * d;
                               }},
                              {LOBES, [](double d) { return sinc(d) * sinc(d / LOBES); }}};

// Which source texels make one texel of the result, along one axis. When shrinking, all that it
// covers.
struct Taps {
  // Source index that the first weight belongs to.
  int first;
  std::vector<float> weights;
};

// From 4 texels to 2 with the bilinear kernel, step, width and reach are all 2. The first result
// has its centre at 0.5 and takes texels 0 to 2 with weights 0.75, 0.75 and 0.25, divided by their
// sum 1.75.
std::vector<Taps> taps(int from, int to, const Kernel& kernel) {
  const double step = double(from) / to, width = std::max(1.0, step), reach = kernel.reach * width;
  std::vector<Taps> all(to);
  for (int i = 0; i < to; ++i) {
    // Texels are measured at their middles; without the halves the picture would shift when
    // scaled.
    const double centre = (i + 0.5) * step - 0.5;
    const int first = std::max(0, int(std::ceil(centre - reach)));
    const int last = std::min(from - 1, int(std::floor(centre + reach)));
    Taps& one = all[i];
    one.first = first;
    double sum = 0;
    for (int k = first; k <= last; ++k) {
      one.weights.push_back(float(kernel.weight(std::abs(k - centre) / width)));
      sum += one.weights.back();
    }
    // At the borders some taps are cut off; dividing by the sum keeps an even area at its own
    // value there.
    for (float& weight : one.weights) weight = float(weight / sum);
  }
  return all;
}

}  // namespace

// Scales in two passes, which costs far fewer reads than taking a whole square of texels for each
// result. An empty picture or a size that is not positive gives an empty picture.
Pixels Pixels::scaled(int width, int height, Scaling by) const {
  if (empty() || width <= 0 || height <= 0) return {};
  // Rows first, then columns, with colours weighted by their opacity.
  struct Sum {
    float r = 0, g = 0, b = 0, a = 0;
  };
  const Kernel& kernel = KERNELS[int(by)];
  const auto across = taps(width_, width, kernel), down = taps(height_, height, kernel);
  // New width but still the old height, until the second pass.
  std::vector<Sum> rows(size_t(width) * height_);
  for (int y = 0; y < height_; ++y) {
    const Texel* source = &data_[size_t(y) * width_];
    for (int x = 0; x < width; ++x) {
      Sum& sum = rows[size_t(y) * width + x];
      for (size_t k = 0; k < across[x].weights.size(); ++k) {
        const Texel t = source[across[x].first + k];
        // Multiplying by opacity keeps the hidden colour of clear texels from bleeding into the
        // edges.
        const float weight = across[x].weights[k], opacity = weight * t.a;
        sum.r += t.r * opacity;
        sum.g += t.g * opacity;
        sum.b += t.b * opacity;
        sum.a += opacity;
      }
    }
  }
  Pixels result(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      Sum sum;
      for (size_t k = 0; k < down[y].weights.size(); ++k) {
        const Sum& part = rows[size_t(down[y].first + k) * width + x];
        const float weight = down[y].weights[k];
        sum.r += part.r * weight;
        sum.g += part.g * weight;
        sum.b += part.b * weight;
        sum.a += part.a * weight;
      }
      // Avoids dividing by zero; the sum can even be negative, as the sharper kernels have
      // negative weights. The texel stays clear.
      if (sum.a <= 0) continue;
      // The same kernels can overshoot, so values are held within a byte.
      auto byte = [](float v) { return uint8_t(std::clamp(v + 0.5f, 0.0f, 255.0f)); };
      result.data_[size_t(y) * width + x] = {byte(sum.r / sum.a), byte(sum.g / sum.a),
                                             byte(sum.b / sum.a), byte(sum.a)};
    }
  }
  return result;
}

}  // namespace kelbrin
