#include "shell/hud_chrome.h"

#include <algorithm>

#include "core/files.h"
#include "engine/app.h"
#include "engine/layer.h"
#include "game/catalogue/features.h"
#include "kit/chrome.h"
#include "kit/popups.h"
#include "kit/safe_insets.h"
#include "kit/ui_layers.h"
#include "shell/client.h"
#include "shell/exit_confirm.h"
#include "shell/hud_footer.h"
#include "shell/hud_header.h"
#include "shell/page_window.h"
#include "shell/resource_panel.h"
#include "shell/web_page.h"

namespace kelbrin {

namespace {

constexpr std::string_view HEADER_TOPICS[] = {
    ChangeTopic::RES,   ChangeTopic::PROFILE, ChangeTopic::POWER,  ChangeTopic::ALL,
    ChangeTopic::SLOTS, ChangeTopic::TROOPS,  ChangeTopic::HEROES, ChangeTopic::RESEARCH};

}  // namespace

HudChrome::HudChrome() {
  pointer(Pointer::IGNORE);
  header_ = add<HudHeader>()->opacity(0);
  footer_ = add<HudFooter>()->opacity(0)->pointer(Pointer::IGNORE);
  pages_ = add<PageWindow>()->fill();
  resources_ = add<Layer>(UiLayers::HUD_MODAL)->add<ResourcePanel>();
  exit_ = add<ExitConfirm>();
}

Resources HudChrome::pictures() {
  const Dict profile = game().profile();
  const int face = Chrome::avatar_index(profile.text("name", "General"), profile.whole("avatar"));
  Resources paths = {"ui/avatars/" + std::string(Chrome::AVATARS[face]) + ".png"};
  for (const char* folder : {"ui/hud_icons/", "ui/hud_icons_mono/"}) {
    for (const std::string& name : packaged_files().list(folder)) paths.emplace_back(folder + name);
  }
  return paths;
}

void HudChrome::on_ready() {
  connect_parts();
  if (App* app = App::current()) app->quit_on_back(false);
  tree()->back_requested.connect(this, &HudChrome::back);
  WebPage::on_back([this] { back(); });
  unhandled_input(true);
  tree()->view_resized.connect(this, &HudChrome::place);
  place();
  game().changed.connect(*this, [this](const std::string& topic) {
    if (std::ranges::find(HEADER_TOPICS, topic) != std::end(HEADER_TOPICS)) header_->refresh();
  });
  header_->refresh();
}

void HudChrome::on_leave() {
  tree()->back_requested.disconnect(*this);
  WebPage::on_back({});
}

void HudChrome::connect_parts() {
  const auto open = [this](const std::string& screen, const Dict& params) {
    open_page(screen, params);
  };
  header_->resource_pressed.connect(*this, [this](const std::string& id) { resources_->open(id); });
  header_->avatar_pressed.connect(*this, [this] { open_page("screen.profile"); });
  footer_->toggle_pressed.connect(this, &HudChrome::toggle_field);
  footer_->tab_pressed.connect(*this, [this](const std::string& screen) {
    open_page(screen);
    tab_pressed(screen);
  });
  pages_->page_requested.connect(*this, open);
  pages_->goto_requested.connect(*this,
                                 [this](const std::string& place) { go_to_page_place(place); });
  pages_->changed.connect(*this, [this](bool is_open) { overlay_changed(is_open); });
  resources_->page_requested.connect(*this, open);
}

// ── Place and entrance ───────────────────────────────────────────────────────────────────────────

void HudChrome::place() {
  const Vec2 view = tree()->view_size();
  const Edges safe = SafeInsets::margins(tree());
  const float away = shown_ ? 0 : Chrome::SLIDE_PX;
  header_->anchors({0, 0, 1, 0})
      ->offsets({0, -away, 0, float(HudHeader::HEIGHT) + safe.top - away});
  footer_->anchors({0, 1, 1, 1})->offsets({0, away - float(HudFooter::HEIGHT), 0, away});
  header_->fit(view, safe);
  footer_->fit(view, safe);
  pages_->fit(safe);
}

void HudChrome::slide_in() {
  shown_ = true;
  footer_->pointer(Pointer::STOP);
  entrance_.stop();
  entrance_ = animate(this);
  for (Control* part : {static_cast<Control*>(header_), static_cast<Control*>(footer_)}) {
    const Edges from = part->offsets();
    const double way = part == header_ ? Chrome::SLIDE_PX : -Chrome::SLIDE_PX;
    entrance_.to(opacity_of(part), 1, Chrome::SLIDE_SEC, Curve::CUBIC_OUT)
        .to(top_of(part), from.top + way, Chrome::SLIDE_SEC, Curve::CUBIC_OUT)
        .to(bottom_of(part), from.bottom + way, Chrome::SLIDE_SEC, Curve::CUBIC_OUT);
  }
}

// ── Pages ────────────────────────────────────────────────────────────────────────────────────────

void HudChrome::open_page(const std::string& screen, const Dict& params) {
  if (!Features::screen(screen)) return;
  if (screen == "screen.world" || screen == "screen.base") {
    if (mode_ != (screen == "screen.world" ? MODE_WORLD : MODE_BASE)) toggle_field();
    return;
  }
  if (screen == "screen.quests") return close_overlay();  // they stand on the field, not on a page
  pages_->open(screen, params);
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

// A plot can only be shown on the base; the shell goes to the world by itself.
void HudChrome::go_to_page_place(const std::string& place) {
  close_overlay();
  if (!place.starts_with("world:") && mode_ != MODE_BASE) toggle_field();
  goto_requested(place);
}

// ── Fields ───────────────────────────────────────────────────────────────────────────────────────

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
  field_mode_changed(mode_);
}

void HudChrome::set_switch_locked(bool locked) {
  locked_ = locked;
  footer_->lock(locked);
}

// ── Back ─────────────────────────────────────────────────────────────────────────────────────────

void HudChrome::on_unhandled_input(InputEvent& event) {
  if (covered || !event.is_cancel_key()) return;
  event.consume();
  back();
}

// Several sources may speak in one frame; they act once.
void HudChrome::back() {
  if (covered || UiBack::back()) return;
  const uint64_t frame = tree()->time().number;
  if (std::exchange(unhandled_frame_, frame) != frame) go_back_unhandled();
}

}  // namespace kelbrin
