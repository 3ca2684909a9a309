// What shows the same picture as before is not drawn again.
#include <functional>

#include "draw/material.h"
#include "draw/with_screen.h"

namespace kelbrin {
namespace {

// Draws one canvas repeatedly and asks the renderer whether the picture differed from the one
// before. draw() returns that answer, and rests() lets three drawings settle before it expects the
// fourth to be unchanged. The tests alter the canvas, its textures and material, the place, the
// state or the ground between drawings, and every such change must be noticed.
class Rest : public WithScreen {
 protected:
  bool draw() {
    Renderer& renderer = screen->renderer();
    renderer.begin(screen->target(), SIDE, SIDE, background);
    renderer.draw(canvas, place, state);
    return renderer.end_if_changed();
  }
  bool rests() {
    for (int i = 0; i < 3; ++i) draw();
    return !draw();
  }
  Canvas canvas;
  Transform place;
  DrawState state;
  Color background{0, 0, 0, 1};
};

TEST_F(Rest, every_change_is_drawn_once) {
  constexpr Texel RED{255, 0, 0, 255}, GREEN{0, 255, 0, 255};
  const TextureRef texture = Texture::from_pixels(Pixels(4, 4, RED)), other = Texture::white(),
                   mask = Texture::from_pixels(Pixels(4, 4, GREEN));
  const auto material = std::make_shared<Material>(
      Shader::from_source("rest",
                          "//@param float part = 1\n//@param texture more\n"
                          "vec4 paint() { return picture_color() * part * texture(more, UV); }"));
  material->set("more", other);
  double mask_side = 20;
  // Reads mask_side anew at each call, so recording again is enough to change the mask. Most
  // changes below do not record again: they reach the canvas through the textures and the material
  // it refers to.
  const auto record = [&] {
    canvas.clear();
    canvas.picture(texture, Rect{0, 0, 10, 10});
    canvas.set_mask(mask, {20, 0, mask_side, 20});
    canvas.rect({20, 0, 20, 20}, {});
    canvas.set_mask(nullptr);
    canvas.set_material(material);
    canvas.rect({0, 30, 10, 10}, {});
  };
  record();
  // Without rest at the start, a later drawing would prove nothing about the change before it.
  ASSERT_TRUE(rests());

  const std::pair<const char*, std::function<void()>> changes[] = {
      {"repainted", [&] { texture->repaint(Pixels(4, 4, GREEN)); }},
      {"its mask repainted", [&] { mask->repaint(Pixels(4, 4, RED)); }},
      {"another mask", [&] { mask_side = 10, record(); }},
      {"a number of its material", [&] { material->set("part", 0.5f); }},
      {"a picture of its material", [&] { material->set("more", texture); }},
      {"moved", [&] { place.origin.x += 1; }},
      {"faded", [&] { state.tint.a = 0.5f; }},
      {"clipped", [&] { state.clipped = true, state.clip = {0, 0, 30, 30}; }},
      {"before another ground", [&] { background.r = 1; }},
      {"covered by another window", [&] { screen->renderer().forget_shown(); }},
  };
  // The changes add up and are not undone. Each must cause a drawing and then come to rest, which
  // is also the starting point for the next one.
  for (const auto& [what, change] : changes) {
    change();
    EXPECT_TRUE(draw()) << what;
    EXPECT_TRUE(rests()) << what;
  }
  // The texture is green by now and the ground red. Half opacity lets half of the red through,
  // about 127.
  EXPECT_NEAR(screen->capture().at(3, 3).r, 127, 1) << "the ground through the faded green";
}

TEST_F(Rest, what_moves_by_itself_never_rests) {
  canvas.set_material(std::make_shared<Material>(
      Shader::from_source("waves", "vec4 paint() { return vec4(fract(TIME)); }")));
  canvas.rect({0, 0, 10, 10}, {});
  // The canvas stays the same, but its shader reads TIME, so equal records alone must not count as
  // an equal picture.
  EXPECT_FALSE(rests());
}

}  // namespace
}  // namespace kelbrin
