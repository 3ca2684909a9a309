// Pictures in memory and in files, also damaged ones.
#include "draw/pixels.h"

#include <gtest/gtest.h>

namespace kelbrin {
namespace {

// Checks Pixels through its results alone: files written and read back, damaged files, copies that
// reach over the border, and scaling. The sample has unequal sides and a different red in each
// column and green in each row, so swapped axes or shifted texels show up. Its partly clear alpha
// must survive PNG as well.
Pixels sample() {
  Pixels pixels(13, 7);
  for (int y = 0; y < 7; ++y) {
    for (int x = 0; x < 13; ++x)
      pixels.set(x, y, {uint8_t(x * 19), uint8_t(y * 30), 90, uint8_t(255 - x)});
  }
  return pixels;
}

TEST(Pixels, png_keeps_every_texel_and_jpeg_comes_close) {
  const Pixels pixels = sample();
  const auto png = Pixels::decode(pixels.png());
  ASSERT_TRUE(png);
  for (int y = 0; y < 7; ++y) {
    for (int x = 0; x < 13; ++x) EXPECT_EQ(png->at(x, y), pixels.at(x, y));
  }
  // JPEG loses detail, so one even colour is compared, and only roughly.
  const auto jpeg = Pixels::decode(Pixels(40, 30, {200, 100, 50, 255}).jpeg());
  ASSERT_TRUE(jpeg);
  EXPECT_EQ(jpeg->width(), 40);
  EXPECT_NEAR(jpeg->at(20, 15).r, 200, 6);
}

TEST(Pixels, damaged_files_give_nothing_and_a_reason) {
  const Pixels pixels = sample();
  for (const std::vector<uint8_t>& whole : {pixels.png(), pixels.jpeg()}) {
    // A PNG ends with a chunk of 12 bytes and a JPEG with a marker of 2, so a file cut inside its
    // last 16 bytes may still give the whole picture. Shorter ones must fail.
    const size_t end_mark = 16;  // nothing is lost with it
    for (size_t size = 0; size < whole.size() - end_mark; size += 5) {
      std::string error;
      EXPECT_FALSE(Pixels::decode(std::span(whole).first(size), &error)) << size;
      EXPECT_FALSE(error.empty());
    }
    uint32_t random = 3;
    for (int i = 0; i < 300; ++i) {
      std::vector<uint8_t> changed = whole;
      for (int k = 0; k < 4; ++k) {
        random = random * 1664525 + 1013904223;
        changed[(random >> 8) % changed.size()] = uint8_t(random >> 4);
      }
      Pixels::decode(changed);  // must neither crash nor read outside
    }
  }
  EXPECT_FALSE(Pixels::decode({}));
}

TEST(Pixels, copying_and_blending_stay_inside) {
  Pixels pixels(10, 10, {0, 0, 255, 255});
  const Pixels half(4, 4, {255, 0, 0, 128});
  // Only columns 0 and 1 of rows 8 and 9 are hit. Red at 128 of 255 over opaque blue leaves 128
  // red and 127 blue.
  pixels.blend(half, -2, 8);
  EXPECT_EQ(pixels.at(1, 9), (Texel{128, 0, 127, 255}));
  EXPECT_EQ(pixels.at(2, 9), (Texel{0, 0, 255, 255}));
  // Of the copied square only row 0 falls inside. Unlike blending, a copy brings its alpha of 128
  // along.
  pixels.copy(half, 8, -3);
  EXPECT_EQ(pixels.at(9, 0), (Texel{255, 0, 0, 128}));
  // Column 4 of the crop is column 12 of the source, beyond its ten, and reads as an empty texel.
  EXPECT_EQ(pixels.crop(8, 0, 5, 5).at(4, 0), (Texel{}));
}

TEST(Pixels, scaling_weighs_colours_by_their_opacity) {
  Pixels pixels(64, 64);  // clear black with a white square: no dark rim may appear
  for (int y = 16; y < 48; ++y) {
    for (int x = 16; x < 48; ++x) pixels.set(x, y, {255, 255, 255, 255});
  }
  for (const int side : {10, 64, 150}) {
    const Pixels scaled = pixels.scaled(side, side);
    EXPECT_EQ(scaled.at(side / 2, side / 2), (Texel{255, 255, 255, 255}));
    for (int x = 0; x < side; ++x) {
      const Texel texel = scaled.at(x, side / 2);
      // A plain average of white and clear black would give grey at the border. Weighed by alpha,
      // whatever is visible stays white; 254 leaves room for rounding.
      EXPECT_TRUE(texel.a == 0 || texel.r >= 254) << side << " " << x;
    }
  }
}

TEST(Pixels, finer_scaling_keeps_ramps_and_steepens_borders) {
  Pixels step(16, 1, {0, 0, 0, 255}), ramp(16, 1);
  for (int x = 0; x < 16; ++x) {
    if (x >= 8) step.set(x, 0, {200, 0, 0, 255});
    ramp.set(x, 0, {uint8_t(x * 10), 0, 0, 255});
  }
  int soft_rise = 0;
  // Bilinear has to come first, as its rise is the measure for the other two.
  for (const Scaling by : {Scaling::BILINEAR, Scaling::CUBIC, Scaling::LANCZOS}) {
    for (int x = 16; x < 48; ++x) {
      // Texel x of the large picture lies at (x + 0.5) / 4 - 0.5 in the small one: 16 lies at
      // 3.625 and so expects 36.25. The ends are left out, where neighbours are lacking.
      EXPECT_NEAR(ramp.scaled(64, 1, by).at(x, 0).r, (x + 0.5) / 4 * 10 - 5, 2) << int(by);
    }
    const Pixels large = step.scaled(64, 1, by);
    // The border lies between 31 and 32. Bilinear rises here from about 25 to 175, so the finer
    // ones must gain at least 160.
    const int rise = large.at(33, 0).r - large.at(30, 0).r;
    if (by == Scaling::BILINEAR) soft_rise = rise;
    EXPECT_GE(rise, soft_rise + (by == Scaling::BILINEAR ? 0 : 10)) << int(by);
    EXPECT_EQ(large.at(0, 0).r, 0);
    EXPECT_EQ(large.at(63, 0).r, 200);
  }
}

}  // namespace
}  // namespace kelbrin
