// The field camera under fingers, mouse and time.
#include "engine/button.h"
#include "engine/headless.h"
#include "engine/layer.h"
#include "engine/text_field.h"
#include "fields/field_camera.h"
#include "fields/field_camera_keys.h"

namespace kelbrin {
namespace {

constexpr Rect FIELD{-2000, -1000, 4000, 2000};

class CameraTest : public Headless {
 protected:
  void SetUp() override {
    tree.view({720, 1280}, 2);
    camera = root.add<FieldCamera>();
    camera->set_pan_bounds(FIELD, true);
    camera->set_input_enabled(true);
    camera->field_tapped.connect(*camera, [this](Vec2 at) { taps.push_back(at); });
  }
  void press(int finger, Vec2 at) { tree.input().touch(finger, at, true), frame(); }
  void lift(int finger, Vec2 at) { tree.input().touch(finger, at, false), frame(); }
  void drag(int finger, Vec2 at) { tree.input().drag(finger, at), frame(); }
  Vec2 field_at(Vec2 view) const { return camera->field_to_view().inverse() * view; }
  static void expect_near(Vec2 a, Vec2 b, double by = 0.01) {
    EXPECT_NEAR(a.x, b.x, by);
    EXPECT_NEAR(a.y, b.y, by);
  }

  FieldCamera* camera;
  std::vector<Vec2> taps;
};

TEST_F(CameraTest, mouse_taps_within_the_slack_and_pans_beyond) {
  for (const double way : {0.0, 16.0, 16.1, 200.0}) {
    taps.clear();
    camera->nudge_to({0, 0}, 0);
    tree.input().button({300, 600}, true);
    tree.input().motion({300 + way, 600});
    const Vec2 under = field_at({300 + way, 600});
    tree.input().button({300 + way, 600}, false);
    frame();
    if (way <= 16) {
      ASSERT_EQ(taps.size(), 1u) << way;
      expect_near(taps[0], under);
      EXPECT_EQ(camera->position().x, 0) << way;
    } else {
      EXPECT_TRUE(taps.empty()) << way;
      EXPECT_NEAR(camera->position().x, -way, 0.01);
    }
  }
}

// A sign on the field lies elsewhere in the view then, whatever else has just changed by itself.
TEST_F(CameraTest, signs_answer_at_once_while_the_field_moves) {
  int presses = 0;
  auto* sign = root.add<Button>()->place({-80, -80, 160, 160});
  sign->on_press([&presses] { ++presses; });
  frame();
  press(0, {300, 900});
  tree.input().surprise();
  for (int i = 1; i <= 6; ++i) drag(0, {300, 900 - 40.0 * i});
  lift(0, {300, 660});
  tap(sign->view_rect().centre());
  EXPECT_EQ(presses, 1);
}

// Tiles, buildings and sites are chosen in the frame's steps; a far glide begins with a leap.
TEST_F(CameraTest, the_frame_shows_what_its_steps_have_seen) {
  struct Watcher : Element {
    explicit Watcher(const Camera& camera) : camera(camera) { frame_steps(true); }
    void on_frame(double) override { seen = camera.seen_rect(); }
    const Camera& camera;
    Rect seen;
  };
  auto before = std::make_unique<Watcher>(*camera);
  const Watcher& watcher = *before;
  root.add(std::move(before), 0);
  frame();
  camera->nudge_to({1500, 0});
  for (int i = 0; i < 60; ++i) {
    frame();
    EXPECT_EQ(watcher.seen, camera->seen_rect()) << i;
  }
  EXPECT_EQ(camera->position().x, 1500);
}

TEST_F(CameraTest, keys_move_the_field_unless_they_write) {
  add_field_camera_keys();
  camera->free();
  camera = root.add<FieldCamera>();
  camera->set_input_enabled(true);
  const auto moved = [this] {
    const Vec2 before = camera->position();
    tree.input().key(Key::RIGHT);
    frames(10);
    tree.input().key(Key::RIGHT, false);
    frames(1);
    return camera->position() - before;
  };
  EXPECT_GT(moved().x, 50);
  // Let go while the game is held.
  tree.input().key(Key::RIGHT);
  frames(1);
  tree.paused(true);
  tree.input().key(Key::RIGHT, false);
  frames(1);
  tree.paused(false);
  const Vec2 rest = camera->position();
  frames(10);
  EXPECT_EQ(camera->position(), rest);
  auto* field = root.add<TextField>();
  field->take_focus();
  EXPECT_EQ(moved(), Vec2{});
}

TEST_F(CameraTest, finger_keeps_the_field_point_it_holds) {
  press(0, {300, 600});
  drag(0, {320, 600});
  const Vec2 held = field_at({320, 600});
  drag(0, {500, 700});
  expect_near(field_at({500, 700}), held);
  lift(0, {500, 700});
  EXPECT_TRUE(taps.empty());
}

TEST_F(CameraTest, wandering_finger_is_no_tap) {
  press(0, {300, 600});
  for (const double x : {306, 300, 306, 300}) drag(0, {x, 600});
  lift(0, {300, 600});
  EXPECT_TRUE(taps.empty());
}

TEST_F(CameraTest, pinch_zooms_about_the_fingers) {
  press(0, {200, 500});
  press(1, {400, 700});
  drag(0, {199, 500});
  const Vec2 middle = field_at({299.5, 600});
  drag(0, {150, 450});
  drag(1, {450, 750});
  EXPECT_NEAR(camera->zoom(), 1.5, 0.01);
  expect_near(field_at({300, 600}), middle, 0.5);
  // Neither finger leaves a tap behind, and the one that stays goes on panning.
  lift(1, {450, 750});
  const double x = camera->position().x;
  drag(0, {250, 450});
  drag(0, {280, 450});
  EXPECT_LT(camera->position().x, x);
  lift(0, {280, 450});
  EXPECT_TRUE(taps.empty());
}

TEST_F(CameraTest, second_finger_joins_from_a_control) {
  auto* button = root.add<Layer>(1)->add<Control>();
  button->place({400, 600, 200, 200});
  frame();
  press(0, {500, 700});  // the control's own
  lift(0, {500, 700});
  EXPECT_TRUE(taps.empty());
  press(0, {200, 500});
  press(1, {500, 700});
  drag(1, {501, 700});
  drag(1, {600, 900});
  EXPECT_GT(camera->zoom(), 1.2);
}

TEST_F(CameraTest, pointers_of_others_are_left_alone) {
  press(3, {600, 1200});
  ASSERT_TRUE(camera->pointers().mine(3, PointerOwners::WORLD));
  lift(3, {600, 1200});
  taps.clear();
  ASSERT_TRUE(camera->pointers().claim(5, PointerOwners::DRIVE));
  press(0, {300, 600});
  drag(0, {500, 600});
  lift(0, {500, 600});
  EXPECT_EQ(camera->position().x, 0);
  EXPECT_EQ(camera->pointers().line(), "5=move stick");
}

TEST_F(CameraTest, mouse_is_silent_after_the_first_touch_but_its_wheel_zooms) {
  press(0, {300, 600});
  lift(0, {300, 600});
  taps.clear();
  tap({300, 600});
  EXPECT_TRUE(taps.empty());
  const Vec2 under = field_at({200, 300});
  tree.input().wheel({200, 300}, 3);
  frames(40);
  EXPECT_NEAR(camera->zoom(), 1.1 * 1.1 * 1.1, 1e-6);
  expect_near(field_at({200, 300}), under, 0.5);
}

TEST_F(CameraTest, flick_coasts_until_it_is_caught) {
  const auto flick = [this] {
    press(0, {600, 600});
    for (double x = 560; x >= 240; x -= 40) drag(0, {x, 600});
    lift(0, {240, 600});
  };
  flick();
  const double thrown = camera->position().x;
  frames(6);
  EXPECT_GT(camera->position().x, thrown + 50);
  press(0, {300, 600});
  const double caught = camera->position().x;
  frames(5);
  lift(0, {300, 600});
  EXPECT_EQ(camera->position().x, caught);
  EXPECT_TRUE(taps.empty());

  // Left alone it comes to rest, and the field then costs nothing.
  flick();
  frames(240);
  const double rest = camera->position().x;
  frames(10);
  EXPECT_EQ(camera->position().x, rest);
  EXPECT_FALSE(camera->frame_steps());

  // A finger that rests before it lifts throws nothing.
  press(0, {600, 600});
  drag(0, {500, 600});
  drag(0, {400, 600});
  frames(30);
  const double held = camera->position().x;
  lift(0, {400, 600});
  frames(10);
  EXPECT_EQ(camera->position().x, held);
}

TEST_F(CameraTest, view_stays_on_the_field_in_every_shape) {
  camera->nudge_to({1e5, 1e5}, 0);
  for (const Vec2 view : {Vec2{720, 1280}, {1280, 720}, {720, 1600}, {2400, 720}}) {
    tree.view(view, 1);
    for (const double zoom : {0.01, 1.0}) {
      camera->set_zoom(zoom);
      camera->settle();
      EXPECT_TRUE(FIELD.grown(0.01).encloses(camera->seen_rect())) << view.x << " " << zoom;
    }
  }
}

TEST_F(CameraTest, rotation_keeps_the_place) {
  camera->nudge_to({300, -100}, 0);
  tree.view({1280, 720}, 2);
  tree.view({720, 1280}, 2);
  expect_near(camera->position(), {300, -100});
  EXPECT_EQ(camera->zoom(), 1);
}

TEST_F(CameraTest, focus_takes_no_input_on_the_way_only) {
  camera->focus_on({500, 0}, 2);
  frames(5);
  EXPECT_FALSE(camera->input_enabled());
  frames(60);
  EXPECT_TRUE(camera->input_enabled());
  expect_near(camera->position(), {500, 0});
  EXPECT_EQ(camera->zoom(), 2);
  // Another movement ends it early; the field must not stay dead.
  camera->focus_on({0, 0}, 1);
  frames(5);
  camera->nudge_to({100, 0});
  EXPECT_TRUE(camera->input_enabled());
}

TEST_F(CameraTest, releases_count_while_input_is_off) {
  tree.input().button({300, 600}, true);
  frame();
  camera->set_input_enabled(false);
  tree.input().button({300, 600}, false);
  frame();
  camera->set_input_enabled(true);
  tree.input().motion({500, 600});
  frame();
  EXPECT_EQ(camera->position().x, 0);
  EXPECT_TRUE(taps.empty());
}

TEST_F(CameraTest, what_the_system_takes_away_is_no_tap) {
  press(0, {300, 600});
  tree.input().cancel_all();
  frame();
  EXPECT_TRUE(taps.empty());
  EXPECT_EQ(camera->pointers().line(), "no");
}

TEST_F(CameraTest, follows_an_element_and_lets_the_player_look_around_it) {
  Element* tank = root.add<Element>();
  tank->position({400, 100});
  camera->follow(*tank);
  frames(180);
  expect_near(camera->position(), {400, 100}, 1);
  camera->pan_by({-5000, 0});
  EXPECT_NEAR(camera->manual_offset().length(), Vec2(720, 1280).length() / 2, 0.01);
  camera->recenter();
  frames(180);
  expect_near(camera->position(), {400, 100}, 1);
  tank->free();
  frames(5);
  expect_near(camera->position(), {400, 100}, 1);
}

}  // namespace
}  // namespace kelbrin
