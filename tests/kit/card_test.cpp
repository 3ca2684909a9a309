// The modal card: ways out, heights, and what each showing begins with.
#include "engine/device.h"
#include "engine/layer.h"
#include "kit/lists.h"
#include "kit/modal_card.h"
#include "kit/popups.h"
#include "kit/ui_kit.h"
#include "kit_app.h"

namespace kelbrin {
namespace {

class CardTest : public KitApp {
 protected:
  void SetUp() override {
    KitApp::SetUp();
    // In a corner of a scrolled page: the card covers the view all the same.
    host = root().add<ScrollArea>()->place({500, 900, 100, 100})->add<Column>();
    card = host->add<ModalCard>();
    card->confirmed.connect(*card, [this](const std::string& id) { told += "yes " + id + ", "; });
    card->closed.connect(*card, [this] { told += "closed, "; });
  }
  void tap(Vec2 at) {
    Input& input = app->tree().input();
    for (bool down : {true, false}) {
      input.touch(0, at, down);
      frames(1);
    }
  }
  void press(std::string_view name) {
    frames(SEEN);
    tap(card->find<Control>(name)->view_rect().centre());
  }
  double height() {
    frames();
    return card->find<Control>("CardPanel")->size().y;
  }
  static constexpr int SEEN = 30;  // after so many frames a card is answered
  Column* host;
  ModalCard* card;
  std::string told;
};

// A hint opens by itself, and the next one when it closes: a finger on its way answers neither.
TEST_F(CardTest, card_is_seen_before_it_is_answered) {
  const auto show = [this] { card->show_card({.title = "Hint", .body = "Something to read"}); };
  const auto tap_all = [this] {
    told.clear();
    const Vec2 button = card->find<Control>("CardAction")->view_rect().centre();
    for (const Vec2 at : {button, Vec2{5, 5}}) tap(at);
    return told;
  };
  show();
  frames();
  EXPECT_EQ(tap_all(), "");
  bool next = true;
  card->closed.connect(*card, [&] {
    if (std::exchange(next, false)) show();
  });
  press("CardAction");
  EXPECT_EQ(tap_all(), "");
  EXPECT_TRUE(card->is_open());
  press("CardAction");
  EXPECT_FALSE(card->is_open());
}

// The game may take it back while a finger is on its way across the view.
TEST_F(CardTest, what_a_card_uncovers_by_itself_hears_nothing_meant_for_it) {
  int heard = 0;
  Button* below = root().add<Button>("Below")->place({0, 0, 720, 1280});
  below->pressed.connect(*below, [&heard] { ++heard; });
  for (const bool by_itself : {true, false}) {
    card->show_card({.title = "Leave?", .action = "Leave"});
    frames(SEEN);
    const Vec2 action = card->find<Control>("CardAction")->view_rect().centre();
    by_itself ? card->close() : void(UiBack::back());
    frames(SEEN);
    heard = 0;
    tap(action);
    EXPECT_EQ(heard, by_itself ? 0 : 1);
    tap({20, 20});
    EXPECT_EQ(heard, by_itself ? 1 : 2) << "beside its buttons nothing was meant";
    tap(action);
    EXPECT_EQ(heard, by_itself ? 2 : 3) << "whoever goes on has seen what is there";
  }
}

TEST_F(CardTest, card_has_five_ways_out_and_one_answer) {
  const auto data = ModalCard::confirm_card("ban", "Ban?", "For a day", "Ban");
  const auto outcome = [&](const std::function<void()>& act) {
    told.clear();
    card->show_card(data);
    frames(SEEN);
    EXPECT_TRUE(UiCover::at({10, 10}));
    EXPECT_EQ(UiBack::depth(), 1);
    act();
    frames();
    EXPECT_FALSE(card->is_open());
    EXPECT_EQ(UiBack::depth(), 0);
    return told;
  };
  EXPECT_EQ(outcome([&] { press("CardAction"); }), "yes ban, closed, ");
  EXPECT_EQ(outcome([&] { press("CardCancel"); }), "closed, ");
  EXPECT_EQ(outcome([&] { press("CardClose"); }), "closed, ");
  EXPECT_EQ(outcome([&] { UiBack::back(); }), "closed, ");
  EXPECT_EQ(outcome([&] { tap({20, 20}); }), "closed, ");
  card->close();
  EXPECT_EQ(told, "closed, ");
}

TEST_F(CardTest, card_is_as_high_as_its_content_and_no_higher_than_the_view) {
  card->show_card({.tile = false, .body = "Short"});
  const double low = height();
  card->show_card({.tile = false, .body = std::string(120, 'x')});
  EXPECT_GT(height(), low);
  card->show_card({.body = "Short"});
  EXPECT_GT(height(), low + 200) << "a tile needs air";

  card->show_card({.tile = false, .slot = true});
  for (int i = 0; i < 40; ++i) card->slot()->add(UiKit::button("Choice"));
  for (const auto& [width, view_height] : {std::pair(720, 1280), {1280, 720}}) {
    app->resize(width, view_height);
    EXPECT_EQ(height(), view_height - 48);
    const Rect action = card->find<Control>("CardAction")->view_rect();
    EXPECT_LT(action.bottom(), view_height - 48) << "the buttons stay in view";
  }
  card->show_card({.tile = false, .slot = true});
  EXPECT_EQ(card->slot()->child_count(), 0u);
}

TEST_F(CardTest, card_field_takes_keys_and_enter) {
  card->show_card({.id = "name", .tile = false, .input = "Old", .input_max = 8});
  EXPECT_TRUE(card->find<TextField>("CardInput")->is_edited());
  Input& input = app->tree().input();
  input.type("New name");
  input.type("s that are too long");
  frames(1);
  EXPECT_EQ(card->input_text(), "New name");
  card->set_action_enabled(false);
  input.key(Key::ENTER);
  frames(1);
  EXPECT_TRUE(card->is_open());
  card->set_action_enabled(true);
  input.key(Key::ENTER);
  frames(1);
  EXPECT_EQ(told, "yes name, closed, ");
  EXPECT_EQ(input.focus(), nullptr);
}

TEST_F(CardTest, card_keeps_above_the_keyboard) {
  struct Phone : Device {
    bool has_screen_keyboard() const override { return true; }
    double screen_height() const override { return 2560; }
    double keyboard_height() const override { return height; }
    double height = 0;
  } phone;
  Device* before = replace_device(&phone);
  card->show_card({.tile = false, .input = ""});
  frames();
  const double middle = card->find<Control>("CardPanel")->view_rect().centre().y;
  phone.height = 1200;  // 600 of the view's 1280 units
  frames();
  EXPECT_EQ(card->find<Control>("CardPanel")->view_rect().centre().y, middle - 300);
  phone.height = 0;
  frames();
  EXPECT_EQ(card->find<Control>("CardPanel")->view_rect().centre().y, middle);
  replace_device(before);
}

TEST_F(CardTest, card_for_one_question_frees_itself) {
  int answers = 0;
  for (const char* way : {"CardAction", "CardCancel"}) {
    Weak<ModalCard> question =
        ModalCard::ask(host, "Sign out?", "Really?", "Sign out", [&] { ++answers; });
    frames(SEEN);
    tap(question->find<Control>(way)->view_rect().centre());
    EXPECT_FALSE(question);
  }
  EXPECT_EQ(answers, 1);
  // The action may take the host with it.
  ModalCard::ask(host, "Leave?", "", "Leave", [&] { host->free(); });
  frames(SEEN);
  tap(root().all_below<Button>().back()->view_rect().centre());
  EXPECT_TRUE(root().all_below<ModalCard>().empty());
}

TEST_F(CardTest, card_drag_over_a_field_scrolls_without_opening_the_keyboard) {
  auto* area = root().add<ScrollArea>()->place({0, 0, 400, 400});
  auto* column = area->add<Column>();
  auto* field = column->add<TextField>()->least({0, 300});
  column->add<Spacer>(Vec2{0, 900});
  frames();
  Input& input = app->tree().input();
  input.touch(0, {200, 250}, true);
  for (double y : {200.0, 150.0, 100.0}) {
    frames(1);
    input.drag(0, {200, y});
  }
  frames(1);
  input.touch(0, {200, 100}, false);
  frames(1);
  EXPECT_GT(area->offset().y, 50);
  EXPECT_FALSE(field->is_edited());
  for (int i = 0; i < 100; ++i) frames(1);
  area->scroll_to({});
  frames();
  tap({200, 100});
  EXPECT_TRUE(field->is_edited());
}

}  // namespace
}  // namespace kelbrin
