// The order in which elements of the tree cover each other.
#include <functional>

#include "engine/app.h"
#include "engine/camera.h"
#include "engine/containers.h"
#include "engine/layer.h"
#include "engine/picture.h"
#include "headless.h"

namespace kelbrin {
namespace {

constexpr Color RED{1, 0, 0}, GREEN{0, 1, 0}, BLUE{0, 0, 1}, WHITE{};

// A coloured square around its origin.
class Square : public Element {
 public:
  // The position is the middle, so a side of 20 reaches 10 pixels each way: at x = 100 it covers
  // 90 to 110.
  explicit Square(const Color& color, double side = 20) : color_(color), side_(side) {}

 protected:
  void on_draw(Canvas& canvas) override { canvas.rect(Rect::around({}, {side_, side_}), color_); }

 private:
  Color color_;
  double side_;
};

class Painting : public testing::Test {
 protected:
  // The assertion ends the test here when no app can be opened, since the helpers below use `app`
  // without asking.
  void SetUp() override {
    app = App::open({.title = "painting", .width = 720, .height = 720, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
  }
  Element& root() { return app->tree().root(); }
  // Keeps the picture of the frame just drawn. at() reads this copy, so a change to the tree shows
  // there only after another draw().
  void draw() {
    app->frame(1.0 / 60);
    picture = app->picture();
  }
  // "r", "g", "b", "w" or "." for black.
  std::string at(int x, int y) const {
    // White has to be asked first, because its red alone would pass the next test. Blue is not
    // looked at for it, so yellow would read as "w" too.
    const Color c = picture.color(x, y);
    return c.r > 0.5f && c.g > 0.5f ? "w"
           : c.r > 0.5f             ? "r"
           : c.g > 0.5f             ? "g"
           : c.b > 0.5f             ? "b"
                                    : ".";
  }

  std::unique_ptr<App> app;
  Pixels picture;
};

TEST_F(Painting, tree_order_then_draw_numbers_then_layers) {
  Element* field = root().add<Element>();
  // Red covers x from 90 to 110 and green from 95 to 115, so the probe at 102 lies in both and
  // tells which one is on top.
  field->add<Square>(RED)->position({100, 100});
  field->add<Square>(GREEN)->position({105, 100});
  draw();
  EXPECT_EQ(at(102, 100), "g");
  field->children()[0]->draw_order(1);
  draw();
  EXPECT_EQ(at(102, 100), "r");
  // The numbers add up along the way down.
  Element* group = field->add<Element>()->draw_order(1);
  group->add<Square>(BLUE)->position({100, 100});
  // Blue stands at 1 + 0 from its group, so red with 2 stays above it. Below, blue's own 2 makes 1
  // + 2 = 3 and wins.
  field->children()[0]->draw_order(2);
  draw();
  EXPECT_EQ(at(102, 100), "r");
  group->children()[0]->draw_order(2);
  draw();
  EXPECT_EQ(at(102, 100), "b");
  // The layer is moved to the front of the tree, where plain tree order would put it beneath
  // everything, and yet it covers blue with its sum of 3. Layers are compared before draw numbers.
  root().add<Layer>(1)->move_to(0);
  root().children()[0]->add<Square>(WHITE)->position({100, 100});
  draw();
  EXPECT_EQ(at(102, 100), "w");
}

TEST_F(Painting, a_child_behind_its_parent) {
  Element* parent = root().add<Square>(RED)->position({100, 100});
  // Green reaches from 80 to 120 and red from 90 to 110. At 100 both lie and the parent wins; at
  // 115 there is only green.
  parent->add<Square>(GREEN, 40)->behind_parent(true);
  draw();
  EXPECT_EQ(at(100, 100) + at(115, 100), "rg");
}

TEST_F(Painting, depth_sorted_containers_share_one_order) {
  // Units and Buildings are sorted containers inside a sorted one, so their children are ordered
  // together by y, not one container after the other.
  Element* objects = root().add<Element>()->depth_sorted(true);
  Element* units = objects->add<Element>()->name("Units")->depth_sorted(true);
  Element* buildings = objects->add<Element>()->name("Buildings")->depth_sorted(true);
  Element* tank = units->add<Square>(RED, 60)->position({100, 110});
  buildings->add<Square>(GREEN, 60)->position({100, 100});
  buildings->add<Square>(BLUE, 60)->position({100, 120});
  draw();
  // The squares reach 30 up and down: green 70 to 130, red 80 to 140, blue 90 to 150. At 75 there
  // is only green, at 85 red lies over it, and at 95 blue, with the greatest y, covers both.
  EXPECT_EQ(at(100, 75) + at(100, 85) + at(100, 95), "grb");
  tank->position({100, 130});
  draw();
  EXPECT_EQ(at(100, 110), "r");
  // Red and blue now share y = 120, and blue comes later in the tree because Buildings follows
  // Units.
  tank->position({100, 120});  // a tie goes to the later one
  draw();
  EXPECT_EQ(at(100, 110), "b");
  // An unsorted child is one unit, wherever its own children lie.
  Element* flag = tank->add<Square>(WHITE, 10)->position({0, -60});
  // The flag sits at 90 - 60 = 30, above every other square, so it shows there whatever the order.
  tank->position({100, 90});
  draw();
  EXPECT_EQ(at(100, 30), "w");
  // The flag now lies at y = 100 but is drawn together with the tank at 90, so green at 100 and
  // blue at 120 both come after it and hide it.
  flag->position({0, 10});
  draw();
  EXPECT_EQ(at(100, 100), "b");
}

TEST_F(Painting, what_lies_behind_a_sorted_container_is_drawn_once) {
  // A half clear square drawn twice would be brighter.
  constexpr Color HALF{1, 1, 1, 0.5f};
  Element* objects = root().add<Element>()->depth_sorted(true);
  objects->add<Square>(HALF)->position({100, 100})->behind_parent(true);
  Element* units = objects->add<Element>()->depth_sorted(true);
  // The same case one level deeper: this square lies behind a sorted container that is itself
  // sorted by another.
  units->add<Square>(HALF)->position({200, 100})->behind_parent(true);
  draw();
  // Half of 255 on black is about 128. Drawn twice it would be three quarters, about 191.
  EXPECT_NEAR(picture.at(100, 100).r, 128, 1);
  EXPECT_NEAR(picture.at(200, 100).r, 128, 1);
}

TEST_F(Painting, an_own_material_is_not_inherited) {
  // The swizzle puts red into the blue channel: (1, 0, 0, 1) read as gbra is (0, 0, 1, 1). A
  // square that uses this material therefore shows as "b".
  const auto turned = std::make_shared<Material>(
      Shader::from_source("turned", "vec4 paint() { return picture_color().gbra; }"));
  Element* tank = root().add<Square>(RED)->position({100, 100});
  // At 130 the child covers 120 to 140, clear of its parent's 90 to 110, so the two probes don't
  // mix.
  tank->add<Square>(RED)->position({30, 0});
  tank->own_material(turned);
  draw();
  EXPECT_EQ(at(100, 100) + at(130, 100), "br");
  // With the own material cleared, the one set by material() counts, and that one goes down to the
  // child as well.
  tank->own_material(nullptr)->material(turned);
  draw();
  EXPECT_EQ(at(100, 100) + at(130, 100), "bb");
}

TEST_F(Painting, what_was_too_thin_to_be_seen_is_there_once_it_grows) {
  const auto box = [](Canvas& canvas, Vec2 size) {
    canvas.box({0, 0, size.x, size.y}, {.fill = WHITE, .radius = {4, 4, 4, 4}});
  };
  // Scaled to 0.01, the 40 units become 0.4 of a pixel, too little to leave anything worth
  // drawing. That state must not stick when the scale goes back to 1.
  Drawing* plate = root().add<Drawing>(box)->place({100, 100, 40, 40})->scale(0.01);
  draw();
  plate->scale(1);
  // Two frames are drawn before looking, since the first one after a change of scale may still
  // show the older recording.
  draw();
  draw();
  EXPECT_EQ(at(120, 120), "w");
}

TEST_F(Painting, tint_goes_down_and_clips_cut) {
  Plate* window = root().add<Plate>()->place({100, 100, 50, 50})->clips(true);
  // In the window the strip starts at 100 - 20 = 80 and is 200 wide, so it sticks out on both
  // sides of the clip from 100 to 150. The probes at 95 and 151 lie just outside, 105 and 149
  // inside.
  window->add<ColorRect>(WHITE)->place({-20, 10, 200, 10});
  window->tint({1, 0, 0, 1});
  draw();
  EXPECT_EQ(at(95, 115) + at(105, 115) + at(149, 115) + at(151, 115), ".rr.");
  // Tints multiply: (1, 0, 0) from the window times (0, 1, 1) leaves nothing, hence black.
  window->children()[0]->own_tint({0, 1, 1, 1});
  draw();
  EXPECT_EQ(at(105, 115), ".");
}

TEST_F(Painting, the_camera_moves_the_field_but_no_layer) {
  Element* field = root().add<Element>();
  field->add<Square>(RED)->position({1000, 1000});
  Camera* camera = field->add<Camera>();
  // The camera's place lands in the middle of the 720 pixel screen, so field point 1000 shows at
  // 360.
  camera->position({1000, 1000});
  root().add<Layer>(1)->add<Square>(GREEN)->position({100, 100});
  draw();
  EXPECT_EQ(at(360, 360) + at(100, 100), "rg");
  // The square now reaches 20 pixels from 360 instead of 10, so 378 is covered, which it was not
  // before.
  camera->set_zoom(2);
  draw();
  EXPECT_EQ(at(378, 360), "r");
  // The view stays inside the limits, whatever the camera's own place.
  camera->set_limits({900, 900, 360, 360});
  draw();
  EXPECT_EQ(at(200, 200) + at(100, 100), "rg");
  EXPECT_EQ(camera->centre(), (Vec2{1080, 1080}));
}

TEST_F(Painting, nothing_is_drawn_that_a_full_screen_hides) {
  root().add<Square>(RED)->position({100, 100});
  Layer* below = root().add<Layer>(1);
  below->add<Square>(RED)->position({200, 100});
  Layer* pages = root().add<Layer>(2);
  pages->add<Square>(RED)->position({300, 100});
  ColorRect* page = pages->add<ColorRect>(BLUE)->fill();
  // Membership in this group goes with a full-screen element that hides what lies beneath it. The
  // ground further down joins it too.
  page->join(Painter::OPAQUE);
  page->add<Square>(GREEN)->position({100, 100});
  Layer* above = root().add<Layer>(3);
  above->add<Square>(WHITE)->position({200, 100});
  // Draws a frame and returns how many records the renderer took, so a skipped element shows as a
  // lower number even where the pixels are the same.
  const auto drawn = [this] {
    draw();
    return app->screen().renderer().counts().records;
  };
  // The page, its green child and the white square above it. The three red squares are left out,
  // also the one that shares the page's layer but comes before it.
  EXPECT_EQ(drawn(), 3u);
  EXPECT_EQ(at(100, 100) + at(200, 100) + at(300, 100), "gwb");
  // Whatever shows something of what lies beneath: fading, its own or inherited, and a gap.
  const std::function<void(bool)> looser[] = {
      [&](bool on) { page->opacity(on ? 0.5f : 1); },
      [&](bool on) { pages->opacity(on ? 0.5f : 1); },
      [&](bool on) { page->own_tint({1, 1, 1, on ? 0.5f : 1}); },
      [&](bool on) { page->fill({on ? 10.0f : 0, 0, 0, 0}); },
      [&](bool on) { page->visible(!on); },
  };
  // Each entry is switched on and off again, so the next one starts from the same hidden state.
  // The index in the message tells which one failed.
  for (const auto& loosen : looser) {
    loosen(true);
    // Hiding the page leaves the fewest: it goes with its green child, and three red squares and
    // the white one remain, which makes 4. The other cases keep the page and give 6.
    EXPECT_GE(drawn(), 4u) << &loosen - looser;
    loosen(false);
    EXPECT_EQ(drawn(), 3u) << &loosen - looser;
  }
  // The scene has a ground as well.
  page->visible(false);
  // The ground comes after the first red square in the root and hides it, but lies under the
  // layers. What is left is the ground, two red squares and the white one.
  ColorRect* ground = root().add<ColorRect>(BLUE)->fill();
  ground->join(Painter::OPAQUE);
  EXPECT_EQ(drawn(), 4u);
  EXPECT_EQ(at(100, 100) + at(200, 100), "bw");
}

// What a filter lets through of a field, wherever the camera looks.
TEST_F(Painting, parts_of_a_field_become_pictures) {
  // Moved by 500, the squares would lie far outside the 720 pixel screen. The picture is asked for
  // in the field's own coordinates, so this must not matter.
  Element* field = root().add<Element>()->position({500, 0});
  field->add<Square>(RED)->position({1000, 1000});
  Element* others = field->add<Element>()->depth_sorted(true);
  others->add<Square>(BLUE)->position({1010, 1000})->name("other");
  others->add<Square>(GREEN)->position({1020, 1000});
  draw();
  const auto shot = [&](std::string_view hidden) {
    // 40 by 20 units at a scale of 0.5 give 20 by 10 pixels, and pixel x shows field x = 990 + 2x.
    // So 2 falls on 994 in red, 7 on 1004 where blue covers red, and 18 on 1026 in green.
    picture = app->painter().picture(
        *field, {990, 990, 40, 20}, 0.5,
        [hidden](const Element& element) { return !element.is_named(hidden); },
        app->screen().renderer());
    EXPECT_EQ(picture.width(), 20);
    return at(2, 5) + at(7, 5) + at(18, 5);
  };
  EXPECT_EQ(shot("nothing"), "rbg");
  // With blue left out, the red beneath it appears at 1004.
  EXPECT_EQ(shot("other"), "rrg");
}

}  // namespace
}  // namespace kelbrin
