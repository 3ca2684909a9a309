#include "shell/hud_chrome.h"

#include <algorithm>

#include "core/files.h"
#include "core/text.h"
#include "engine/app.h"
#include "engine/layer.h"
#include "game/catalogue/features.h"
#include "kit/chrome.h"
#include "kit/popups.h"
#include "kit/safe_insets.h"
#include "kit/ui_layers.h"
#include "shell/alarm_lamp.h"
#include "shell/chat_bar.h"
#include "shell/client.h"
#include "shell/exit_confirm.h"
#include "shell/hud_badge.h"
#include "shell/hud_feed.h"
#include "shell/hud_footer.h"
#include "shell/hud_header.h"
#include "shell/hud_hints.h"
#include "shell/hud_layout.h"
#include "shell/hud_rail.h"
#include "shell/load_counters.h"
#include "shell/march_panel.h"
#include "shell/news_banner.h"
#include "shell/page_window.h"
#include "shell/quest_panel.h"
#include "shell/quest_strip.h"
#include "shell/resource_fly.h"
#include "shell/resource_panel.h"
#include "shell/reward_popup.h"
#include "shell/toast.h"

namespace kelbrin {

namespace {

constexpr double RAIL_GAP = 10;

// What stands behind a prefix; nothing when it does not begin with it.
std::optional<std::string> behind(std::string_view prefix, const std::string& text) {
  if (!text.starts_with(prefix)) return {};
  return text.substr(prefix.size());
}

}  // namespace

bool HudChrome::hints = false;

HudChrome::HudChrome() {
  pointer(Pointer::IGNORE);
  build_parts();
  for (Control* part : floating_) part->opacity(0)->visible(false);
}

// The later ones lie above.
void HudChrome::build_parts() {
  NinePatch* glow = add(AlarmLamp::edge_glow());
  header_ = add<HudHeader>();
  rail_ = add<HudRail>();
  strip_ = add<QuestStrip>();
  chat_ = add<ChatBar>()->name("ChatBar");
  mail_ = add<Button>()->look("HudButton")->name("Mail");
  mail_->icon(Texture::load("ui/icons/mail.svg"))->icon_side(Button::Icon::MIDDLE)->icon_fits();
  UiCover::add(mail_);
  footer_ = add<HudFooter>();
  drawer_ = add<MarchPanel>();
  floating_ = {header_, rail_, strip_, chat_, mail_, footer_, drawer_};
  add<LoadCounters>()->place({16, 150, 0, 0});
  lamp_ = add<AlarmLamp>(rail_->button(HudRail::BATTLES));
  lamp_->edge(glow);
  pages_ = add<PageWindow>()->fill();

  Layer* modal = add<Layer>(UiLayers::HUD_MODAL);
  news_ = modal->add<NewsBanner>();
  quests_ = modal->add<QuestPanel>();
  resources_ = modal->add<ResourcePanel>();
  rewards_ = modal->add<RewardPopup>();
  hints_ = modal->add<HudHints>(*this);
  toast_ = add<Toast>();
  add<HudFeed>(*this, HudFeed::Parts{header_, strip_, quests_, chat_, drawer_, lamp_, news_});
  exit_ = add<ExitConfirm>();
}

Resources HudChrome::pictures() {
  const View<Profile> profile = game().profile();
  const int face = Chrome::avatar_index(profile.text("name", "General"), profile.whole("avatar"));
  Resources paths = {"ui/avatars/" + std::string(Chrome::AVATARS[face]) + ".png"};
  for (const char* folder : {"ui/hud_icons/", "ui/hud_icons_actions/", "ui/hud_icons_mono/"}) {
    for (const std::string& name : packaged_files().list(folder)) paths.emplace_back(folder + name);
  }
  return paths;
}

void HudChrome::on_ready() {
  connect_parts();
  if (App* app = App::current()) app->quit_on_back(false);
  tree()->back_requested.connect(this, &HudChrome::back);
  unhandled_input(true);
  tree()->view_resized.connect(this, &HudChrome::place);
  place();
}

void HudChrome::on_leave() {
  tree()->back_requested.disconnect(*this);
}

void HudChrome::connect_parts() {
  const auto open = [this](PageName screen, const View<PageParams>& params) {
    open_page(screen, params);
  };
  const auto tab = [this](PageName screen) { press_tab(screen); };
  header_->resource_pressed.connect(*this, [this](const std::string& id) { resources_->open(id); });
  header_->avatar_pressed.connect(*this, [this] { open_page("screen.profile"); });
  header_->store_pressed.connect(*this, [this] { press_tab("screen.store"); });
  footer_->toggle_pressed.connect(this, &HudChrome::toggle_field);
  footer_->tab_pressed.connect(*this, tab);
  rail_->pressed.connect(*this, tab);
  chat_->on_press([this] { press_tab("screen.chat"); });
  mail_->on_press([this] { press_tab("screen.mail"); });

  strip_->activated.connect(this, &HudChrome::follow_quest);
  strip_->list_pressed.connect(*this, [this] { quests_->open(); });
  quests_->activated.connect(this, &HudChrome::follow_quest);
  quests_->opened.connect(*this, [this] { set_notice("quest", false); });

  drawer_->goto_requested.connect(this, &HudChrome::go_to);
  drawer_->changed.connect(this, &HudChrome::place_messages);
  news_->open_requested.connect(this, &HudChrome::go_to);
  news_->changed.connect(this, &HudChrome::place_messages);

  pages_->page_requested.connect(*this, open);
  pages_->place_requested.connect(this, &HudChrome::open_place);
  pages_->goto_requested.connect(*this,
                                 [this](const std::string& place) { go_to_page_place(place); });
  pages_->changed.connect(*this, [this](bool is_open) {
    place_messages();
    overlay_changed(is_open);
  });
  resources_->page_requested.connect(*this, open);
}

// ── Place and entrance ──────────────────────────────────────────────────────────────────────────

void HudChrome::place() {
  entrance_.stop();
  const Vec2 view = tree()->view_size();
  const Edges safe = SafeInsets::margins(tree());
  header_->fit(view, safe);
  footer_->fit(view, safe);
  pages_->fit(safe);
  drawer_->fit(view, safe);
  rail_->place(hud_room(HudPart::RAIL, view, safe));
  strip_->place(hud_room(HudPart::QUEST, view, safe));
  chat_->place(hud_room(HudPart::CHAT, view, safe));
  mail_->place(hud_room(HudPart::MAIL, view, safe));
  lamp_->fit(hud_room(HudPart::HINT, view, safe));
  place_messages();
  for (Control* part : floating_) part->visible(shown_)->opacity(shown_ ? 1 : 0);
  if (!strip_->has_row()) strip_->visible(false);
}

void HudChrome::place_messages() {
  const bool on_page = pages_->is_open();
  const Vec2 view = tree()->view_size();
  const Edges safe = SafeInsets::margins(tree());
  const Rect news = hud_room(on_page ? HudPart::PAGE_NEWS : HudPart::NEWS, view, safe);
  news_->fit(news);
  pages_->share_bar(news_->showing().empty() ? std::nullopt : std::optional(news.x));
  Rect toast = hud_room(on_page ? HudPart::PAGE_TOAST : HudPart::TOAST, view, safe);
  if (!on_page && drawer_->covers(toast)) toast = hud_room(HudPart::TOAST_ASIDE, view, safe);
  // Beside a rail that is long enough to reach down to it.
  Rect rail = hud_room(HudPart::RAIL, view, safe);
  rail.h = rail_->least_height(rail.w);
  if (!on_page && toast.overlaps(rail)) toast.w = rail.x - RAIL_GAP - toast.x;
  toast_->fit(toast);
}

void HudChrome::slide_in() {
  shown_ = true;
  place();
  entrance_ = animate(this);
  for (Control* part : floating_) {
    entrance_.to(opacity_of(part), 1, Chrome::SLIDE_SEC, Curve::CUBIC_OUT).from(0);
  }
  for (Control* part : {static_cast<Control*>(header_), static_cast<Control*>(footer_)}) {
    const Edges rest = part->offsets();
    const double way = part == header_ ? -Chrome::SLIDE_PX : Chrome::SLIDE_PX;
    entrance_.to(top_of(part), rest.top, Chrome::SLIDE_SEC, Curve::CUBIC_OUT)
        .from(rest.top + way)
        .to(bottom_of(part), rest.bottom, Chrome::SLIDE_SEC, Curve::CUBIC_OUT)
        .from(rest.bottom + way);
  }
}

// ── Pages and places ────────────────────────────────────────────────────────────────────────────

void HudChrome::open_place(PlaceName place) {
  if (place == "screen.quests" || place == "screen.quests:daily") {
    close_overlay();
    if (place == "screen.quests:daily") quests_->show_daily(true);
    quests_->open();
  } else if (mode_ != (place == "screen.world" ? MODE_WORLD : MODE_BASE)) {
    toggle_field();
  }
}

void HudChrome::open_page(PageName screen, const View<PageParams>& params) {
  if (!Features::screen(screen)) return;
  set_notice(screen, false);
  quests_->close_now();
  pages_->open(screen, params);
  show_hint("page:" + std::string(screen));
}

void HudChrome::press_tab(PageName screen) {
  open_page(screen);
  tab_pressed(screen);
}

void HudChrome::close_overlay() {
  pages_->close();
}

bool HudChrome::is_overlay_open() const {
  return pages_->is_open();
}

void HudChrome::ask_quit() {
  exit_->show_dialog();
}

void HudChrome::go_to(const std::string& target) {
  if (target.empty()) return;
  if (target == "respanel") {
    resources_->open({});
  } else if (const auto plot = behind("slot:", target)) {
    close_overlay();
    if (mode_ != MODE_BASE) toggle_field();
    goto_requested(*plot);
  } else if (target.starts_with("world:")) {
    close_overlay();
    goto_requested(target);
  } else if (const auto letter = behind("mail:", target)) {
    open_page("screen.mail", {{"id", read_whole(*letter)}});
  } else if (const PlaceName place = PlaceName::find(target); !place.empty()) {
    open_place(place);
  } else {
    const std::vector<std::string> pieces = split(target, ':');
    const PageName page = PageName::find(pieces[0]);
    View<PageParams> params;
    if (pieces.size() > 1) params = {{"tab", pieces[1]}, {"cls", pieces[1]}};
    if (!page.empty()) open_page(page, params);
  }
}

// A plot can only be shown on the base; the shell goes to the world by itself.
void HudChrome::go_to_page_place(const std::string& place) {
  go_to(place.starts_with("world:") ? place : "slot:" + place);
}

void HudChrome::follow_quest(const std::string& id) {
  const QuestBoard::Step step = QuestBoard::step(game().core, id);
  if (!step.command.empty()) {
    game().act(step.command, step.args);
  } else {
    quests_->close();
    // What is done on the map has a site there that will do.
    const bool on_map = step.target == "screen.world";
    const std::string site =
        on_map ? QuestBoard::site_for(game().core, net().others, id) : std::string();
    go_to(site.empty() ? step.target : "world:" + site);
  }
}

// ── Fields ──────────────────────────────────────────────────────────────────────────────────────

void HudChrome::toggle_field() {
  if (locked_) return;
  const std::string_view other = mode_ == MODE_BASE ? MODE_WORLD : MODE_BASE;
  if (field_switch_requested.receivers()) {
    field_switch_requested(std::string(other));
  } else {
    set_field_mode(other);
  }
}

void HudChrome::set_field_mode(std::string_view mode) {
  if (mode == mode_) return;
  mode_ = mode;
  footer_->show_world(mode_ == MODE_WORLD);
  drawer_->show_page(mode_ == MODE_WORLD ? MarchPanel::PAGE_WORLD : MarchPanel::PAGE_BASE);
  field_mode_changed(mode_);
  if (mode_ == MODE_WORLD) show_hint("page:screen.world");
}

void HudChrome::set_switch_locked(bool locked) {
  locked_ = locked;
  footer_->lock(locked);
}

// ── What the game tells ─────────────────────────────────────────────────────────────────────────

void HudChrome::show_toast(const Text& text, double seconds) {
  toast_->show(text.shown(), seconds);
}

void HudChrome::keep_toast(std::string_view text) {
  toast_->keep(text);
}

void HudChrome::show_reward(const Text& title, const RewardBundle& items) {
  rewards_->show_reward(title, items);
}

void HudChrome::show_hint(std::string_view id) {
  hints_->ask(id);
}

void HudChrome::fly_resource(std::string_view resource, int64_t amount, Vec2 from) {
  kelbrin::fly_resource(this, resource, amount, from, header_->amount(resource));
}

void HudChrome::set_badge(std::string_view place, int64_t count, bool with_number) {
  if (Control* host = control_for(place)) show_badge(host, count, with_number);
}

Control* HudChrome::control_for(std::string_view place) const {
  if (place == "quest") return strip_->list_button();
  if (place == "field") return footer_->toggle();
  if (place == "avatar") return header_->face();
  if (place == "chat") return chat_->icon();
  if (place == "screen.mail") return mail_;
  if (Button* tab = footer_->tab(place)) return tab;
  return rail_->button(place);
}

// ── Back ────────────────────────────────────────────────────────────────────────────────────────

void HudChrome::on_unhandled_input(InputEvent& event) {
  if (!reachable() || !event.is_cancel_key()) return;
  event.consume();
  back();
}

// Several sources may speak in one frame; they act once. Below the splash the HUD is out of reach.
void HudChrome::back() {
  if (!reachable()) return;
  if (tree()->paused()) return exit_->toggle();  // nothing else moves now
  if (UiBack::back()) return;
  const uint64_t frame = tree()->time().number;
  if (std::exchange(unhandled_frame_, frame) != frame) go_back_unhandled();
}

}  // namespace kelbrin
