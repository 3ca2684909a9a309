/*
 * Keeps the fire on a cell grid as parallel arrays that share the index y * width + x. paint
 * writes end time, slot, level and side together; at, burning and heat read them through burns,
 * which compares the stored end with the caller's now, so fire goes out without a pass over the
 * grid. span_of cuts strokes and heat queries to the grid before a cell is touched.
 */
#include "duel/burn_map.h"

#include <algorithm>

namespace kelbrin {

namespace {

// The cells from floor(low) to floor(high) inside 0 … size - 1; empty when first > last.
struct Span {
  int first, last;
};
// Clamps in double, before the cast, so that far-off coordinates cannot overflow the int. Beyond a
// border the loop comes out empty: with size 160, 170 to 175 gives 160 to 159.
Span span_of(double low, double high, int size) {
  return {static_cast<int>(std::clamp(std::floor(low), 0.0, static_cast<double>(size))),
          static_cast<int>(std::clamp(std::floor(high), -1.0, size - 1.0))};
}

}  // namespace

BurnMap::BurnMap(int width, int height)
    : width(width),
      height(height),
      ends(static_cast<size_t>(width) * height),
      slots(ends.size()),
      levels(ends.size()),
      sides(ends.size()),
      mask(ends.size()) {}

std::vector<int> BurnMap::paint(Vec2 from, Vec2 to, double radius, int slot, int level, int side,
                                double until) {
  std::vector<int> painted;
  const double reach = radius + EDGE;
  const Span columns =
      span_of(std::min(from.x, to.x) - reach, std::max(from.x, to.x) + reach, width);
  const Span rows = span_of(std::min(from.y, to.y) - reach, std::max(from.y, to.y) + reach, height);
  for (int y = rows.first; y <= rows.last; ++y) {
    for (int x = columns.first; x <= columns.last; ++x) {
      const int cell = y * width + x;
      // Measured from the cell's centre: with radius 1, a centre up to 1.35 cells from the stroke
      // catches fire.
      if (mask[cell] || segment_distance({x + 0.5, y + 0.5}, from, to) > reach) continue;
      ends[cell] = static_cast<float>(until);
      slots[cell] = static_cast<uint8_t>(slot + 1);
      levels[cell] = static_cast<uint8_t>(level);
      sides[cell] = static_cast<uint8_t>(side);
      painted.push_back(cell);
    }
  }
  return painted;
}

int BurnMap::at(Vec2 point, double now) const {
  // Negated, so that a NaN coordinate also answers -1. It must precede the casts, which would turn
  // -0.5 into cell 0.
  if (!(point.x >= 0 && point.y >= 0 && point.x < width && point.y < height)) return -1;
  const int cell = static_cast<int>(point.y) * width + static_cast<int>(point.x);
  return burns(cell, now) ? cell : -1;
}

int BurnMap::burning(double now) const {
  int count = 0;
  for (size_t cell = 0; cell < slots.size(); ++cell) count += burns(static_cast<int>(cell), now);
  return count;
}

double BurnMap::heat(Vec2 point, double reach, double now) const {
  if (!(reach > 0)) return 0;
  double sum = 0;
  const Span columns = span_of(point.x - reach, point.x + reach, width);
  const Span rows = span_of(point.y - reach, point.y + reach, height);
  for (int y = rows.first; y <= rows.last; ++y) {
    for (int x = columns.first; x <= columns.last; ++x) {
      // A cell weighs 1 at the point and fades linearly to 0 at reach: with reach 4, a centre 1
      // cell away adds 0.75.
      if (burns(y * width + x, now))
        sum += std::max(0.0, 1 - point.distance({x + 0.5, y + 0.5}) / reach);
    }
  }
  return sum;
}

void BurnMap::clear() {
  std::fill(ends.begin(), ends.end(), 0.0f);
  std::fill(slots.begin(), slots.end(), uint8_t{0});
  std::fill(levels.begin(), levels.end(), uint8_t{0});
  std::fill(sides.begin(), sides.end(), uint8_t{0});
}

}  // namespace kelbrin
