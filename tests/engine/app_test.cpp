// What the system tells the program.
#include "engine/app.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include "engine/control.h"

namespace kelbrin {
namespace {

// Other windows may have had the pointer since its last motion here.
TEST(AppTest, wheel_acts_where_the_pointer_is_now) {
  auto app = App::open({.title = "wheel", .width = 720, .height = 1280, .offscreen = true});
  ASSERT_TRUE(app);
  Vec2 at;
  double part = 0;
  app->tree().root().add<Control>()->fill()->input.connect(app->tree().root(),
                                                           [&](InputEvent& event) {
                                                             if (!event.is_wheel()) return;
                                                             at = event.at;
                                                             part = event.factor;
                                                           });
  app->frame(0);
  SDL_Event notch{};
  notch.type = SDL_MOUSEWHEEL;
  notch.wheel.preciseY = 0.25f;  // a touchpad
  notch.wheel.mouseX = 300;
  notch.wheel.mouseY = 900;
  SDL_PushEvent(&notch);
  app->frame(0);
  EXPECT_EQ(at, (Vec2{300, 900}));
  EXPECT_EQ(part, 0.25);
}

}  // namespace
}  // namespace kelbrin
