// The HUD over the field: what the player owns, what there is to do next, and the only road to the
// game's pages. Its parts only show and ask; this is where their wishes meet.
//
//   hud.open_page("screen.mail", {{"id", 7}});
//   hud.go_to("slot:lab");
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/animation.h"
#include "engine/button.h"
#include "engine/control.h"
#include "engine/loader.h"
#include "game/amounts.h"
#include "game/catalogue/pages.h"

namespace kelbrin {

class AlarmLamp;
class ChatBar;
class ExitConfirm;
class HudFooter;
class HudHeader;
class HudHints;
class HudRail;
class MarchPanel;
class NewsBanner;
class PageWindow;
class QuestPanel;
class QuestStrip;
class ResourcePanel;
class RewardPopup;
class Toast;

class HudChrome : public Control {
 public:
  static constexpr std::string_view MODE_BASE = "field.base", MODE_WORLD = "field.world";

  HudChrome();
  std::string_view kind() const override { return "HudChrome"; }

  // Do cards explain to newcomers what they meet for the first time?
  static bool hints;

  // To be loaded ahead, for header and footer.
  static Resources pictures();

  // Shows everything; once, when the first field is in place.
  void slide_in();

  // ── Pages and places ──────────────────────────────────────────────────────────────────────────
  // A page that is switched off in this build does not open.
  void open_page(PageName screen, const View<PageParams>& params = {});
  void open_place(PlaceName place);
  void close_overlay();
  bool is_overlay_open() const;
  PageWindow& pages() { return *pages_; }
  ResourcePanel& resources() { return *resources_; }
  QuestPanel& quests() { return *quests_; }
  MarchPanel& drawer() { return *drawer_; }
  void ask_quit();
  // Where a quest, a march or a piece of news leads: "respanel", "slot:" and a plot, "world:" and a
  // key, "mail:" and a letter, or a page with ":" and its tab. An unknown place is none.
  void go_to(const std::string& target);

  // ── Fields ────────────────────────────────────────────────────────────────────────────────────
  const std::string& field_mode() const { return mode_; }
  void set_field_mode(std::string_view mode);
  void set_switch_locked(bool locked);

  // ── What the game tells ───────────────────────────────────────────────────────────────────────
  void show_toast(const Text& text, double seconds = 5);
  void keep_toast(std::string_view text);
  void show_reward(const Text& title, const RewardBundle& items);
  void fly_resource(std::string_view resource, int64_t amount, Vec2 from);
  // The player meets something for the first time, perhaps: see `Tips` for the names.
  void show_hint(std::string_view id);
  // Marks on the buttons. A place is a screen id, "quest", "field", "avatar" or "chat".
  void set_badge(std::string_view place, int64_t count, bool with_number = true);
  void set_notice(std::string_view place, bool active) { set_badge(place, active, false); }
  // Null when nothing stands for that place.
  Control* control_for(std::string_view place) const;

  Signal<std::string> field_switch_requested;  // field id
  Signal<std::string> goto_requested;          // a plot of the base, or "world:" and a key
  Signal<> go_back_unhandled;                  // nothing was open
  Signal<PageName> tab_pressed;
  Signal<std::string> field_mode_changed;
  Signal<bool> overlay_changed;

 protected:
  void on_ready() override;
  void on_leave() override;
  void on_unhandled_input(InputEvent& event) override;

 private:
  void build_parts();
  void connect_parts();
  void place();
  void place_messages();
  void press_tab(PageName screen);
  void toggle_field();
  void go_to_page_place(const std::string& place);
  void follow_quest(const std::string& id);
  void back();

  HudHeader* header_;
  HudRail* rail_;
  QuestStrip* strip_;
  ChatBar* chat_;
  MarchPanel* drawer_;
  AlarmLamp* lamp_;
  NewsBanner* news_;
  Button* mail_;
  HudFooter* footer_;
  PageWindow* pages_;
  ResourcePanel* resources_;
  QuestPanel* quests_;
  RewardPopup* rewards_;
  Toast* toast_;
  HudHints* hints_;
  ExitConfirm* exit_;
  std::vector<Control*> floating_;  // all that stands over the field
  Animation entrance_;
  std::string mode_{MODE_BASE};
  bool shown_ = false, locked_ = false;
  uint64_t unhandled_frame_ = 0;  // of the last back action that found nothing
};

}  // namespace kelbrin
