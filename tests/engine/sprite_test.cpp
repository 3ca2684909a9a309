// Sprites, emitters and models as elements.
#include "engine/sprite.h"

#include "draw/glb_maker.h"
#include "draw/with_screen.h"
#include "engine/app.h"
#include "engine/emitter.h"
#include "engine/model_picture.h"
#include "engine/painter.h"
#include "engine/picture.h"
#include "engine/scroll_area.h"
#include "engine/tree.h"

namespace kelbrin {
namespace {

class Sprites : public WithScreen {
 protected:
  // The base has to go first, since it sets up the screen that frame() draws to.
  void SetUp() override {
    WithScreen::SetUp();
    tree.view({SIDE, SIDE}, 1);
  }
  // Runs the whole path of a frame by hand: the tree steps, the painter hands it to the renderer
  // between begin() and end(), and the result is read back. With the default of 0 seconds no time
  // passes, so a test can look again without moving anything.
  Pixels frame(double seconds = 0) {
    tree.frame(seconds);
    Renderer& renderer = screen->renderer();
    // The ground is opaque black, so a clear spot of a sprite reads as (0, 0, 0, 255) below.
    renderer.begin(screen->target(), SIDE, SIDE, {0, 0, 0, 1});
    painter.paint(tree, renderer);
    renderer.end();
    return screen->capture();
  }
  Tree tree;
  Painter painter;
};

TEST_F(Sprites, show_frames_of_a_sheet_and_know_their_opaque_pixels) {
  Pixels sheet(20, 10);  // red, then green with a clear left half
  for (int y = 0; y < 10; ++y) {
    for (int x = 0; x < 20; ++x) {
      if (x < 10) sheet.set(x, y, {255, 0, 0, 255});
      if (x >= 15) sheet.set(x, y, {0, 255, 0, 255});
    }
  }
  // Two columns and one row cut the sheet into frames of 10 by 10. Centred on 20, one covers 15 to
  // 25, so the pixel at 18 is about -2 in the sprite's own coordinates.
  auto* sprite =
      tree.root().add<Sprite>(Texture::from_pixels(sheet))->sheet(2, 1)->position({20, 20});
  EXPECT_EQ(frame().at(18, 20), (Texel{255, 0, 0, 255}));
  EXPECT_TRUE(sprite->covers({-2, 0}));
  // In this frame the left half is clear, so -2 is no longer covered and 2 is. The 6 lies beyond
  // the half width of 5.
  sprite->frame(1);
  EXPECT_EQ(frame().at(18, 20), (Texel{0, 0, 0, 255}));
  EXPECT_EQ(frame().at(22, 20), (Texel{0, 255, 0, 255}));
  EXPECT_FALSE(sprite->covers({-2, 0}));
  EXPECT_TRUE(sprite->covers({2, 0}));
  EXPECT_FALSE(sprite->covers({6, 0}));
  // The offset comes before the scale.
  sprite->offset({10, 0})->scale(Vec2{-1, 1});
  // The green half lies at 0 to 5, the offset takes it to 10 to 15, and the mirroring to -15 to
  // -10, which is 5 to 10 on screen. Mirrored first, it would end up at 25 to 30.
  EXPECT_EQ(frame().at(8, 20), (Texel{0, 255, 0, 255}));
}

TEST_F(Sprites, inherit_how_pictures_are_read) {
  Pixels halves(2, 1, {255, 0, 0, 255});
  halves.set(1, 0, {0, 255, 0, 255});
  Element* field = tree.root().add<Element>();
  // Two texels scaled by 16 cover 16 to 48, with their centres at 24 and 40. At 30 a blended
  // reading is some 0.4 on the way to green, while the nearest texel is still pure red.
  field->add<Sprite>(Texture::from_pixels(halves))->scale(16)->position({32, 32});
  const Texel blended = frame().at(30, 32);
  EXPECT_GT(blended.g, 50);
  // Set on the parent, not on the sprite, so it only works by being inherited.
  field->sampling({Sampling::Filter::NEAREST, Sampling::Edge::CLAMP});
  EXPECT_EQ(frame().at(30, 32), (Texel{255, 0, 0, 255}));
}

TEST_F(Sprites, edges_are_sharp_again_after_a_change_of_scale) {
  Drawing* plate = tree.root().add<Drawing>([](Canvas& canvas, Vec2 size) {
    canvas.box({0, 0, size.x, size.y}, {.fill = {}, .radius = {0, 8, 0, 8}});
  });
  plate->place({4, 4, 21, 21})->scale(0.8);
  const Texel white{255, 255, 255, 255}, black{0, 0, 0, 255};
  // Takes the first pixel that must be fully white, while its neighbour must be fully black, so
  // even a faint rim fails. The third frame proves that the new recording is kept, not made again
  // each time.
  const auto expect_sharp = [&](int edge) {
    frame();  // still shows what was recorded for the scale before
    const Pixels drawn = frame();
    EXPECT_EQ(drawn.at(edge, 16), white);
    EXPECT_EQ(drawn.at(edge - 1, 16), black);
    frame();
    EXPECT_EQ(tree.counts().recorded, 0u);
  };
  // Makes the recording at a scale of 0.8 that the next change has to replace.
  frame();
  plate->scale(1);
  expect_sharp(4);
  tree.view({SIDE / 1.5, SIDE / 1.5}, 1.5);
  // The plate starts at 4 units, and at 1.5 pixels a unit that is pixel 6.
  expect_sharp(6);
}

TEST_F(Sprites, emitters_run_while_they_are_seen) {
  auto* emitter = tree.root().add<Emitter>(
      ParticleLook{.amount = 5, .life = 1, .scale_least = 4, .scale_most = 4});
  emitter->position({30, 30});
  // Forty frames are two thirds of a second, within the one second a particle lives.
  for (int i = 0; i < 40; ++i) frame(1.0 / 60);
  EXPECT_GT(emitter->alive(), 1u);
  EXPECT_EQ(frame().at(30, 30), (Texel{255, 255, 255, 255}));
  emitter->visible(false);
  const size_t before = emitter->alive();
  // Half a second passes while it is hidden, and no particle may be born or die in it.
  frame(0.5);
  EXPECT_EQ(emitter->alive(), before);
}

TEST_F(Sprites, model_pictures_follow_their_size) {
  auto* picture =
      tree.root().add<ModelPicture>(Model::from_glb(tank_like().file()),
                                    ModelCamera{{4, 3, 4}, {0, 0.25, 0}}, ModelLight{{0, -1, 0}});
  picture->place({0, 0, 64, 64});
  EXPECT_GT(frame().at(32, 32).r, 40);
  picture->place({32, 32, 32, 32});
  // One frame has to be enough to show the model at its new place and nothing at the old one, as
  // (16, 16) lies outside the new rectangle.
  const Pixels smaller = frame();
  EXPECT_GT(smaller.at(48, 48).r, 40);
  EXPECT_EQ(smaller.at(16, 16).r, 0);
  picture->model(nullptr);
  EXPECT_EQ(frame().at(48, 48).r, 0);
}

TEST_F(Sprites, model_pictures_rest_while_nobody_sees_them) {
  auto* area = tree.root().add<ScrollArea>()->place({0, 0, 64, 64});
  auto* column = area->add<Column>()->gap(0);
  // The spacer pushes the picture to 100 and below, out of sight in an area 64 high.
  column->add<Spacer>(Vec2{0, 100});
  auto* picture =
      column->add<ModelPicture>(Model::from_glb(tank_like().file()),
                                ModelCamera{{4, 3, 4}, {0, 0.25, 0}}, ModelLight{{0, -1, 0}});
  picture->least({64, 64});
  frame();
  for (int i = 1; i < 5; ++i) {
    // Turning the model would call for a new picture, but none may be recorded while it is
    // scrolled away.
    picture->turn(i);
    frame();
    EXPECT_EQ(tree.counts().recorded, 0u);
  }
  // Scrolling by 100 brings the picture to the top of the area. It has to catch up on the turns it
  // skipped within the next two frames.
  area->scroll_to({0, 100});
  frame();
  EXPECT_GT(frame().at(32, 32).r, 40);
}

TEST(LostContext, model_pictures_are_drawn_again) {
  auto app = App::open({.title = "lost", .width = 64, .height = 64, .offscreen = true});
  ASSERT_TRUE(app);
  app->tree()
      .root()
      .add<ModelPicture>(Model::from_glb(tank_like().file()), ModelCamera{{4, 3, 4}, {0, 0.25, 0}},
                         ModelLight{{0, -1, 0}})
      ->fill();
  app->frame(0);
  const Texel before = app->picture().at(32, 32);
  EXPECT_GT(before.r, 40);
  // What lay on the card is lost with the old context, so the same texel afterwards means that the
  // model was drawn anew. Both frames take 0 seconds, which keeps them comparable.
  app->screen().renew_context();
  app->frame(0);
  EXPECT_EQ(app->picture().at(32, 32), before);
}

}  // namespace
}  // namespace kelbrin
