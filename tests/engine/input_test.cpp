// The way of presses, touches and keys.
#include "engine/button.h"
#include "engine/camera.h"
#include "engine/containers.h"
#include "engine/device.h"
#include "engine/layer.h"
#include "engine/scroll_area.h"
#include "engine/text_field.h"
#include "engine/tooltips.h"
#include "headless.h"

namespace kelbrin {
namespace {

using Input_ = Headless;
using Type = InputEvent::Type;

// Hears what a field hears.
class Field : public Element {
 public:
  Field() { unhandled_input(true); }
  std::string log;
  void on_unhandled_input(InputEvent& event) override {
    if (event.echo) return;
    log += event.type == Type::TOUCH || event.type == Type::BUTTON ? (event.cancelled ? "x"
                                                                      : event.pressed ? "v"
                                                                                      : "^")
                                                                   : "~";
  }
};

TEST_F(Input_, a_button_is_pressed_by_mouse_and_finger_alike) {
  Field* field = root.add<Field>();
  int presses = 0;
  Button* button = root.add<Button>("Go")->place({100, 100, 200, 80});
  button->on_press([&] { ++presses; });
  frame();
  tap({150, 150});
  EXPECT_EQ(presses, 1);
  tree.input().touch(0, {150, 150}, true);
  frame();
  EXPECT_TRUE(button->held_down());
  tree.input().touch(0, {150, 150}, false);
  frame();
  EXPECT_EQ(presses, 2);
  EXPECT_EQ(field->log, "");

  // Released outside, or taken away in mid-press: no press.
  tree.input().button({150, 150}, true);
  tree.input().motion({600, 600});
  frame();
  EXPECT_FALSE(button->held_down());
  tree.input().button({600, 600}, false);
  frame();
  tree.input().button({150, 150}, true);
  frame();
  tree.input().cancel_press();
  tree.input().button({150, 150}, false);
  frame();
  tree.input().touch(0, {150, 150}, true);
  frame();
  tree.input().cancel_all();  // the program loses the focus
  frame();
  EXPECT_FALSE(tree.input().pointer_down());
  EXPECT_EQ(presses, 2);
  button->disabled(true);
  tap({150, 150});
  EXPECT_EQ(presses, 2);
  EXPECT_EQ(field->log, "");  // a disabled button still covers the field
}

TEST_F(Input_, a_button_may_be_freed_by_what_it_does) {
  Column* page = root.add<Column>()->fill();
  int presses = 0;
  std::function<void()> build = [&] {
    page->clear();
    Button* button = page->add<Button>("Again")->least({0, 80});
    button->pressed.connect(*page, [&] {
      ++presses;
      build();
    });
    // Receivers behind the one that frees the button still hear, as long as they live.
    button->pressed.connect(root, [&] { presses += 10; });
    button->up.connect(*page, [&] {
      if (presses > 30) build();  // gone even before the press counts
    });
  };
  build();
  frame();
  for (int i = 0; i < 3; ++i) tap({20, 20}), frames(25);
  EXPECT_EQ(presses, 33);
  tap({20, 20});
  EXPECT_EQ(presses, 33);
}

TEST_F(Input_, filters_decide_how_far_a_press_reaches) {
  Field* field = root.add<Field>();
  std::string log;
  const auto hear = [&](Control* control, const char* name) {
    control->input.connect(*control, [&log, name](InputEvent& e) {
      if (e.left_pressed()) log += name;
    });
  };
  Plate* list = root.add<Plate>()->place({0, 0, 400, 400})->pointer(Pointer::PASS);
  Plate* row = list->add<Plate>()->place({0, 0, 400, 100})->pointer(Pointer::PASS);
  Plate* sign = row->add<Plate>()->place({0, 0, 50, 50})->pointer(Pointer::IGNORE);
  Plate* badge = row->add<Plate>()->place({350, -20, 100, 100});  // reaches beyond both parents
  hear(list, "l"), hear(row, "r"), hear(sign, "s"), hear(badge, "b");
  frame();
  tap({10, 10});
  EXPECT_EQ(log, "rl");
  EXPECT_EQ(field->log, "v^");
  log.clear(), field->log.clear();
  tap({430, 40});
  EXPECT_EQ(log, "b");
  EXPECT_EQ(field->log, "");
  list->clips(true);
  log.clear();
  tap({430, 40});
  EXPECT_EQ(log, "");
}

TEST_F(Input_, higher_layers_come_first_and_later_ones_within_a_number) {
  std::string log;
  const auto cover = [&](Element* parent, const char* name) {
    Plate* plate = parent->add<Plate>()->fill();
    plate->input.connect(*plate, [&log, name](InputEvent& e) {
      if (e.left_pressed()) log += name;
    });
  };
  Layer* form = root.add<Layer>(110);
  Layer* status = root.add<Layer>(110);
  Layer* dialog = root.add<Layer>(120);
  cover(form, "f"), cover(status, "s"), cover(dialog, "d"), cover(&root, "r");
  const auto look_and_tap = [this] {
    frames(30);  // else it is the second tap of a double tap
    tap({5, 5});
  };
  look_and_tap();
  dialog->visible(false);
  look_and_tap();
  form->visible(false);
  form->visible(true);
  look_and_tap();
  form->free();
  status->free();
  look_and_tap();
  EXPECT_EQ(log, "dsfr");
}

TEST_F(Input_, controls_on_a_zoomed_field_are_hit_where_they_are_drawn) {
  Element* field = root.add<Element>();
  Camera* camera = field->add<Camera>();
  camera->position({1000, 500});
  camera->set_zoom(2);
  int presses = 0;
  Element* building = field->add<Element>();
  building->position({1050, 520});
  building->add<Button>("Open")->place({0, 0, 40, 20})->on_press([&] { ++presses; });
  frame();
  // 50 and 20 field units from the middle of the view, twice as large.
  tap({360 + 110, 640 + 45});
  EXPECT_EQ(presses, 1);
  tap({360 + 95, 640 + 45});
  EXPECT_EQ(presses, 1);
}

TEST_F(Input_, the_early_pass_sees_everything_and_may_take_it) {
  class Hook : public Element {
   public:
    Hook() { early_input(true); }
    bool takes = false;
    int seen = 0;
    void on_early_input(InputEvent& event) override {
      ++seen;
      if (takes) event.consume();
    }
  };
  Hook* hook = root.add<Hook>();
  int presses = 0;
  Button* button = root.add<Button>("Go")->place({0, 0, 200, 80});
  button->on_press([&] { ++presses; });
  frame();
  tree.input().touch(0, {20, 20}, true);
  frame();
  EXPECT_EQ(hook->seen, 2);  // the finger, and its copy as pointer
  hook->takes = true;
  tree.input().touch(0, {20, 20}, false);
  frame();
  // The button lost the end of its press to the hook: it is up again, but not pressed.
  EXPECT_FALSE(button->held_down());
  EXPECT_EQ(presses, 0);
}

TEST_F(Input_, other_fingers_press_nothing_but_do_not_reach_through_controls) {
  Field* field = root.add<Field>();
  int presses = 0;
  root.add<Button>("Go")->place({0, 0, 200, 80})->on_press([&] { ++presses; });
  frame();
  Input& input = tree.input();
  input.touch(0, {500, 500}, true);
  input.touch(1, {20, 20}, true);
  input.drag(1, {30, 30});
  input.touch(1, {30, 30}, false);
  frame();
  EXPECT_EQ(presses, 0);
  EXPECT_EQ(field->log, "v");
  input.touch(0, {500, 500}, false);
  input.touch(7, {20, 20}, true);
  input.touch(7, {20, 20}, false);
  frame();
  EXPECT_EQ(presses, 1);
}

// One screen after the first tap of a double tap at {200, 200}, and what its second tap does.
TEST_F(Input_, the_second_tap_of_a_double_tap_misses_what_the_first_one_has_brought) {
  struct Case {
    const char* what;
    std::function<void(Control& page, Button& tapped)> then;
    bool hears;
  };
  int presses = 0;
  const Rect place{100, 150, 200, 100};
  const auto add = [&](Element& page, const char* caption) {
    page.add<Button>(caption)->place(place)->on_press(caption, [&](const auto&) { ++presses; });
  };
  const Case cases[] = {
      {"nothing", [](Control&, Button&) {}, true},
      {"another caption", [](Control&, Button& tapped) { tapped.text("9 / 10"); }, true},
      {"rebuilt", [&](Control& page, Button&) { page.clear(), add(page, "Buy"); }, true},
      {"rebuilt, means something else",
       [&](Control& page, Button&) { page.clear(), add(page, "Buy all"); }, false},
      {"an equal button over it", [&](Control& page, Button&) { add(page, "Buy"); }, false},
      {"covered beside the second tap",
       [](Control& page, Button&) { page.add<Plate>()->place({190, 190, 20, 20}); }, true},
      {"on its way out", [](Control& page, Button&) { page.reachable(false); }, false},
      {"on its way out in a layer",
       [](Control& page, Button& tapped) {
         Layer* layer = page.add<Layer>(7);
         layer->add(tapped.take_out());
         page.reachable(false);
       },
       false},
      {"moved away", [](Control&, Button& tapped) { tapped.place({100, 400, 200, 100}); }, false},
      {"the next one of its kind", [this](Control&, Button&) { tree.input().renew({200, 200}); },
       false},
      {"something else is the next one",
       [this](Control&, Button&) { tree.input().renew({500, 200}); }, true},
  };
  for (const bool finger : {false, true}) {
    for (const Case& one : cases) {
      SCOPED_TRACE(one.what);
      const auto press = [&](Vec2 at, bool down) {
        finger ? tree.input().touch(0, at, down) : tree.input().button(at, down);
      };
      const auto second_tap = [&] {
        presses = 0;
        press({230, 220}, true), frame();
        press({230, 220}, false), frame();
        return presses;
      };
      Control* behind = root.add<Plate>()->fill();
      add(*behind, "Behind");
      Control* page = root.add<Control>()->fill()->pointer(Pointer::IGNORE);
      add(*page, "Buy");
      frames(30);
      presses = 0;
      press({200, 200}, true), frame();
      press({200, 200}, false), frame();
      EXPECT_EQ(presses, 1);
      one.then(*page, *static_cast<Button*>(page->children()[0]));
      frames(5);
      EXPECT_EQ(second_tap(), one.hears ? 1 : 0);
      behind->free(), page->free();
      frames(30);
    }
  }
}

TEST_F(Input_, a_tap_that_belongs_to_the_last_one_is_nobody_s) {
  Field* field = root.add<Field>();
  Plate* card = root.add<Plate>()->fill();
  card->input.connect(*card, [card](InputEvent& event) {
    if (event.left_released()) card->visible(false);
  });
  int neighbour = 0;
  root.add<Button>("Key")->place({300, 0, 80, 80})->on_press([&] { ++neighbour; });
  frame();
  Input& input = tree.input();
  // Both taps in one frame, as when the program hangs.
  for (const bool down : {true, false, true, false}) input.button({200, 40}, down);
  frames(3);
  EXPECT_FALSE(card->visible());
  EXPECT_EQ(field->log, "");
  tap({340, 40});
  EXPECT_EQ(neighbour, 1);
  card->visible(true), frames(30);
  tap({200, 40});
  // A frame that hangs is no time to think; afterwards every tap is meant.
  frame(2);
  tap({200, 40});
  EXPECT_EQ(field->log, "");
  frames(25);
  tap({200, 40});
  EXPECT_EQ(field->log, "v^");
}

// Who closes a card moves the map behind it at once.
TEST_F(Input_, a_drag_that_follows_a_tap_is_heard_from_its_start) {
  Field* field = root.add<Field>();
  Plate* card = root.add<Plate>()->fill();
  card->input.connect(*card, [card](InputEvent& event) {
    if (event.left_released()) card->visible(false);
  });
  Input& input = tree.input();
  const auto press = [&](int finger, Vec2 at, bool down) {
    finger < 0 ? input.button(at, down) : input.touch(finger, at, down), frame();
  };
  const auto move = [&](int finger, Vec2 at) {
    finger < 0 ? input.motion(at) : input.drag(finger, at), frame();
  };
  for (const int finger : {-1, 0}) {
    SCOPED_TRACE(finger);
    card->visible(true), frames(30);
    tap({200, 200});
    field->log.clear();
    press(finger, {210, 200}, true);
    move(finger, {216, 200});
    EXPECT_EQ(field->log, "") << "it may still be a tap";
    move(finger, {210, 300});
    EXPECT_EQ(field->log, "v~");
    move(finger, {210, 320});
    press(finger, {210, 320}, false);
    EXPECT_EQ(field->log, "v~~^");
  }
  // Two fingers that spread there are heard both.
  card->visible(true), frames(30);
  tap({200, 200});
  field->log.clear();
  press(0, {190, 200}, true), press(1, {210, 200}, true);
  move(0, {100, 200}), move(1, {300, 200});
  EXPECT_EQ(field->log, "v~v~");
  EXPECT_EQ(input.fingers().size(), 2u);
  press(0, {100, 200}, false), press(1, {300, 200}, false);
  EXPECT_FALSE(input.pointer_down());
  // A button that the tap has brought is not pressed by it, however far it slips.
  int presses = 0;
  card->visible(true), frames(30);
  tap({200, 200});
  Button* brought = root.add<Button>("Buy")->place({100, 100, 300, 300});
  brought->on_press([&] { ++presses; });
  frame();
  press(0, {200, 200}, true), move(0, {240, 200}), press(0, {240, 200}, false);
  EXPECT_EQ(presses, 0);
  EXPECT_FALSE(brought->held_down());
}

TEST_F(Input_, a_stopped_tree_holds_no_pointer) {
  Field* field = root.add<Field>();
  frame();
  tree.input().touch(0, {50, 50}, true), frame();
  tree.paused(true);
  tree.input().touch(0, {50, 50}, false), frame();
  tree.input().button({400, 400}, true), frame();
  tree.paused(false);
  tree.input().button({400, 400}, false), frame();
  EXPECT_EQ(field->log, "vx");
}

TEST_F(Input_, exclusive_buttons_keep_exactly_one_on) {
  auto group = std::make_shared<ButtonGroup>();
  Row* row = root.add<Row>()->place({0, 0, 400, 50});
  std::string log;
  std::vector<ToggleButton*> buttons;
  for (int i = 0; i < 3; ++i) {
    ToggleButton* button = row->add<ToggleButton>()->group(group)->expand_x();
    button->toggled.connect(*button,
                            [&log, i](bool on) { log += (on ? "+" : "-") + std::to_string(i); });
    buttons.push_back(button);
  }
  buttons[0]->set_silently(true);
  frame();
  tap({200, 20});
  tap({200, 20});
  EXPECT_EQ(log, "-0+1");
  EXPECT_EQ(group->on(), buttons[1]);
}

TEST_F(Input_, what_lies_under_a_resting_mouse_follows_scrolling_and_rebuilding) {
  auto* area = root.add<ScrollArea>()->place({0, 0, 200, 100});
  auto* rows = area->add<Column>()->gap(0);
  for (int i = 0; i < 5; ++i) rows->add<Button>()->least({100, 50});
  tree.input().motion({50, 25});
  frames(2);
  EXPECT_EQ(tree.input().hovered(), rows->children()[0]);
  area->scroll_to({0, 100});
  frame();
  EXPECT_EQ(tree.input().hovered(), rows->children()[2]);
  rows->children()[0]->free();
  frame();
  EXPECT_EQ(tree.input().hovered(), rows->children()[2]) << "the one that moved up";
  tree.input().leave();
  frame();
  EXPECT_EQ(tree.input().hovered(), nullptr);
}

TEST_F(Input_, tooltips_show_for_a_resting_mouse_and_a_held_finger) {
  Tooltips* tips = root.add<Tooltips>();
  int presses = 0;
  Button* button = root.add<Button>("Heal")->place({0, 0, 200, 80})->tooltip("Heals the wounded");
  button->on_press([&] { ++presses; });
  frame();
  tree.input().motion({20, 20});
  frames(30);
  EXPECT_FALSE(tips->shown());
  frames(10);
  EXPECT_TRUE(tips->shown());
  tree.input().motion({500, 500});
  frame();
  EXPECT_FALSE(tips->shown());
  tree.input().touch(0, {20, 20}, true);
  frames(40);
  EXPECT_TRUE(tips->shown());
  tree.input().touch(0, {20, 20}, false);
  frames(2);
  EXPECT_FALSE(tips->shown());
  EXPECT_EQ(presses, 0);
}

TEST_F(Input_, text_fields_edit_characters) {
  TextField* name = root.add<TextField>("Жук")->place({0, 0, 300, 60})->greatest_length(6);
  std::string submitted;
  name->submitted.connect(*name, [&](const std::string& text) { submitted = text; });
  frame();
  tap({290, 30});
  EXPECT_TRUE(name->is_edited());
  Input& input = tree.input();
  input.type("и🎖\nxyz");
  input.key(Key::LEFT);
  input.key(Key::BACKSPACE);
  input.key(Key::ENTER);
  frame();
  EXPECT_EQ(submitted, "Жукиx");
  input.post({.type = Type::KEY, .key = Key::A, .pressed = true, .ctrl = true});
  input.post({.type = Type::KEY, .key = Key::X, .pressed = true, .ctrl = true});
  frame();
  EXPECT_EQ(name->text(), "");
  EXPECT_EQ(device().clipboard(), "Жукиx");
  input.post({.type = Type::KEY, .key = Key::V, .pressed = true, .ctrl = true});
  frame();
  EXPECT_EQ(name->text(), "Жукиx");
  EXPECT_EQ(name->caret(), 5);
  // A press on a button leaves the keys with the field, one on the ground takes them away.
  root.add<Button>("Send")->place({0, 100, 100, 50});
  frame();
  tap({50, 120});
  EXPECT_TRUE(name->is_edited());
  tap({50, 700});
  EXPECT_FALSE(name->is_edited());
  name->take_focus();
  int ended = 0;
  name->editing_ended.connect(root, [&] { ++ended; });
  name->free();
  EXPECT_EQ(ended, 1);
  EXPECT_EQ(tree.input().focus(), nullptr);
  input.type("lost");
  frame();
}

TEST_F(Input_, the_tab_key_goes_round_the_fields_of_a_form) {
  root.add<TextField>("behind");
  Layer* form = root.add<Layer>(110);
  TextField* name = form->add<TextField>("Anna");
  form->add<TextField>()->visible(false);
  TextField* password = form->add<Column>()->add<TextField>("secret")->masked(true);
  name->take_focus();
  tree.input().key(Key::TAB);
  frame();
  EXPECT_TRUE(password->has_focus());
  EXPECT_EQ(password->selected_text(), "secret");
  tree.input().key(Key::TAB);
  frame();
  EXPECT_TRUE(name->has_focus());
  tree.input().post({.type = Type::KEY, .key = Key::TAB, .pressed = true, .shift = true});
  frame();
  EXPECT_TRUE(password->has_focus());
}

TEST_F(Input_, what_is_hidden_hears_neither_keys_nor_the_end_of_a_press) {
  auto* form = root.add<Column>();
  auto* name = form->add<TextField>("Anna");
  int pressed = 0;
  form->add<Button>("Send")->on_press([&] { ++pressed; })->least({100, 50});
  frame();
  name->take_focus();
  const Vec2 send = form->children()[1]->as<Control>()->view_rect().centre();
  tree.input().button(send, true);
  frame();
  form->visible(false);
  EXPECT_EQ(tree.input().focus(), nullptr);
  tree.input().button(send, false);
  tree.input().type("lost");
  tree.input().key(Key::TAB);
  frame();
  EXPECT_EQ(name->text(), "Anna");
  EXPECT_EQ(pressed, 0);
}

}  // namespace
}  // namespace kelbrin
