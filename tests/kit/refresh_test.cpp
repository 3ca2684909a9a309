// Pages that rebuild themselves while the player uses them.
#include "kit/refresh.h"

#include "engine/button.h"
#include "engine/containers.h"
#include "engine/headless.h"
#include "engine/scroll_area.h"
#include "engine/text_field.h"
#include "kit/drag_scroll.h"
#include "kit/popups.h"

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

// A list that is made anew whenever something changes by itself, and a player's taps on it.
class Overtaken : public Headless {
 protected:
  void SetUp() override {
    root.add<DragScroll>();
    area = root.add<Control>()->fill()->add<ScrollArea>()->place({0, 0, 300, 300});
    rows = area->add<Column>()->gap(0);
    refresh = root.add<Refresh>([this] {
      rows->clear();
      for (const std::string& name : names) {
        rows->add<Button>()->least({200, ROW})->on_press(name, [this](const auto& name) {
          heard += name;
        });
      }
      rows->add<Plate>()->least({200, 900});
    });
    show({"a", "b", "c", "d"});
    frames(30);
  }
  void show(std::vector<std::string> now) {
    names = std::move(now);
    refresh->ask();
    frame();
  }
  static constexpr double ROW = 100;
  static constexpr Vec2 FIRST{50, 50}, SECOND{50, 150};

  ScrollArea* area = nullptr;
  Column* rows = nullptr;
  Refresh* refresh = nullptr;
  std::vector<std::string> names;
  std::string heard;
};

// Nobody stops a finger that is already on its way to what goes.
TEST_F(Overtaken, taps_press_nothing_that_has_just_come_there) {
  const struct {
    const char* what;
    std::function<void()> then;
    const char* heard;
  } cases[] = {
      {"everything is the same", [&] { show({"a", "b", "c", "d"}); }, "b"},
      {"only others have changed", [&] { show({"x", "b"}); }, "b"},
      {"another one comes there", [&] { show({"b", "c", "d"}); }, ""},
      {"it has been seen", [&] { show({"b", "c", "d"}), frames(16); }, "c"},
      {"soon after a tap elsewhere", [&] { tap(FIRST), frames(20), show({"b", "c"}), frames(6); },
       "a"},
      {"in two steps", [&] { show({"x", "b"}), frames(12), show({"b", "c"}), frames(6); }, ""},
      {"and back", [&] { show({"b", "c"}), frames(5), show({"a", "b"}); }, "b"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    show({"a", "b", "c", "d"});
    frames(60);
    heard.clear();
    one.then();
    tap(SECOND);
    EXPECT_EQ(heard, one.heard);
  }
}

TEST_F(Overtaken, no_tap_of_a_quick_player_gets_lost) {
  // The list is made anew each second, each fifth frame, each frame.
  for (const int pause : {60, 5, 1}) {
    heard.clear();
    for (int i = 0; i < 120; ++i) {
      if (i % pause == 0) show(names);
      if (i % 6 == 0) tap(i % 12 ? FIRST : SECOND);
      frame();
    }
    EXPECT_EQ(heard.size(), 20) << pause;
  }
}

// Who closes a page knows what lies below, whatever has changed right before.
TEST_F(Overtaken, closed_pages_uncover_what_answers_at_once) {
  auto* page = root.add<Plate>()->fill();
  page->add<Button>()->place({400, 400, 100, 100})->on_press([&page] { page->visible(false); });
  frames(30);
  show(names);
  tap({450, 450});
  frames(3);
  tap(SECOND);
  EXPECT_EQ(heard, "b");
}

// Whoever scrolls sees what comes under his finger, whatever else happens.
TEST_F(Overtaken, scrolled_lists_answer_at_once) {
  show(names);
  tree.input().wheel(FIRST, -2);
  frame();
  ASSERT_EQ(area->offset().y, 120);
  tap({50, 30});
  EXPECT_EQ(heard, "b");
}

// There is nothing to press on the ground of a page, but a tap there closes what lies over it.
TEST_F(Overtaken, menus_close_over_a_ground_that_was_made_anew) {
  auto* menu = root.add<Control>()->place({400, 400, 100, 100});
  TapOutside::attach(menu, [menu] { menu->visible(false); });
  show({});
  frames(30);
  show({});
  tap(SECOND);
  EXPECT_FALSE(menu->visible());
}

}  // namespace
}  // namespace kelbrin
