// The body of a page: scroll places, refreshing, and where its parts lie in the window.
#include "kit/page_body.h"

#include "core/command_line.h"
#include "engine/text_field.h"
#include "kit/timer_bar.h"
#include "kit_app.h"
#include "screen_keyboard.h"

namespace kelbrin {
namespace {

// Tests a page body that is built by a filler, a function run by open() and again by a refresh or
// a change of shape. The tests open a body in a window, change the view, the data or the input,
// run frames and then compare scroll offsets, rectangles in view units or the number of fillings.
class PageBodyTest : public KitApp {
 protected:
  // The filler reaches the page through this->body, which is set when add() returns; that is early
  // enough because the filler first runs in body->open(). Twenty rows are more than the view
  // holds, so there is something to scroll.
  void open(int width, int height) {
    app->resize(width * 2, height * 2);
    Panel* window = root().add<Panel>()->look("OverlayPage")->fill();
    body = window->add<PageBody>([this] {
      body->side()->add<Spacer>(Vec2{0, 200});
      for (int i = 0; i < 20; ++i) body->column()->add(UiKit::button("Row", UiKit::DARK));
      body->decide("Go", UiKit::GREEN)->name("Go");
    });
    body->open("hub");
    frames();
  }
  PageBody* body = nullptr;
};

TEST_F(PageBodyTest, every_view_keeps_its_scroll_place) {
  open(720, 1280);
  body->area()->scroll_to({0, 500});
  frames();
  body->refresh();
  frames();
  EXPECT_EQ(body->area()->offset().y, 500);

  // A view opened for the first time starts at the top. back_to() returns to the hub and restores
  // 500; the second call has nothing to go back to and says false.
  body->open("letter");
  frames();
  EXPECT_EQ(body->area()->offset().y, 0);
  EXPECT_TRUE(body->back_to("hub"));
  frames();
  EXPECT_EQ(body->area()->offset().y, 500);
  EXPECT_FALSE(body->back_to("hub"));
}

TEST_F(PageBodyTest, rows_stand_still_when_something_new_comes_above_them) {
  open(720, 1280);
  std::vector<int> letters;
  for (int i = 0; i < 40; ++i) letters.push_back(i);
  body = static_cast<Panel*>(body->parent())->add<PageBody>([&] {
    // The kit's rules give it a plate, and so more height, only when it has been added.
    body->side()->add(UiKit::label("Letters", 22, UiKit::DIM, true));
    for (const int letter : letters) {
      body->column()
          ->add(UiKit::button(std::to_string(letter), UiKit::DARK))
          ->name("Letter" + std::to_string(letter))
          ->on_press(letter, [](int) {});
    }
  });
  body->open();
  frames();
  // Looks the button up by name on each call, because a filling makes the rows anew.
  const auto place = [this](const char* name) { return body->find<Button>(name)->view_rect().y; };
  body->area()->scroll_to({0, 900});
  frames();
  const double before = place("Letter20");
  // Three rows come in above, so the offset has to grow by their height for Letter20 to stay where
  // it was; taking one out has to shrink it again.
  letters.insert(letters.begin(), {101, 102, 103});
  body->refresh();
  frames();
  EXPECT_NEAR(place("Letter20"), before, 0.5);
  letters.erase(letters.begin());
  body->refresh();
  frames();
  EXPECT_NEAR(place("Letter20"), before, 0.5);
  body->area()->scroll_to({});
  frames();
  const double top = place("Letter102");
  letters.insert(letters.begin(), 104);
  body->refresh();
  frames();
  EXPECT_EQ(place("Letter104"), top) << "at the top the newest is seen";
}

TEST_F(PageBodyTest, the_wheel_turns_the_list_also_over_tabs_and_buttons) {
  open(720, 1280);
  const Button* tab = body->head()->add(UiKit::button("Tab", UiKit::DARK));
  frames();
  // The tab lies in the head and Go in the foot, both outside the scrolled area, yet a turn over
  // either must move the list.
  for (const Button* over : {tab, static_cast<const Button*>(body->find<Button>("Go"))}) {
    const double before = body->area()->offset().y;
    root().tree()->input().wheel(over->view_rect().centre(), -2);
    frames();
    EXPECT_GT(body->area()->offset().y, before);
  }
}

// Pages build themselves for the view as it is held.
TEST_F(PageBodyTest, is_filled_again_when_the_view_takes_another_shape) {
  int fillings = 0;
  Panel* window = root().add<Panel>()->look("OverlayPage")->fill();
  body = window->add<PageBody>([&] { ++fillings; });
  body->open();
  frames();
  EXPECT_EQ(fillings, 1);
  // The second number is the sum of fillings so far. A taller view and the step from 720 to 900
  // keep the shape; 960 brings the second column.
  constexpr std::pair<Vec2, int> STEPS[] = {
      {{720, 1560}, 1}, {{720, 720}, 2}, {{900, 720}, 2}, {{960, 720}, 3}, {{1280, 720}, 4}};
  for (const auto& [view, expected] : STEPS) {
    app->resize(int(2 * view.x), int(2 * view.y));
    frames();
    EXPECT_EQ(fillings, expected) << view.x << " x " << view.y;
  }
}

TEST_F(PageBodyTest, elements_that_move_by_themselves_outlive_a_filling) {
  std::string tank = "heavy";
  Panel* window = root().add<Panel>()->look("OverlayPage")->fill();
  body = window->add<PageBody>([&] {
    // The key is read at each filling. While it stays heavy the same element is put back; with
    // laser a new one is made and the old one is gone, which the Weak pointer shows.
    body->keep(tank, body->side(), [] { return std::make_unique<Spacer>(); })->name("Model");
  });
  body->open();
  const Weak<Element> heavy(body->find("Model"));
  body->refresh();
  frames();
  EXPECT_EQ(body->find("Model"), heavy.get());
  tank = "laser";
  body->refresh();
  frames();
  EXPECT_TRUE(body->find("Model"));
  EXPECT_FALSE(heavy);
}

TEST_F(PageBodyTest, scrolls_from_edge_to_edge_with_the_foot_below) {
  open(720, 1280);
  const Rect area = body->area()->view_rect(), column = body->column()->view_rect(),
             foot = body->find<Button>("Go")->view_rect();
  EXPECT_EQ(area.x, 0);
  EXPECT_EQ(area.right(), 720);
  EXPECT_EQ(column.x, UiKit::PAD);
  EXPECT_EQ(column.right(), 720 - UiKit::PAD);
  EXPECT_GE(foot.y, area.bottom());
  EXPECT_LT(body->side()->view_rect().bottom(), column.y);
}

TEST_F(PageBodyTest, keyboard_lifts_the_foot_while_a_field_is_edited) {
  const ScreenKeyboard phone(2560, 1000);
  open(720, 1280);
  auto* field = body->column()->add<TextField>();
  const double foot = body->find<Button>("Go")->view_rect().y;
  field->take_focus();
  frames(4);
  // The keyboard takes 1000 of 2560 pixels, and at two pixels to a unit that lifts the foot by
  // 500.
  EXPECT_EQ(body->find<Button>("Go")->view_rect().y, foot - 500);
  EXPECT_TRUE(body->area()->view_rect().encloses(field->view_rect()));
  field->drop_focus();
  frames(4);
  EXPECT_EQ(body->find<Button>("Go")->view_rect().y, foot);
}

TEST_F(PageBodyTest, wide_desktops_stretch_no_rows) {
  open(1600, 720);
  // Both columns together take DESK_WIDTH, and the spare width is shared evenly by the two edges.
  EXPECT_EQ(body->side()->view_rect().x, (1600 - PageBody::DESK_WIDTH) / 2);
  EXPECT_EQ(body->column()->view_rect().right(), (1600 + PageBody::DESK_WIDTH) / 2);
}

TEST_F(PageBodyTest, wide_pages_have_two_columns_that_a_thumb_scrolls_on_either_side) {
  set_command_line(CommandLine({"--touch"}));
  open(1560, 720);
  const Rect side = body->side()->view_rect(), column = body->column()->view_rect();
  EXPECT_EQ(side.x, 44);
  EXPECT_EQ(side.y, column.y);
  EXPECT_EQ(column.x, side.right() + 16);
  EXPECT_EQ(column.right(), 1560 - 44);

  // The side has nothing to scroll, so the rest moves.
  app->tree().input().touch(0, {10, 500}, true);
  frames(1);
  // The finger goes from 500 to 220 in steps of 20, 280 in all; asking for 150 leaves room for a
  // part of the way that does not scroll.
  for (double y = 480; y > 200; y -= 20) {
    app->tree().input().drag(0, {10, y});
    frames(1);
  }
  EXPECT_GT(body->area()->offset().y, 150);
  // The command line is shared by the whole program, so --touch must not stay for the next test.
  set_command_line({});
}

// Over a broken link nobody tells that a job is done.
TEST_F(PageBodyTest, a_job_that_ends_fills_the_page_once) {
  open(720, 1280);
  int fills = 0;
  double left = 0.5;
  body = static_cast<Panel*>(body->parent())->add<PageBody>([&] {
    ++fills;
    body->column()->add<TimerBar>(10, [&left] { return left; });
  });
  body->open();
  frames();
  const int before = fills;
  left = 0;
  // For two seconds the bar built by the new filling also reads 0, and that must not fill the page
  // again.
  frames(120);
  EXPECT_EQ(fills, before + 1);
}

TEST_F(PageBodyTest, a_tablet_has_room_for_two_columns_above_a_common_foot) {
  open(960, 720);
  const auto rect = [](const Control* one) { return one->view_rect(); };
  // 24 + 376 + 16 + 520 + 24 = 960: the margins, the side, the gap and the list.
  EXPECT_EQ(rect(body->side()).w, 376);
  EXPECT_EQ(rect(body->column()).w, 520);
  EXPECT_EQ(rect(body->find<Button>("Go")).w, 520) << "a button alone is as wide as the list";

  auto* numbers = body->foot()->add<Spacer>(Vec2{300, 50});
  frames();
  const Rect go = rect(body->find<Button>("Go"));
  EXPECT_EQ(rect(numbers).x, 24);
  // With something else in the foot the button shrinks from 520 to 200 and stands at the right
  // end.
  EXPECT_EQ(go.w, 200);
  EXPECT_EQ(go.right(), 960 - 24);
  EXPECT_LT(rect(numbers).y, go.bottom());

  app->resize(2 * 900, 2 * 720);
  frames();
  EXPECT_EQ(rect(body->column()).w, 900 - 2 * 24);
  EXPECT_LT(rect(body->side()).bottom(), rect(body->column()).y);
}

}  // namespace
}  // namespace kelbrin
