// Opens pages in their window, over a running game of their own, without the rest of the HUD.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <map>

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
#include "page_faults.h"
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
    app->tree().view_resized.connect(*window, [this] { window->fit({}); });
    window->page_requested.connect(*window, [this](PageName screen, const View<>& with) {
      asked_page = screen;
      asked_with = with;
    });
    window->place_requested.connect(*window, [this](PlaceName place) { asked_place = place; });
    window->goto_requested.connect(*window, [this](const std::string& to) { asked_place = to; });
    game().notice.connect(*window, [this](const std::string& text) { notice = text; });
    state = DevStates::mid_game();
  }
  void TearDown() override { app.reset(); }

  // For tests with a server; `words` tell the client how to find it.
  virtual void before_client() {}
  std::vector<std::string> words;

  // The page over the game as `state` has it.
  void open(PageName screen, const View<>& with = {}) {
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
    Vec2 at = control->view_rect().centre();
    const Weak<Control> there(control);
    frames(16);  // nobody taps what he has not seen yet
    if (there) at = control->view_rect().centre();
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

  // How people hold what they play on.
  static constexpr Vec2 SHAPES[] = {{720, 720},  {720, 960},  {720, 1280}, {720, 1560}, {960, 720},
                                    {1031, 720}, {1280, 720}, {1560, 720}, {2500, 720}};
  // Looks through the page in every shape and both languages. `then` does something with the open
  // page first.
  void check_shapes(const std::string& name, PageName screen, const View<>& with = {},
                    const std::function<void()>& then = {}) {
    const Vec2 before = app->tree().view_size();
    for (const char* language : {"en", "ru"}) {
      lang().set_locale(language);
      open(screen, with);
      if (then) then(), frames(20);
      std::map<std::string, std::string> faults;  // and the shapes that show them
      for (const Vec2 view : SHAPES) {
        app->tree().view(view, 1);
        frames(4);
        for (const std::string& fault : page_faults(*window)) {
          faults[fault] += " " + std::to_string(int(view.x)) + "x" + std::to_string(int(view.y));
        }
      }
      for (const auto& [fault, shapes] : faults) {
        ADD_FAILURE() << name << " (" << language << "): " << fault << shapes;
      }
      app->tree().view(before, 1);
    }
    lang().set_locale("en");
  }

  // Checks the page in all shapes, and saves it upright in both languages, and wide:
  // pictures/pages/NAME_*.png. With KELBRIN_SHEETS set there is also a sheet of all shapes for each
  // language: pictures/sheets/NAME_*.png.
  void save(const std::string& name, PageName screen, const View<>& with = {},
            const std::function<void()>& then = {}) {
    check_shapes(name, screen, with, then);
    const auto picture = [&](const char* language, Vec2 view) {
      lang().set_locale(language);
      app->resize(int(view.x), int(view.y));
      open(screen, with);
      if (then) then(), frames(20);
      frames_until_models_show();
      app->frame(1.0 / 60);
      return app->picture();
    };
    keep_picture(picture("en", {720, 1560}), "pages/" + name + "_en");
    keep_picture(picture("ru", {720, 1560}), "pages/" + name + "_ru");
    keep_picture(picture("ru", {1560, 720}), "pages/" + name + "_wide");
    if (std::getenv("KELBRIN_SHEETS")) {
      for (const char* language : {"en", "ru"}) {
        const auto in_language = [&](Vec2 view) { return picture(language, view); };
        keep_picture(sheet(in_language), "sheets/" + name + "_" + language);
      }
    }
    lang().set_locale("en");
    app->resize(720, 1560);
  }

  // All shapes at half their size.
  static Pixels sheet(const std::function<Pixels(Vec2)>& picture) {
    constexpr int GAP = 10, WIDTH = 2060, HEIGHT = 1550;
    Pixels sheet(WIDTH, HEIGHT, {0, 0, 0, 255});
    int x = GAP, y = GAP, high = 0;
    for (const Vec2 view : SHAPES) {
      const Pixels small = picture(view).scaled(int(view.x) / 2, int(view.y) / 2);
      if (x + small.width() > WIDTH) x = GAP, y += std::exchange(high, 0) + GAP;
      sheet.copy(small, x, y);
      x += small.width() + GAP;
      high = std::max(high, small.height());
    }
    return sheet;
  }

  std::unique_ptr<App> app;
  PageWindow* window = nullptr;
  Dict state;
  std::string asked_page, asked_place, notice;
  View<> asked_with;
};

}  // namespace kelbrin
