// A page that stands still costs nothing: no layout, no recording, no allocation.
#include "allocations.h"
#include "engine/app.h"
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/scroll_area.h"
#include "headless.h"

namespace kelbrin {
namespace {

TEST(Idle, a_page_that_stands_still_allocates_nothing) {
  auto app = App::open({.title = "idle", .width = 360, .height = 640, .offscreen = true});
  ASSERT_TRUE(app);
  Tree& tree = app->tree();
  Column* page = tree.root().add<ScrollArea>()->fill()->add<Column>();
  for (int i = 0; i < 50; ++i) {
    Row* row = page->add<Row>();
    row->add<Label>("Row " + std::to_string(i))->expand_x();
    row->add<Button>("Open");
  }
  for (int i = 0; i < 5; ++i) app->frame(1.0 / 60);
  const size_t before = allocations;
  for (int i = 0; i < 10; ++i) app->frame(1.0 / 60);
  EXPECT_EQ(allocations, before);
  EXPECT_EQ(tree.counts().arranged, 0u);
  EXPECT_EQ(tree.counts().recorded, 0u);
}

}  // namespace
}  // namespace kelbrin
