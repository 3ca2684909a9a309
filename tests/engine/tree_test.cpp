// Elements coming, going and moving while everything around them runs.
#include "engine/waits.h"
#include "headless.h"

namespace kelbrin {
namespace {

using Log = std::vector<std::string>;
// Lies outside the fixture because Noted writes to it from its destructor too. It is emptied
// before each test.
Log log;

class Tree_ : public Headless {
 protected:
  void SetUp() override { log.clear(); }
};

// Notes what happens to it.
class Noted : public Element {
 public:
  // The parameter hides the method of the same name, hence `this->`.
  explicit Noted(std::string_view name) { this->name(name); }
  ~Noted() override { log.push_back("~" + name()); }
  std::function<void()> in_enter, in_ready, in_leave, in_frame;

 protected:
  void on_enter() override { note("enter ", in_enter); }
  void on_ready() override { note("ready ", in_ready); }
  void on_leave() override { note("leave ", in_leave); }
  void on_frame(double) override { note("frame ", in_frame); }
  // Writes the entry before it makes the call, so the log keeps the right order even if the call
  // frees this element or sets off others. An empty function must be skipped, as calling it would
  // throw.
  void note(const char* what, const std::function<void()>& call) {
    log.push_back(what + name());
    if (call) call();
  }
};

TEST_F(Tree_, entering_runs_parents_first_and_ready_children_first_once) {
  auto page = std::make_unique<Noted>("page");
  page->add<Noted>("a")->add<Noted>("b");
  page->add<Noted>("c");
  // The page was built outside the tree, so nothing has been logged until now and the whole branch
  // enters in one go.
  Noted* added = root.add(std::move(page));
  EXPECT_EQ(log, (Log{"enter page", "enter a", "enter b", "enter c", "ready b", "ready a",
                      "ready c", "ready page"}));

  log.clear();
  std::unique_ptr<Element> taken = added->take_out();
  // Leaving runs exactly backwards, so a child leaves while its parent is still in the tree.
  EXPECT_EQ(log, (Log{"leave c", "leave b", "leave a", "leave page"}));
  log.clear();
  root.add(std::move(taken));
  // Coming back enters again, but nothing becomes ready a second time.
  EXPECT_EQ(log, (Log{"enter page", "enter a", "enter b", "enter c"}));
}

TEST_F(Tree_, freeing_empties_the_place_at_once_and_destroys_at_the_end_of_the_frame) {
  Noted* page = root.add<Noted>("page");
  Weak<Element> child = page->add<Noted>("child");
  const Weak<Element> weak(page);
  log.clear();
  page->free();
  EXPECT_EQ(root.child("page"), nullptr);
  // Weak references let go at free(), though the objects live on until the frame ends. This holds
  // for the child of a freed element as well.
  EXPECT_FALSE(weak);
  EXPECT_FALSE(child);
  EXPECT_EQ(log, (Log{"leave child", "leave page"}));
  root.add<Noted>("page");  // the name is free again
  log.clear();
  frame();
  // The parent is noted first because the body of its destructor runs before the base class lets
  // go of the children.
  EXPECT_EQ(log, (Log{"~page", "~child"}));
}

TEST_F(Tree_, elements_may_free_themselves_and_others_in_every_call) {
  Noted* first = root.add<Noted>("first");
  Noted* second = root.add<Noted>("second");
  Noted* third = root.add<Noted>("third");
  for (Noted* e : {first, second, third}) e->frame_steps(true);
  // Frees itself in the middle of its own call and the second one before its turn. The second must
  // not step any more, and the third must not be skipped.
  first->in_frame = [&] {
    first->free();
    second->free();
  };
  log.clear();
  frame();
  EXPECT_EQ(
      log, (Log{"frame first", "leave first", "leave second", "frame third", "~first", "~second"}));

  // In `on_enter`, while the rest of the subtree is still to enter.
  auto page = std::make_unique<Noted>("page");
  Noted* inner = page->add<Noted>("inner");
  Noted* next = page->add<Noted>("next");
  // An element freed on entering leaves at once and never becomes ready, while its sibling goes on
  // as if nothing had happened.
  inner->in_enter = [inner] { inner->free(); };
  log.clear();
  root.add(std::move(page));
  EXPECT_EQ(log, (Log{"enter page", "enter inner", "leave inner", "enter next", "ready next",
                      "ready page"}));
  EXPECT_TRUE(next->in_tree());
  // A whole page that goes while it becomes ready.
  auto short_lived = std::make_unique<Noted>("short");
  Noted* raw = short_lived.get();
  // The child frees the page around it while the page still waits for its own turn, so there is no
  // "ready short" in the log.
  raw->add<Noted>("x")->in_ready = [raw] { raw->free(); };
  log.clear();
  root.add(std::move(short_lived));
  EXPECT_EQ(log, (Log{"enter short", "enter x", "ready x", "leave x", "leave short"}));
}

TEST_F(Tree_, elements_added_while_entering_and_leaving_keep_the_rules) {
  auto page = std::make_unique<Noted>("page");
  Noted* raw = page.get();
  // What is added in this call enters and becomes ready on the spot, ahead of the older child, and
  // the walk that goes on afterwards must not enter it again.
  raw->in_enter = [&] { raw->add<Noted>("made"); };
  raw->add<Noted>("old");
  root.add(std::move(page));
  EXPECT_EQ(
      log, (Log{"enter page", "enter made", "ready made", "enter old", "ready old", "ready page"}));
  // Nothing that is added on the way out stays behind in the tree.
  Element* late = nullptr;
  // `late` may still be read below because no frame has ended since, so the freed branch is not
  // destroyed yet. The one element left in the count is the root.
  raw->in_leave = [&] { late = raw->add<Element>(); };
  raw->free();
  ASSERT_NE(late, nullptr);
  EXPECT_FALSE(late->in_tree());
  EXPECT_EQ(tree.counts().elements, 1u);
}

TEST_F(Tree_, steps_follow_order_numbers_then_the_tree) {
  Noted* service = root.add<Noted>("service");
  Noted* scene = root.add<Noted>("scene");
  Noted* child = scene->add<Noted>("child");
  Noted* effects = root.add<Noted>("effects");
  // Switched on in reverse, so the expected order can't come from the order of these calls.
  for (Noted* e : {effects, child, scene, service}) e->frame_steps(true);
  log.clear();
  frame();
  EXPECT_EQ(log, (Log{"frame service", "frame scene", "frame child", "frame effects"}));
  effects->frame_order(-1);
  scene->frame_order(5);
  root.child("service")->move_to(-1);
  log.clear();
  frame();
  // The lowest number goes first: effects with -1, then those with 0 in tree order, then scene
  // with 5. The child does not take over its parent's 5, and it comes before service, which has
  // moved to the end of the root.
  EXPECT_EQ(log, (Log{"frame effects", "frame child", "frame service", "frame scene"}));
  // Only what is seen steps when it says so.
  child->steps_when_seen(true);
  // Hiding the scene stops only the child, which asked for it. The scene itself is hidden too and
  // still steps.
  scene->visible(false);
  log.clear();
  frame();
  EXPECT_EQ(log, (Log{"frame effects", "frame service", "frame scene"}));
}

TEST_F(Tree_, changing_the_parent_during_the_walk_neither_leaves_nor_enters) {
  Element* low = root.add<Element>();
  Element* high = root.add<Element>();
  high->position({100, 50});
  Noted* car = low->add<Noted>("car");
  Noted* other = low->add<Noted>("other");
  car->position({10, 10});
  car->frame_steps(true);
  other->frame_steps(true);
  // The car moves to a place the walk has yet to reach. It must not step twice there, and its old
  // sibling must not be passed over.
  car->in_frame = [&] { car->move_under(*high); };
  int steps = 0;
  other->in_frame = [&] { ++steps; };
  log.clear();
  frame();
  EXPECT_EQ(log, (Log{"frame car", "frame other"}));
  EXPECT_EQ(steps, 1);
  EXPECT_EQ(car->parent(), high);
  EXPECT_EQ(car->canvas_position(), (Vec2{10, 10}));
  car->in_frame = nullptr;
  // Moving keeps the place on the canvas unless told otherwise: under the parent at (100, 50), a
  // canvas place of (10, 10) became (-90, -40). With false those local numbers stay as they are
  // under the new parent.
  car->move_under(*low, false);
  EXPECT_EQ(car->position(), (Vec2{-90, -40}));
}

// Leaves a mark after each wait, so the string tells how far the task has come. It writes through
// a pointer, so the string has to outlive the task.
Task<> wait_twice(std::string* steps) {
  co_await next_frame();
  *steps += "1";
  co_await seconds(0.5);
  *steps += "2";
}

TEST_F(Tree_, waits_end_with_their_owner_and_survive_a_change_of_parent) {
  std::string stays, leaves, moves;
  Element* a = root.add<Element>();
  Element* b = root.add<Element>();
  Element* c = a->add<Element>();
  a->start(wait_twice(&stays));
  b->start(wait_twice(&leaves));
  c->start(wait_twice(&moves));
  frames(2);
  EXPECT_EQ(stays + leaves + moves, "111");
  // Changing the parent within the tree keeps the task going, while taking `b` out ends its task,
  // even though the element itself lives on in `taken`.
  c->move_under(root);
  auto taken = b->take_out();
  // Forty frames of 1/60 s are about 0.67 s, more than the half second still to wait.
  frames(40);
  EXPECT_EQ(stays, "12");
  EXPECT_EQ(leaves, "1");
  EXPECT_EQ(moves, "12");
}

// The task goes on after free() up to its next wait and is not resumed from there, so the last
// line is not reached.
Task<> free_and_go_on(Element* element, bool* went_on) {
  co_await next_frame();
  element->free();
  co_await next_frame();
  *went_on = true;
}

TEST_F(Tree_, a_task_that_frees_its_owner_ends_at_its_next_wait) {
  bool went_on = false;
  Element* element = root.add<Element>();
  element->start(free_and_go_on(element, &went_on));
  frames(5);
  EXPECT_FALSE(went_on);
}

TEST_F(Tree_, late_calls_run_in_order_in_the_same_frame_unless_their_element_is_gone) {
  std::string calls;
  Element* a = root.add<Element>();
  Element* b = root.add<Element>();
  // The first call frees `b`, whose own call is already waiting and has to be dropped. The call
  // added here from inside still runs in this same frame.
  a->later([&] {
    calls += "a";
    b->free();
    a->later([&] { calls += "c"; });
  });
  b->later([&] { calls += "b"; });
  frame();
  EXPECT_EQ(calls, "ac");
}

TEST_F(Tree_, being_seen_follows_ancestors_and_is_told_once_each_time) {
  Element* outer = root.add<Element>();
  Element* inner = outer->add<Element>()->add<Element>();
  std::string told;
  // Told in turn: hidden with outer "-", its own flag off "-", nothing when outer comes back
  // because its own flag is still off, then its own flag on "+" and outer freed "-".
  inner->visibility_changed.connect(*inner, [&] { told += inner->seen() ? "+" : "-"; });
  outer->visible(false);
  EXPECT_TRUE(inner->visible());
  EXPECT_FALSE(inner->seen());
  inner->visible(false);  // its own flag changes, though it stays unseen
  outer->visible(true);
  inner->visible(true);
  outer->free();
  EXPECT_EQ(told, "--+-");
}

TEST_F(Tree_, fixed_steps_are_at_most_eight_and_lose_the_rest) {
  class Counter : public Element {
   public:
    int steps = 0;
    // A step has the same length however long the frame was.
    void on_fixed_step(double seconds) override {
      EXPECT_DOUBLE_EQ(seconds, 1.0 / 60);
      ++steps;
    }
  };
  Counter* counter = root.add<Counter>();
  counter->fixed_steps(true);
  frames(60);
  EXPECT_EQ(counter->steps, 60);
  // Ten seconds would be 600 steps, but only 8 are made, 60 + 8 = 68. The rest is not made up for
  // later, as the next frame adds just one. The clock still counts the full ten seconds.
  frame(10);  // the device slept
  EXPECT_EQ(counter->steps, 68);
  frame();
  EXPECT_EQ(counter->steps, 69);
  EXPECT_NEAR(tree.time().now, 10 + 61 / 60.0, 1e-9);
}

TEST_F(Tree_, a_paused_tree_moves_only_what_always_runs) {
  Noted* game = root.add<Noted>("game");
  Noted* sound = game->add<Noted>("sound");
  game->frame_steps(true);
  // The sound lies under the paused game and runs on, because its own setting counts.
  sound->frame_steps(true)->pause(Pause::RUNS);
  // A frame of 1/60 s is longer than 0.01 s, so the timer would go off in the paused frame if its
  // time passed there.
  game->after(0.01, [] { log.push_back("timer"); });
  tree.paused(true);
  log.clear();
  frame();
  EXPECT_EQ(log, Log{"frame sound"});
  tree.paused(false);
  frame();
  EXPECT_EQ(log.back(), "timer");
}

TEST_F(Tree_, paths_names_marks_and_groups_find_elements) {
  Element* objects = root.add<Element>()->name("Objects");
  Element* units = objects->add<Element>()->name("Units");
  Element* unnamed = units->add<Element>();
  EXPECT_EQ(root.at("Objects/Units"), units);
  EXPECT_EQ(unnamed->at("/root/Objects"), objects);
  // Two steps up from the unnamed element lead past Units to Objects, and from there down to Units
  // again.
  EXPECT_EQ(unnamed->at("../../Units"), units);
  EXPECT_EQ(root.at("Objects/Nothing/Units"), nullptr);
  EXPECT_EQ(root.find("Units"), units);
  EXPECT_EQ(unnamed->name(), "Element#" + std::to_string(unnamed->serial()));

  units->mark("screen_id", "screen.mail");
  EXPECT_EQ(units->mark("screen_id").view(), "screen.mail");
  EXPECT_FALSE(units->has_mark("action_id"));

  units->join("ui_cover");
  objects->join("ui_cover");
  int calls = 0;
  tree.each_in_group<Element>("ui_cover", [&](Element&) {
    ++calls;
    // Both members go with the first call, so the walk over the group must notice that the other
    // one is freed and not call it.
    objects->free();  // takes the other member along
  });
  EXPECT_EQ(calls, 1);
  // The group is empty at once, without waiting for the end of the frame.
  EXPECT_TRUE(tree.group("ui_cover").empty());
}

TEST_F(Tree_, scenes_change_at_the_end_of_the_frame_and_a_failed_one_changes_nothing) {
  scenes().add("test/first", {[] { return std::make_unique<Element>(); }});
  scenes().add("test/second", {[] { return std::make_unique<Element>(); }});
  // This maker returns nothing, which stands for a scene that can't be built.
  scenes().add("test/broken", {[] { return std::unique_ptr<Element>(); }});
  EXPECT_TRUE(tree.stage().change("test/first"));
  EXPECT_EQ(tree.stage().scene(), nullptr);
  frame();
  const Weak<Element> first(tree.stage().scene());
  ASSERT_TRUE(first);
  EXPECT_FALSE(tree.stage().change("test/missing"));
  // The path is known, so the change is accepted, and it only fails at the end of the frame when
  // the maker yields nothing. An unknown path is refused straight away.
  EXPECT_TRUE(tree.stage().change("test/broken"));
  frame();
  EXPECT_EQ(tree.stage().scene(), first.get());
  EXPECT_EQ(tree.stage().path(), "test/first");
  tree.stage().change("test/second");
  frame();
  // The old scene goes once the new one has taken its place.
  EXPECT_FALSE(first);
  EXPECT_EQ(tree.stage().path(), "test/second");
}

TEST_F(Tree_, an_idle_tree_lays_out_and_records_nothing) {
  for (int i = 0; i < 50; ++i) root.add<Element>()->add<Element>();
  // The first frame settles the new elements, and the second is the idle one whose counts are
  // read.
  frame();
  frame();
  EXPECT_EQ(tree.counts().arranged, 0u);
  EXPECT_EQ(tree.counts().recorded, 0u);
}

}  // namespace
}  // namespace kelbrin
