// What the styling rules do to controls by their place and look.
#include "kit/ui_rules.h"

#include "engine/headless.h"
#include "engine/text_field.h"
#include "kit/dev_mode.h"
#include "kit/services.h"
#include "kit/ui_kit.h"

namespace kelbrin {
namespace {

class Rules : public Headless {
 protected:
  void SetUp() override { ASSERT_TRUE(start_kit(tree)); }
  Panel* window(const char* look) { return root.add<Panel>()->look(look)->place({0, 0, 700, 900}); }
  static Element* glass(const Element* plate) { return plate->child(GlassBacking::NAME); }
  static bool draws_ground(const Control* plate) {
    const Box& box = *plate->look_box("panel");
    return typeid(box) != typeid(Box);
  }
};

TEST_F(Rules, buttons_in_windows_are_large_enough_to_touch) {
  struct Case {
    const char* window;
    Vec2 asked, got;
  };
  for (const Case& c :
       {Case{"ModalPanel", {40, 40}, {48, 48}}, Case{"ModalPanel", {40, 30}, {40, 48}},
        Case{"OverlayPage", {0, 20}, {0, 48}}, Case{"HudCell", {40, 40}, {40, 40}}}) {
    Button* button = window(c.window)->add<Button>("1")->least(c.asked);
    frame();
    EXPECT_EQ(button->own_least(), c.got) << c.window;
  }
  TextField* early = root.add(std::make_unique<TextField>());
  TextField* late = root.add<TextField>()->least({0, 20});
  frame();
  EXPECT_EQ(early->own_least().y, 60);
  EXPECT_EQ(late->own_least().y, 20);
}

TEST_F(Rules, plates_on_pages_get_one_glass_and_inner_ones_lose_their_ground) {
  Column* page = window("OverlayPage")->add<Column>();
  Panel* card = page->add<Panel>()->look("CardPanel")->least({0, 50});
  card->add<Label>("1");
  Panel* outer = page->add<Panel>()->look("Card");
  Panel* inner = outer->add<Panel>()->look("CardPanel");
  const Edges padding = inner->look_box("panel")->margin;
  Panel* modal_card = window("ModalPanel")->add<Panel>()->look("CardPanel");
  Panel* deep = modal_card->add<Panel>()->look("CardPanel");
  frame();
  ASSERT_TRUE(glass(card));
  EXPECT_EQ(glass(card)->index(), 0);
  EXPECT_EQ(static_cast<Control*>(glass(card))->rect(),
            (Rect{1, 1, card->size().x - 2, card->size().y - 2}));
  EXPECT_TRUE(draws_ground(card));
  EXPECT_FALSE(glass(inner));
  EXPECT_FALSE(draws_ground(inner));
  EXPECT_EQ(inner->look_box("panel")->margin, padding);
  EXPECT_FALSE(glass(modal_card));
  EXPECT_TRUE(draws_ground(modal_card));
  EXPECT_FALSE(draws_ground(deep));
}

TEST_F(Rules, glass_follows_the_look_of_a_button) {
  Button* choice = window("OverlayPage")->add<Button>("1")->look("Card");
  frame();
  ASSERT_TRUE(glass(choice));
  choice->look("ButtonDark");
  EXPECT_FALSE(glass(choice)->visible());
  choice->look("CardOn");
  EXPECT_TRUE(glass(choice)->visible());
  EXPECT_EQ(choice->child_count(), 1u);
}

TEST_F(Rules, only_loose_texts_of_a_page_become_notes) {
  Panel* window = this->window("OverlayPage");
  Column* page = window->add<Column>();
  Label* loose = page->add(UiKit::label("a"));
  Label* outlined = page->add(UiKit::label("b"))->outline(2, {});
  Label* in_card = UiKit::card(page)->add(UiKit::label("c"));
  Label* in_bar = page->add<ProgressBar>()->add(UiKit::label("d"));
  Label* titled = page->add<Label>("e")->look("SectionTitle");
  Label* in_modal = this->window("ModalPanel")->add(UiKit::label("f"));
  frame();
  EXPECT_EQ(loose->look(), "PageNote");
  EXPECT_TRUE(glass(loose));
  for (Label* other : {outlined, in_card, in_bar, in_modal}) EXPECT_EQ(other->look(), "");
  EXPECT_EQ(titled->look(), "SectionTitle");
}

TEST_F(Rules, a_pages_scroll_area_reaches_the_edges_that_are_free) {
  struct Case {
    bool title, button, button_visible;
    int top, bottom;
  };
  for (const Case& c : {Case{false, false, false, 0, -44}, Case{true, false, false, -24, -44},
                        Case{true, true, true, -24, 0}, Case{true, true, false, -24, -44}}) {
    Panel* window = this->window("OverlayPage");
    Column* page =
        window->add<Container>()->name("OverlayContent")->add<Column>()->look("UiColumn");
    if (c.title) page->add<Plate>()->least({0, 40});
    Margins* edge = page->add<Margins>()->look("PageScrollEdge")->expand_y();
    ScrollArea* area = edge->add<ScrollArea>();
    Plate* content = area->add<Plate>()->least({10, 3000});
    if (c.button) page->add<Button>("1")->visible(c.button_visible);
    frame();
    EXPECT_EQ(edge->margins().top, c.top);
    EXPECT_EQ(edge->margins().bottom, c.bottom);
    // The bar runs along the window's edge, the content stays inside the padding.
    EXPECT_EQ(area->y_bar().view_rect().right(), window->view_rect().right());
    EXPECT_EQ(content->view_rect().right(), window->view_rect().right() - 44);
    EXPECT_EQ(content->view_rect().y, page->view_rect().y + (c.title ? 40 + 24 : 0));
    window->free();
  }
}

}  // namespace
}  // namespace kelbrin
