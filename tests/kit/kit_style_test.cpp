// The decorations of boxes, looked at as pixels; and pictures cut by the loader.
#include "kit/kit_style.h"

#include "core/build_facts.h"
#include "draw/with_screen.h"
#include "engine/element.h"
#include "kit/png_tex.h"

namespace kelbrin {
namespace {

// Draws a KitStyle onto a fresh canvas and reads single pixels of the result. The tests set a few
// decorations at a time, such as fill, tip, wear or flare, and pick points where a wrong shape or
// strength would show. The last test feeds small and missing pictures to the loader.
class Decorations : public WithScreen {
 protected:
  Pixels draw(const KitStyle& style, const Rect& rect) {
    Canvas canvas;
    canvas.begin();
    style.draw(canvas, rect, element_);
    return picture(canvas);
  }
  static TextureRef plain(int width, int height, Texel texel) {
    return Texture::from_pixels(Pixels(width, height, texel));
  }
  Element element_;
};

constexpr Texel RED{255, 0, 0, 255}, GREEN{0, 255, 0, 255};

TEST_F(Decorations, a_strip_keeps_its_head_and_has_round_ends) {
  Pixels strip(40, 4, RED);
  for (int y = 0; y < 4; ++y) {
    for (int x = 30; x < 40; ++x) strip.set(x, y, GREEN);
  }
  KitStyle bar;
  bar.fill = Texture::from_pixels(strip);
  bar.base = std::make_shared<FlatBox>(BoxLook{.radius = {8, 8, 8, 8}});
  // The strip is red for three quarters. Stretched evenly over 60 it would turn green at 2 + 45 =
  // 47, so red at 48 shows that the head is not widened.
  const Pixels drawn = draw(bar, {2, 10, 60, 20});
  EXPECT_GT(drawn.at(48, 20).r, 200);
  EXPECT_GT(drawn.at(55, 20).g, 200);
  EXPECT_EQ(drawn.at(2, 10).r, 0);  // the corner
  EXPECT_GT(drawn.at(3, 20).r, 200);
  EXPECT_EQ(draw(bar, {2, 10, 0, 20}).at(2, 20).r, 0);
}

TEST_F(Decorations, a_tip_appears_as_the_bar_grows) {
  KitStyle bar;
  bar.tip = plain(10, 10, GREEN);
  // Looks at the bar's right end at mid height. With a height of 10 the tip is unseen at width 10,
  // half there at 20 and full at 30.
  const auto shine = [&](double width) {
    return draw(bar, {4, 20, width, 10}).at(int(4 + width), 25).g;
  };
  EXPECT_EQ(shine(10), 0);
  EXPECT_NEAR(shine(20), 128, 3);
  EXPECT_EQ(shine(30), 255);
  EXPECT_EQ(shine(50), 255);
}

TEST_F(Decorations, wear_stays_inside_the_shape_and_flares_run_along_its_rim) {
  KitStyle box;
  box.base = std::make_shared<FlatBox>(
      BoxLook{.fill = {0, 0, 0}, .border = Edges::all(2), .radius = {10, 10, 10, 10}});
  box.wear = plain(16, 16, RED);
  box.wear_strength = 0.5f;
  Pixels drawn = draw(box, {8, 8, 48, 48});
  // Half of 255 over black gives about 128 in the middle, while (9, 9) lies outside the corner's
  // radius of 10.
  EXPECT_NEAR(drawn.at(32, 32).r, 128, 2);
  EXPECT_EQ(drawn.at(9, 9).r, 0);

  box.wear = nullptr;
  box.flare_color = {0, 1, 0, 1};
  drawn = draw(box, {8, 8, 48, 48});
  EXPECT_GT(drawn.at(24, 8).g, 120);
  EXPECT_EQ(drawn.at(32, 32).g, 0);
  box.flare_color.a = 0;
  EXPECT_EQ(draw(box, {8, 8, 48, 48}).at(24, 8).g, 0);
}

TEST_F(Decorations, black_grounds_are_cut_out) {
  // The brightest channel decides, not the sum: 10, 10, 10 is cut and 11, 0, 0 stays.
  Pixels pixels(2, 1, {10, 10, 10, 255});
  pixels.set(1, 0, {11, 0, 0, 255});
  const TextureRef cut = PngTex::cut_texture(Texture::from_pixels(pixels));
  // Packaged pictures of release builds have been cut before.
  EXPECT_EQ(cut->pixels()->at(0, 0).a, DEBUG_BUILD ? 0 : 255);
  EXPECT_EQ(cut->pixels()->at(1, 0).a, 255);
  EXPECT_EQ(PngTex::cut_texture(nullptr), nullptr);
  LogCatcher log;
  EXPECT_EQ(PngTex::load_png("ui/no_such.png"), nullptr);
  EXPECT_EQ(PngTex::load_cut_black("ui/no_such.png"), nullptr);
}

}  // namespace
}  // namespace kelbrin
