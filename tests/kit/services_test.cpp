// The developer switches and the change of scene behind the clouds.
#include "draw/with_screen.h"
#include "engine/headless.h"
#include "kit/curtain.h"
#include "kit/dev_mode.h"
#include "kit/ui_layers.h"

namespace kelbrin {
namespace {

using Switches = Headless;

TEST_F(Switches, release_builds_have_no_developer_mode) {
  for (bool debug : {true, false}) {
    DevMode* dev = root.add<DevMode>(debug);
    int told = 0;
    dev->changed.connect(*dev, [&](bool) { ++told; });
    dev->time_scale_changed.connect(*dev, [&](double) { ++told; });
    tree.input().key(Key::F3);
    frame();
    EXPECT_EQ(dev->enabled(), debug);
    dev->set_time_scale(10);
    EXPECT_EQ(dev->time_scale(), debug ? 4 : 1);
    EXPECT_EQ(tree.time_scale(), debug ? 4 : 1);
    dev->set_time_scale(5);
    EXPECT_EQ(told, debug ? 2 : 0);
    dev->request_start_field("field.world");
    EXPECT_EQ(dev->consume_start_field(), debug ? "field.world" : "");
    EXPECT_EQ(dev->consume_start_field(), "");
    dev->free();
  }
}

TEST_F(Switches, display_flags_tell_of_real_changes_and_stop_the_water_first) {
  DevMode* dev = root.add<DevMode>(false);
  std::string order;
  dev->water_switched.connect(*dev, [&](bool on) { order += on ? "W" : "w"; });
  dev->display_changed.connect(*dev, [&] { order += "d"; });
  dev->set_show_glass(true);
  dev->set_show_grid(true);
  dev->set_show_water(false);
  dev->set_show_water(false);
  EXPECT_EQ(order, "dwd");
}

class Curtains : public Headless {
 protected:
  void SetUp() override {
    for (const char* path : {"test/first", "test/second"}) {
      scenes().add(path, {[path] {
                     auto scene = std::make_unique<Element>();
                     scene->name(path + 5);
                     return scene;
                   }});
    }
    scenes().add("test/broken", {[] { return std::unique_ptr<Element>(); }});
    tree.stage().change("test/first");
    curtain = root.add<Curtain>();
    clouds = static_cast<CloudCurtain*>(curtain->children()[0]);
    frame();
  }
  std::string scene() { return tree.stage().scene()->name(); }

  Curtain* curtain = nullptr;
  CloudCurtain* clouds = nullptr;
};

TEST_F(Curtains, the_scene_changes_once_behind_closed_clouds) {
  EXPECT_EQ(clouds->number(), UiLayers::CURTAIN);
  EXPECT_FALSE(clouds->visible());
  curtain->change_scene("test/second");
  curtain->change_scene("test/first");
  frames(15);
  EXPECT_EQ(scene(), "first");
  while (scene() == "first") frame();
  const Vec2 screen = tree.view_size();
  EXPECT_NEAR(clouds->child<Control>("Left")->view_rect().right(), screen.x * 0.9, 0.01);
  EXPECT_NEAR(clouds->child<Control>("Right")->view_rect().x, screen.x * 0.1, 0.01);
  frames(2);
  EXPECT_NEAR(clouds->child<Control>("Right")->view_rect().x, screen.x * 0.1, 0.01);
  EXPECT_TRUE(curtain->busy());
  frames(40);
  EXPECT_FALSE(curtain->busy());
  EXPECT_FALSE(clouds->visible());
  EXPECT_EQ(scene(), "second");
}

TEST_F(Curtains, a_scene_that_cannot_be_shown_leaves_no_clouds_behind) {
  LogCatcher log;
  curtain->change_scene("test/missing");
  EXPECT_FALSE(curtain->busy());
  curtain->change_scene("test/broken");
  frames(80);
  EXPECT_FALSE(curtain->busy());
  EXPECT_FALSE(clouds->visible());
  EXPECT_EQ(scene(), "first");
  EXPECT_GE(log.lines.size(), 2u);
}

}  // namespace
}  // namespace kelbrin
