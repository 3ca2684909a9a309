#include "shell/hud_hints.h"

#include <algorithm>

#include "engine/waits.h"
#include "game/catalogue/tips.h"
#include "kit/modal_card.h"
#include "kit/popups.h"
#include "shell/client.h"
#include "shell/hud_chrome.h"
#include "shell/page_window.h"

namespace kelbrin {

namespace {
constexpr std::string_view PAGE = "page:", WORLD = "page:screen.world";
}

HudHints::HudHints(HudChrome& hud) : hud_(hud), card_(add<ModalCard>()) {
  card_->name("HintCard");
  card_->closed.connect(this, &HudHints::closed);
}

void HudHints::ask(std::string_view id) {
  const std::string wanted(id);
  if (!HudChrome::hints || !Tips::has(id) || !is_news(wanted) || wanted == shown_ ||
      std::ranges::find(waiting_, wanted) != waiting_.end()) {
    return;
  }
  waiting_.push_back(wanted);
  if (!std::exchange(looking_, true)) start(show_all());
}

bool HudHints::is_news(const std::string& id) const {
  return !read_.contains(id) && !Tips::seen(game().core, id);
}

Task<> HudHints::show_all() {
  constexpr double AGAIN = 0.5;  // seconds
  while (!waiting_.empty()) {
    co_await real_seconds(AGAIN);
    show_next();
  }
  looking_ = false;
}

// The oldest one whose matter is in view now.
void HudHints::show_next() {
  // Another device may have shown it meanwhile.
  std::erase_if(waiting_, [this](const std::string& id) { return !is_news(id); });
  if (card_->is_open() || tree()->input().pointer_down()) return;
  const auto next = std::ranges::find_if(waiting_, [this](const auto& id) { return can_show(id); });
  if (next == waiting_.end()) return;
  shown_ = *next;
  waiting_.erase(next);
  const TipCard tip = Tips::card(shown_);
  card_->show_card(
      {.id = tip.id, .title = tip.title, .icon = tip.icon, .body = tip.body, .action = tip.action});
}

// What explains a page is read on that page, everything else over the field.
bool HudHints::can_show(std::string_view id) const {
  const PageWindow& pages = hud_.pages();
  if (id.starts_with(PAGE) && id != WORLD) {
    return pages.is_open() && id.substr(PAGE.size()) == pages.screen() && !UiCover::hides(pages);
  }
  const Control* face = hud_.control_for("avatar");
  return face->seen() && !UiCover::hides(*face) &&
         (id != WORLD || hud_.field_mode() == HudChrome::MODE_WORLD);
}

void HudHints::closed() {
  const std::string id = std::exchange(shown_, {});
  read_.insert(id);
  start(tell_seen(id));
  show_next();
}

// Over a link that has just broken nothing is told: once more, until it is.
Task<> HudHints::tell_seen(std::string id) {
  constexpr double AGAIN = 5;  // seconds
  while (!co_await game().request("tip_seen", {{"id", id}, {"quiet", true}})) {
    co_await real_seconds(AGAIN);
  }
}

}  // namespace kelbrin
