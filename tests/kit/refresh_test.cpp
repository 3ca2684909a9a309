// Pages that rebuild themselves while the player uses them.
#include "kit/refresh.h"

#include "engine/button.h"
#include "engine/containers.h"
#include "engine/headless.h"
#include "engine/text_field.h"

namespace kelbrin {
namespace {

TEST_F(Headless, refresh_waits_for_the_finger_and_keeps_the_text_field) {
  auto* page = root.add<Control>()->fill();
  auto* rows = page->add<Column>();
  int builds = 0, taps = 0;
  const auto fill = [&] {
    ++builds;
    rows->clear();
    rows->add<Button>()->least({200, 100})->on_press([&] { ++taps; });
    rows->add<TextField>()->name("Call")->least({200, 100});
    rows->add<TextField>()->least({200, 100});
  };
  fill();
  auto* refresh = page->add<Refresh>(fill);
  frame();

  tree.input().touch(0, {50, 50}, true);
  frame();
  refresh->ask();
  for (int i = 0; i < 5; ++i) frame();
  EXPECT_EQ(builds, 1);
  tree.input().touch(0, {50, 50}, false);
  frame();
  frame();
  EXPECT_EQ(taps, 1);
  EXPECT_EQ(builds, 2);

  tap({50, 150});
  tree.input().type("To arms");
  frame();
  rows->find<TextField>("Call")->set_caret(3);
  refresh->ask();
  refresh->ask();
  frame();
  EXPECT_EQ(builds, 3);
  tree.input().type("all ");
  frame();
  EXPECT_EQ(rows->find<TextField>("Call")->text(), "To all arms");

  // Without a name its place tells which one it is.
  tap({50, 260});
  tree.input().type("Kara");
  frame();
  refresh->ask();
  frame();
  tree.input().type("!");
  frame();
  EXPECT_EQ(rows->all_below<TextField>()[1]->text(), "Kara!");
}

// Nobody stops a finger that is already on its way to what goes.
TEST_F(Headless, a_refresh_does_not_put_another_button_under_the_finger) {
  auto* page = root.add<Control>()->fill();
  auto* rows = page->add<Column>();
  std::vector<std::string> names = {"a", "b", "c"};
  std::string heard;
  auto* refresh = page->add<Refresh>([&] {
    rows->clear();
    for (const std::string& name : names) {
      rows->add<Button>()->least({200, 100})->on_press(name, [&heard](const auto& name) {
        heard += name;
      });
    }
  });
  const auto fill = [&] {
    refresh->ask();
    frame();
  };
  fill();
  frames(30);
  fill();
  tap({50, 50});
  EXPECT_EQ(heard, "a") << "it is the same";
  frames(30);
  names.erase(names.begin());
  fill();
  tap({50, 50});
  EXPECT_EQ(heard, "a");
  frames(30);
  tap({50, 50});
  EXPECT_EQ(heard, "ab") << "it has been seen";
}

}  // namespace
}  // namespace kelbrin
