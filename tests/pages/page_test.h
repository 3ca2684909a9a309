// Opens pages in their window, over a running game of their own, without the rest of the HUD.
#pragma once

#include <algorithm>

#include <gtest/gtest.h>

#include "core/files.h"
#include "engine/app.h"
#include "engine/model_picture.h"
#include "engine/scroll_area.h"
#include "game/catalogue/features.h"
#include "game/dev_states.h"
#include "game/lang.h"
#include "keep_picture.h"
#include "kit/services.h"
#include "pages/pages.h"
#include "shell/client.h"
#include "shell/page_window.h"
#include "wait.h"

namespace kelbrin {

class PageTest : public testing::Test {
 protected:
  void SetUp() override {
    messages().load_packaged();
    lang().set_locale("en");
    app = App::open({.title = "pages", .width = 720, .height = 1560, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
    ASSERT_TRUE(start_kit(app->tree()));
    before_client();
    words.insert(words.end(), {"--save=" + user_files().full_path("save.json"), "--modules-host="});
    root().add<Client>(CommandLine(words));
    add_pages();
    window = root().add<PageWindow>()->fill();
    window->fit({});
    window->page_requested.connect(*window, [this](PageName screen, const Dict& with) {
      asked_page = screen;
      asked_with = with;
    });
    window->place_requested.connect(*window, [this](PlaceName place) { asked_place = place; });
    window->goto_requested.connect(*window, [this](const std::string& to) { asked_place = to; });
    game().notice.connect(*window, [this](const std::string& text) { notice = text; });
    state = DevStates::mid_game();
  }
  void TearDown() override {
    app.reset();
    Features::reveal_all(false);
  }

  // For tests with a server; `words` tell the client how to find it.
  virtual void before_client() {}
  std::vector<std::string> words;

  // The page over the game as `state` has it.
  void open(PageName screen, const Dict& with = {}) {
    game().load_state(state.deep_copy());
    window->open(screen, with);
    frames(20);
  }
  Element& root() { return app->tree().root(); }
  // Without drawing.
  void frames(int count = 3) {
    while (count-- > 0) {
      app->tree().frame(1.0 / 60);
      app->tree().frame_drawn();
    }
  }

  void frames_until_models_show() {
    const auto wait = [](const ModelPicture* one) { return !one->model() || one->opacity() < 1; };
    const auto shown = [&] {
      return std::ranges::none_of(window->all_below<ModelPicture>(), wait);
    };
    ASSERT_TRUE(wait_until(shown, [this] { frames(1); })) << "a model does not come";
  }

  // The first one that is shown and reads so, in English.
  Button* button(std::string_view text) {
    for (Button* one : window->all_below<Button>()) {
      if (one->seen() && one->text().shown() == text) return one;
    }
    return nullptr;
  }
  // The row, card or tile with that text in it.
  Button* entry(std::string_view text) {
    for (Button* one : window->all_below<Button>()) {
      for (Label* label : one->all_below<Label>()) {
        if (label->seen() && label->text().shown() == text) return one;
      }
    }
    return nullptr;
  }
  Link* link(std::string_view text) {
    for (Link* one : window->all_below<Link>()) {
      if (one->seen() && one->text().shown() == text) return one;
    }
    return nullptr;
  }
  void press_control(Control* control) {
    ASSERT_TRUE(control);
    if (auto* area = control->above<ScrollArea>()) area->show(*control), frames();
    const Vec2 at = control->view_rect().centre();
    for (const bool down : {true, false}) app->tree().input().button(at, down), frames(1);
    frames(25);  // what comes next is no second tap of a double tap
  }
  void press(std::string_view text) {
    SCOPED_TRACE(text);
    Button* found = button(text);
    press_control(found ? static_cast<Control*>(found) : link(text));
  }
  // A row or tile by what is written on it; the last one that reads so.
  void press_row(std::string_view text) {
    Label* found = nullptr;
    for (Label* label : window->all_below<Label>()) {
      if (label->seen() && label->text().shown() == text) found = label;
    }
    if (!found) ADD_FAILURE() << "no row " << text << " in\n" << written();
    if (found) press_control(found);
  }
  // All that is written on the page, one text a line.
  std::string written() {
    std::string all;
    for (Control* one : window->page()->all_below<Control>()) {
      if (!one->seen()) continue;
      if (auto* label = one->as<Label>()) all += std::string(label->text().shown()) + "\n";
      if (auto* button = one->as<Button>()) all += std::string(button->text().shown()) + "\n";
    }
    return all;
  }
  bool reads(std::string_view text) { return written().find(text) != std::string::npos; }

  // Upright in both languages, and wide: pictures/pages/NAME_*.png.
  // `then` does something with the open page first.
  void save(const std::string& name, PageName screen, const Dict& with = {},
            const std::function<void()>& then = {}) {
    struct Shape {
      const char* name;
      const char* language;
      int width, height;
    };
    for (const Shape& shape :
         {Shape{"en", "en", 720, 1560}, {"ru", "ru", 720, 1560}, {"wide", "ru", 1560, 720}}) {
      lang().set_locale(shape.language);
      app->resize(shape.width, shape.height);
      open(screen, with);
      if (then) then(), frames(20);
      frames_until_models_show();
      app->frame(1.0 / 60);
      keep_picture(app->picture(), "pages/" + name + "_" + shape.name);
    }
    lang().set_locale("en");
    app->resize(720, 1560);
  }

  std::unique_ptr<App> app;
  PageWindow* window = nullptr;
  Dict state;
  std::string asked_page, asked_place, notice;
  Dict asked_with;
};

}  // namespace kelbrin
