// Outside taps, the back action and the cover of the field; what the device takes of the view.
#include "core/command_line.h"
#include "engine/button.h"
#include "engine/device.h"
#include "engine/headless.h"
#include "engine/layer.h"
#include "kit/keyboard_chain.h"
#include "kit/platform_variant.h"
#include "kit/popups.h"
#include "kit/safe_insets.h"

namespace kelbrin {
namespace {

// Tests what closes a popup and what covers the field, then what the device takes of the view.
// popup() gives a control an outside-tap rule and a back action that both call close(), so a test
// can tap or go back and see which popup went. The device tests put a fake phone in place of the
// device and read its log of keyboard calls. The last test picks a variant from flags and command
// line words.
class PopupTest : public Headless {
 protected:
  // A popup that counts how often it was closed.
  struct Popup : Control {
    int closed = 0;
    // Hides without freeing, so a popup can be shown again with its rules still attached.
    void close() { ++closed, visible(false); }
  };
  Popup* popup(const Rect& rect) {
    auto* made = root.add<Popup>()->place(rect);
    TapOutside::attach(made, [made] { made->close(); });
    UiBack::add(made, [made] { made->close(); });
    return made;
  }
  static constexpr Vec2 FREE{600, 600};
};

TEST_F(PopupTest, outside_tap_closes_only_the_popup_shown_last) {
  Popup* a = popup({0, 0, 100, 100});
  Popup* b = popup({200, 0, 100, 100});
  frame();
  tap(FREE);
  EXPECT_FALSE(b->visible());
  EXPECT_TRUE(a->visible());
  b->visible(true);
  a->visible(false);
  a->visible(true);  // now the newest
  tap(FREE);
  EXPECT_FALSE(a->visible());
  EXPECT_TRUE(b->visible());
}

TEST_F(PopupTest, outside_tap_needs_a_tap_that_begins_and_ends_outside) {
  Popup* a = popup({0, 0, 100, 100});
  frame();
  // In turn: the finger moves 30, too far for a tap; it starts inside; it ends inside; it moves
  // 24, which still counts. The closing case stands last because nothing shows the popup again.
  const struct {
    Vec2 from, to;
    bool closes;
  } CASES[] = {{FREE, FREE + Vec2{30, 0}, false},
               {{90, 90}, {110, 90}, false},
               {{110, 90}, {90, 90}, false},
               {FREE, FREE + Vec2{0, 24}, true}};
  for (const auto& one : CASES) {
    drag(one.from, one.to);
    EXPECT_EQ(!a->visible(), one.closes) << one.from.x << " → " << one.to.x;
  }
  tap(FREE);
  EXPECT_EQ(a->closed, 1) << "a hidden popup ignores taps";
}

TEST_F(PopupTest, outside_tap_reaches_what_lies_below_and_spares_kept_controls) {
  auto* button = root.add<Button>()->place({300, 300, 100, 100});
  // Moved by 50 and doubled, the popup covers 50 to 250 across and 0 to 200 down. The tap at (240,
  // 190) is (95, 95) in its own units, so inside.
  auto* layer = root.add<Layer>(5)->position({50, 0})->scale(2);
  auto* a = layer->add<Popup>()->place({0, 0, 100, 100});
  int pressed = 0;
  button->on_press([&] { ++pressed; });
  TapOutside* rule = TapOutside::attach(a, [a] { a->close(); }, {button});
  frame();
  tap({350, 350});
  EXPECT_EQ(pressed, 1);
  EXPECT_TRUE(a->visible());
  tap({240, 190});  // inside only by the layer's own transform
  EXPECT_TRUE(a->visible());

  // The old rule, which spared the button, goes first. The new one keeps no control, so the same
  // tap now presses the button and closes the popup.
  rule->free();
  TapOutside::attach(a, [a] { a->close(); });
  tap({350, 350});
  EXPECT_EQ(pressed, 2);
  EXPECT_FALSE(a->visible());
}

TEST_F(PopupTest, back_closes_the_topmost_thing_once_a_frame) {
  Popup* a = popup({0, 0, 100, 100});
  auto* page = root.add<Control>();
  auto* b = page->add<Popup>();
  UiBack::add(b, [b] { b->close(); });
  Popup* c = popup({0, 0, 100, 100});
  frame();
  EXPECT_EQ(UiBack::depth(), 3);

  // One frame closes one popup at most: c goes, and the second call repeats the answer without
  // touching b.
  EXPECT_TRUE(UiBack::back());
  EXPECT_TRUE(UiBack::back()) << "the same answer in the same frame";
  EXPECT_FALSE(c->visible());
  EXPECT_TRUE(b->visible());

  page->visible(false);  // hides b, which keeps its place
  frame();
  EXPECT_TRUE(UiBack::back());
  EXPECT_FALSE(a->visible());
  frame();
  EXPECT_FALSE(UiBack::back());
  EXPECT_EQ(UiBack::depth(), 0);

  a->visible(true);
  page->visible(true);
  c->visible(true);
  c->free();
  frame();
  EXPECT_TRUE(UiBack::back());
  EXPECT_FALSE(a->visible()) << "shown after b got its place";
}

TEST_F(PopupTest, what_is_shown_later_below_another_layer_is_not_on_top) {
  auto* above = root.add<Layer>(5)->add<Popup>()->place({0, 0, 100, 100});
  UiBack::add(above, [above] { above->close(); });
  TapOutside::attach(above, [above] { above->close(); });
  Popup* below = popup({0, 0, 100, 100});
  frame();
  // The argument is the lowest layer that may answer, and the popup lies on 5.
  EXPECT_FALSE(UiBack::back(6)) << "nothing lies that high";
  frame();
  EXPECT_TRUE(UiBack::back());
  EXPECT_FALSE(above->visible());
  EXPECT_TRUE(below->visible());
  above->visible(true);
  frame();
  tap(FREE);
  EXPECT_FALSE(above->visible());
  EXPECT_TRUE(below->visible());
}

TEST_F(PopupTest, cover_counts_only_while_it_is_seen) {
  auto* panel = root.add<Layer>(3)->add<Control>();
  panel->place({100, 100, 100, 100});
  UiCover::add(panel);
  frame();
  EXPECT_TRUE(UiCover::at({150, 150}));
  EXPECT_FALSE(UiCover::at({50, 150}));
  // No frame runs before the next question, so visibility has to be read at the moment of the
  // call.
  panel->visible(false);
  EXPECT_FALSE(UiCover::at({150, 150}));
}

TEST_F(PopupTest, only_a_page_lies_over_the_whole_view_also_while_it_slides) {
  const Vec2 view = tree.view_size();
  auto* layer = root.add<Layer>(3);
  UiCover::add(layer->add<Control>()->place({0, 40, view.x, view.y - 40}));
  frame();
  EXPECT_TRUE(UiCover::at(view / 2));
  EXPECT_FALSE(UiCover::everywhere()) << "a large bar";
  // This one has the full size of the view and is only shifted by 28, so it counts; the bar before
  // it is 40 too short.
  Control* page = layer->add<Control>()->place({0, 28, view.x, view.y});
  UiCover::add(page);
  EXPECT_TRUE(UiCover::everywhere());
  page->visible(false);
  EXPECT_FALSE(UiCover::everywhere());
}

// ── Device ──────────────────────────────────────────────────────────────────────────────────────

struct Phone : Device {
  Rect window() const override { return whole; }
  Rect safe_area() const override { return safe; }
  bool has_screen_keyboard() const override { return true; }
  void show_keyboard(const KeyboardRequest& request) override {
    // The log gets p or t for a shown keyboard, - for a hidden one and = with the text for a
    // renewed one.
    calls += request.kind == KeyboardKind::PASSWORD ? 'p' : 't';
  }
  void hide_keyboard() override { calls += '-'; }
  void renew_edited(const KeyboardRequest& request) override { calls += "=" + request.text; }
  double keyboard_height() const override { return 600; }

  Rect whole{0, 0, 1080, 1920}, safe{90, 60, 990, 1800};
  std::string calls;
};

class DeviceTest : public Headless {
 protected:
  // The phone is a member and ends with the fixture, so TearDown has to put the earlier device
  // back. The command line is cleared there too, as one test sets it.
  void SetUp() override { before = replace_device(&phone); }
  void TearDown() override {
    replace_device(before);
    set_command_line({});
  }
  Phone phone;
  Device* before = nullptr;
};

TEST_F(DeviceTest, safe_insets_in_view_units) {
  tree.view({720, 1280}, 1.5);
  // Left 90 / 1.5 = 60, top 60 / 1.5 = 40, right 1080 - (90 + 990) = 0, bottom (1920 - 1860) / 1.5
  // = 40.
  EXPECT_EQ(SafeInsets::margins(), (Edges{60, 40, 0, 40}));
  EXPECT_EQ(SafeInsets::margins(nullptr), Edges{});
  EXPECT_EQ(UiKit::keyboard_height(1280), 400);
  // This window lies wholly within the safe area, so nothing is taken from it.
  phone.whole = {200, 200, 100, 100};
  EXPECT_EQ(SafeInsets::margins(), Edges{});
  // The notch is given in view units: 40 stays 40 at a scale of 1.5.
  set_command_line(CommandLine({"--notch=40"}));
  EXPECT_EQ(SafeInsets::margins(), (Edges{0, 40, 0, 0}));
}

TEST_F(DeviceTest, keyboard_stays_up_from_field_to_field) {
  auto* name = root.add<TextField>()->place({0, 0, 300, 60});
  auto* password = root.add<TextField>()->masked(true)->place({0, 100, 300, 60});
  Element* form = root.add<Element>();
  KeyboardChain::attach(form, {name, password});
  frame();
  name->take_focus();
  frame();
  EXPECT_EQ(phone.calls, "tt");  // twice where the kind changes
  password->take_focus();
  frame();
  // No - comes between the fields, so the keyboard does not go down when the focus passes from one
  // to the other.
  EXPECT_EQ(phone.calls, "ttpp");
  tap({50, 130});  // the player had put it away
  EXPECT_EQ(phone.calls, "ttppp");
  password->drop_focus();
  frame();
  EXPECT_EQ(phone.calls, "ttppp-");
  name->take_focus();
  // Freeing the form hides the keyboard at once, with no frame in between.
  form->free();
  EXPECT_EQ(phone.calls, "ttppp-tt-");
}

TEST_F(DeviceTest, keyboard_hears_of_the_games_own_changes) {
  auto* say = root.add<TextField>()->place({0, 0, 300, 60});
  say->text("hello");
  frame();
  say->take_focus();
  // Typing by the field itself makes no call, while a text set from outside during editing does;
  // the empty text leaves a bare =.
  say->insert("!");  // its own work
  say->text("");     // sent
  EXPECT_EQ(phone.calls, "t=");
  tap({50, 30});  // the player had put it away
  EXPECT_EQ(phone.calls, "t=t");
}

TEST(PlatformVariantTest, variant_by_device_and_switches) {
  const auto pick = [](bool desktop, std::vector<std::string> words) {
    return PlatformVariant::pick(false, false, desktop, CommandLine(words));
  };
  EXPECT_EQ(pick(true, {}), "pc");
  EXPECT_EQ(pick(false, {}), "mobile");
  EXPECT_EQ(pick(false, {"--desk"}), "pc");
  // --touch wins over --desk, and --shot gives mobile even on a desktop.
  EXPECT_EQ(pick(true, {"--desk", "--touch"}), "mobile");
  EXPECT_EQ(pick(true, {"--shot=duel"}), "mobile");
  EXPECT_EQ(PlatformVariant::pick(true, true, false, {}), "pc");
}

}  // namespace
}  // namespace kelbrin
