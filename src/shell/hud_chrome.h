// The HUD over the field: header, footer, the window of the pages, the resource panel and the back
// action. The only road to the game's pages.
//
//   hud.open_page("screen.mail", {{"id", 7}});
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/animation.h"
#include "engine/chained.h"
#include "engine/loader.h"

namespace kelbrin {

class ExitConfirm;
class HudFooter;
class HudHeader;
class PageWindow;
class ResourcePanel;

class HudChrome : public Chained<HudChrome> {
 public:
  static constexpr std::string_view MODE_BASE = "field.base", MODE_WORLD = "field.world";

  // The splash lies above and answers the back action itself.
  static inline bool covered = false;

  HudChrome();
  std::string_view kind() const override { return "HudChrome"; }

  // To be loaded ahead, for header and footer.
  static Resources pictures();

  // Shows header and footer; once, when the first field is in place.
  void slide_in();

  // Also takes "screen.world", "screen.base" and "screen.quests", which open no page. A page that
  // is switched off in this build does not open.
  void open_page(const std::string& screen, const Dict& params = {});
  void close_overlay();
  bool is_overlay_open() const;
  PageWindow& pages() { return *pages_; }
  ResourcePanel& resources() { return *resources_; }
  void ask_quit();

  const std::string& field_mode() const { return mode_; }
  void set_field_mode(std::string_view mode);
  void set_switch_locked(bool locked);

  Signal<std::string> field_switch_requested;  // field id
  Signal<std::string> goto_requested;          // a plot of the base, or "world:" and a key
  Signal<> go_back_unhandled;                  // nothing was open
  Signal<std::string> tab_pressed;             // screen id
  Signal<std::string> field_mode_changed;
  Signal<bool> overlay_changed;

 protected:
  void on_ready() override;
  void on_leave() override;
  void on_unhandled_input(InputEvent& event) override;

 private:
  void connect_parts();
  void place();
  void toggle_field();
  void go_to_page_place(const std::string& place);
  void back();

  HudHeader* header_;
  HudFooter* footer_;
  PageWindow* pages_;
  ResourcePanel* resources_;
  ExitConfirm* exit_;
  Animation entrance_;
  std::string mode_{MODE_BASE};
  bool shown_ = false, locked_ = false;
  uint64_t unhandled_frame_ = 0;  // of the last back action that found nothing
};

}  // namespace kelbrin
