// Elements of all kinds that add, free, move, hide and press each other at random from inside their
// own calls and signals. Nothing is expected but that the tree stays whole; the sanitizers watch.
#include <random>

#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/layer.h"
#include "engine/scroll_area.h"
#include "engine/text_field.h"
#include "engine/waits.h"
#include "headless.h"

namespace kelbrin {
namespace {

class Storm : public Headless {
 protected:
  static constexpr int SEEDS = 20;
  // A plain generator with a set seed, so a failing run can be repeated exactly.
  std::mt19937 random{1};
  int budget = 0;  // how much one frame may still change

  // Gives 0 to count - 1. The count must not be 0, as the remainder would be undefined.
  int pick(int count) { return static_cast<int>(random() % count); }

  // Walks down from the root and goes on with a chance of three in four at each level. The child
  // count is asked first, which keeps pick() from getting a 0 for a leaf.
  Element* anybody() {
    Element* e = &root;
    while (e->child_count() && pick(4)) e = e->children()[pick(int(e->child_count()))];
    return e;
  }

  // Builds one element outside the tree and wires its signals to act(), so that a change made by
  // the storm sets off others in the middle of it. Some connections belong to the element and
  // others to the root, so both kinds of owner take part.
  std::unique_ptr<Element> make() {
    std::unique_ptr<Element> made;
    switch (pick(9)) {
      case 0:
        made = std::make_unique<Element>();
        break;
      case 1:
        made = std::make_unique<Column>();
        break;
      case 2:
        made = std::make_unique<Row>();
        break;
      case 3:
        made = std::make_unique<Label>("word");
        break;
      case 4:
        made = std::make_unique<Button>("press");
        break;
      case 5:
        made = std::make_unique<TextField>("type");
        break;
      case 6:
        made = std::make_unique<ScrollArea>();
        break;
      case 7:
        made = std::make_unique<Flow>();
        break;
      default:
        made = std::make_unique<Layer>(pick(3));
        break;
    }
    Element* e = made.get();
    e->visibility_changed.connect(*e, [this] { act(8); });
    e->children_changed.connect(*e, [this] { act(8); });
    e->left.connect(root, [this] { act(8); });
    if (auto* control = e->as<Control>()) {
      control->resized.connect(*control, [this] { act(6); });
      control->input.connect(*control, [this](InputEvent&) { act(4); });
      control->look_changed.connect(root, [this] { act(8); });
    }
    if (auto* button = e->as<Button>()) button->on_press([this] { act(1); });
    // One in three also gets a task that acts between frames, as long as its element keeps it
    // alive.
    if (pick(3) == 0) e->start(live(e));
    return made;
  }

  Task<> live(Element* self) {
    for (;;) {
      co_await next_frame();
      act(10);
      (void)self;
    }
  }

  // One change in `odds` cases.
  void act(int odds) {
    // pick(1) is always 0, so act(1) goes ahead whenever budget is left.
    if (pick(odds) || budget <= 0) return;
    // Paid before the change is made, because the change may call act() again through the signals.
    // That bounds the nesting; otherwise one change could set off others without end.
    --budget;
    Element* e = anybody();
    // The root belongs to the fixture and must stay, so it is never freed, moved, hidden or taken
    // out.
    const bool own = e != &root;
    // Big enough to be interesting, small enough to be quick.
    const bool grow = tree.counts().elements < 150;
    // Below 150 elements the choice is 0 to 11 and three of twelve cases add. From there on it is
    // 3 to 11, which leaves out adding until the tree has shrunk.
    switch (grow ? pick(12) : 3 + pick(9)) {
      case 0:
      case 1:
      case 2:
        e->add(make(), pick(2) ? -1 : 0);
        break;
      case 3:
      case 4:
        // While there is room to grow, elements with three or more children are spared, or large
        // branches would vanish too soon.
        if (own && (!grow || e->child_count() < 3)) e->free();
        break;
      case 5:
        // The new parent is drawn at random and can be the element itself or something beneath it,
        // which the tree has to withstand.
        if (own) e->move_under(*anybody());
        break;
      case 6:
        // The place may lie beyond the last sibling.
        if (own) e->move_to(pick(4));
        break;
      case 7:
        if (own) e->visible(!e->visible());
        break;
      case 8:
        if (own) {
          if (auto taken = e->take_out()) anybody_outside(std::move(taken));
        }
        break;
      case 9:
        e->later([this] { act(2); });
        break;
      case 10:
        if (auto* label = e->as<Label>()) label->text("other")->wrap(pick(2));
        break;
      default:
        if (auto* control = e->as<Control>()) control->look(pick(2) ? "A" : "B");
        break;
    }
  }
  // The host is chosen after the element has left the tree, so it can't lie inside the branch that
  // is being put back.
  void anybody_outside(std::unique_ptr<Element> taken) {
    Element* host = anybody();
    host->add(std::move(taken));
  }

  // Goes down the whole tree and compares each child with what its parent says of it. It returns
  // nothing because the ASSERT macros need that, and the number goes out through `count`. The root
  // is counted too, as in counts().elements.
  void check(const Element& element, uint32_t& count) {
    ++count;
    for (size_t i = 0; i < element.child_count(); ++i) {
      const Element& child = *element.children()[i];
      ASSERT_EQ(child.parent(), &element);
      ASSERT_EQ(child.index(), int(i));
      ASSERT_EQ(child.tree(), &tree);
      ASSERT_FALSE(child.is_freed());
      ASSERT_EQ(child.seen(), child.visible() && element.seen());
      check(child, count);
    }
  }
};

TEST_F(Storm, the_tree_stays_whole) {
  for (int seed = 1; seed <= SEEDS; ++seed) {
    SCOPED_TRACE(seed);
    random.seed(seed);
    for (int i = 0; i < 400; ++i) {
      // A fresh budget for each frame, shared by the direct calls, the input and whatever the
      // frame itself sets off.
      budget = 30;
      for (int k = 0; k < 4; ++k) act(1);
      if (root.child_count() == 0) root.add(make());
      const Vec2 at{double(pick(720)), double(pick(1280))};
      // Presses and releases come at random, so there are releases without a press and touches
      // that begin twice.
      if (pick(2)) {
        tree.input().button(at, pick(2));
      } else {
        tree.input().touch(pick(3), at, pick(2));
      }
      tree.input().motion(at);
      if (pick(10) == 0) tree.input().type("x");
      if (pick(50) == 0) tree.input().cancel_all();
      frame();
      uint32_t count = 0;
      // A failed ASSERT only leaves check() itself, so this one is needed to stop the test.
      ASSERT_NO_FATAL_FAILURE(check(root, count));
      ASSERT_EQ(count, tree.counts().elements);
    }
    // With no budget, the signals sent while clearing can't add anything new. The frame after it
    // destroys what was freed before the next seed begins.
    budget = 0;
    root.clear();
    frame();
  }
}

}  // namespace
}  // namespace kelbrin
