// The window over the field in which the HUD shows its pages, one at a time: title bar with back
// and info button, the page itself, and the hint that the page gives.
#pragma once

#include <optional>

#include "engine/animation.h"
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "shell/page.h"

namespace kelbrin {

class PageWindow : public Panel {
 public:
  PageWindow();
  std::string_view kind() const override { return "PageWindow"; }
  // Keeps what it shows away from what the device takes of the view.
  void fit(const Edges& safe);
  // Something lies on the title bar from there on, in view units: the title gives way.
  void share_bar(std::optional<double> from);

  // Replaces the page that is shown, also while that slides out. Only the handbook leads back to
  // it.
  void open(PageName screen, const View<PageParams>& params);
  void close();
  // Until it has slid out.
  bool is_open() const { return visible(); }
  // Of the page opened last, also after it has closed.
  PageName screen() const { return screen_; }
  Page* page() const { return page_.get(); }

  Signal<PageName, View<PageParams>> page_requested;
  // By the page.
  Signal<PlaceName> place_requested;
  Signal<std::string> goto_requested;
  Signal<bool> changed;  // opens; has closed

 protected:
  void on_enter() override;
  void on_ready() override;
  void on_frame(double seconds) override;

 private:
  void build_bar();
  void build_hint();
  void place_title();
  void mount(PageName screen, const View<PageParams>& params);
  void appear();
  void show_info();
  void connect(Page& page);
  void drop_page();
  void set_aside();
  void return_to_aside();
  void leave_page();
  void end_page();
  void squeeze(bool on);
  void go_back();
  void info_pressed();
  void show_hint(bool on);

  Column* column_;   // all but the hint
  BoxRef base_box_;  // as the look has it, without what the device takes
  Margins* bar_room_;
  Margins* bar_;
  Label* title_;
  std::optional<double> shared_from_;
  Button *back_, *info_;
  Container* host_;
  Control* placeholder_;

  Control* hint_;  // covers the window while the card shows
  Control* hint_card_;
  Label* hint_text_;
  Button* more_;

  Weak<Page> page_;
  PageName screen_;
  struct {
    Weak<Page> page;
    PageName screen;
    Text title;
  } aside_;  // what was open before the handbook
  bool closing_ = false;
  Edges safe_;
  bool squeezed_ = false;
  Animation slide_;
};

}  // namespace kelbrin
