#include "shell/page_window.h"

#include <algorithm>

#include "core/format.h"
#include "core/log.h"
#include "engine/painter.h"
#include "engine/scenes.h"
#include "engine/tree.h"
#include "game/catalogue/guide.h"
#include "kit/lists.h"
#include "kit/page_body.h"
#include "kit/popups.h"
#include "kit/safe_insets.h"
#include "kit/ui_kit.h"
#include "kit/view_shape.h"

namespace kelbrin {

namespace {

constexpr double BAR_H = 60, BAR_BUTTON = 56;
constexpr std::string_view INFO_ICON = "ui/icons/info.svg";
constexpr PageName HANDBOOK = "screen.guide";

std::unique_ptr<Button> bar_button(std::string_view icon) {
  auto button = UiKit::close_button();
  button->icon(Texture::load(icon))->look("SquareAction")->least({BAR_BUTTON, BAR_BUTTON});
  return button;
}

}  // namespace

PageWindow::PageWindow() {
  look("OverlayPage")->pointer(Pointer::STOP)->visible(false);
  // A page begins right below the bar: its body scrolls up to there.
  column_ = add<Column>()->gap(0);
  bar_room_ = column_->add<Margins>();
  build_bar();
  host_ = column_->add<Container>()->name("OverlayContent")->as<Container>();
  host_->expand_y();
  placeholder_ = column_->add<Centre>()->expand_y();
  placeholder_->add<EmptyState>("Empty for now"_t)->least({420, 160});
  build_hint();
}

void PageWindow::build_bar() {
  bar_ = bar_room_->add<Panel>()->look("PageHeader")->add<Margins>();
  Control* bar = bar_->add<Control>()->least({0, BAR_H});
  bar->pointer(Pointer::IGNORE);
  back_ = bar->add(bar_button("ui/icons/chevron_left.svg"));
  back_->name("Back")->pin(LEFT, {BAR_BUTTON, BAR_BUTTON})->on_press([this] { go_back(); });
  info_ = bar->add(bar_button(INFO_ICON));
  info_->name("Info")->pin(RIGHT, {BAR_BUTTON, BAR_BUTTON});
  info_->on_press([this] { info_pressed(); });
  title_ = bar->add<Label>()->font(Font::bold());
  title_->ellipsis()->most_lines(2)->shrinks()->name("Title");
  bar->resized.connect(this, &PageWindow::place_title);
  place_title();
}

// In the middle, as long as it has room there. Long ones, mostly with names in them, take two
// lines.
void PageWindow::place_title() {
  constexpr float BESIDE = BAR_BUTTON + 8;
  constexpr double LEAST = 200, GAP = 16;
  constexpr int SIZE = 33, SMALL = 24;
  const Rect bar = static_cast<Control*>(title_->parent())->view_rect();
  const double room = shared_from_.value_or(0) - GAP - bar.x;
  title_->font_size(SIZE)->wrap(false);
  const double width = title_->natural_width();
  const bool aside = room > LEAST && (bar.w + width) / 2 > room;
  title_->align(aside ? TextAlign::LEFT : TextAlign::CENTRE);
  title_->fill({BESIDE, 0, aside ? static_cast<float>(bar.w - room) : BESIDE, 2});
  const double fitting = SIZE * ((aside ? room : bar.w - BESIDE) - BESIDE) / std::max(width, 1.0);
  if (fitting >= SIZE) return;
  fitting >= SMALL ? title_->font_size(int(fitting)) : title_->font_size(SMALL)->wrap();
}

void PageWindow::share_bar(std::optional<double> from) {
  shared_from_ = from;
  place_title();
}

void PageWindow::build_hint() {
  hint_ = add<ColorRect>(Chrome::PAGE.with_opacity(0.5f))->laid_out(false)->fill();
  hint_->pointer(Pointer::STOP)->visible(false);
  Panel* card = hint_->add<Panel>()->look("ModalPanel")->pointer(Pointer::STOP);
  hint_card_ = card;
  Column* column = card->add<Column>()->gap(UiKit::GAP);
  hint_text_ = column->add(UiKit::label({}, 22, UiKit::TEXT, true))->name("HintText");
  Row* buttons = column->add(UiKit::row(UiKit::GAP_TIGHT));
  more_ = buttons->add(UiKit::button("More"_t, UiKit::LIGHT, {0, UiKit::CONTROL_H}, 23));
  more_->name("More")->expand_x()->on_press([this] {
    show_hint(false);
    page_requested("screen.guide", {{"topic", Guide::topic_of_screen(screen_)}});
  });
  buttons->add(UiKit::button("Close"_t, UiKit::DARK, {0, UiKit::CONTROL_H}, 23))
      ->name("HintClose")
      ->expand_x()
      ->on_press([this] { show_hint(false); });
}

void PageWindow::on_enter() {
  if (!base_box_) base_box_ = shared_box("panel");
  tree()->input().focus_changed.connect(*this, [this] { frame_steps(true); });
}

void PageWindow::on_ready() {
  UiBack::add(this, [this] { go_back(); });
  UiBack::add(hint_, [this] { show_hint(false); });
  TapOutside::attach(hint_card_, [this] { show_hint(false); });
  UiCover::add(this);
  join(Painter::OPAQUE);
}

// The ground fills the view, the content keeps away from its edges; the title bar's ground reaches
// over the padding.
void PageWindow::fit(const Edges& safe) {
  safe_ = safe;
  BoxRef box = base_box_->copy();
  Edges& margin = box->margin;
  if (squeezed_) margin.top = 0;
  margin = {margin.left + safe.left, margin.top + safe.top, margin.right + safe.right,
            margin.bottom + safe.bottom};
  bar_room_->margins({-margin.left, -margin.top, -margin.right, 0});
  bar_->margins({safe.left, safe.top, safe.right, 0});
  constexpr double HINT_WIDTH = 560, HINT_TOP = 88;  // below the info button
  hint_card_->pin(TOP_RIGHT, {HINT_WIDTH, 0}, {-16 - safe.right, HINT_TOP + safe.top});
  own("panel", std::move(box));
}

// ── Opening and closing ─────────────────────────────────────────────────────────────────────────

void PageWindow::open(PageName screen, const View<PageParams>& params) {
  const bool looks_up = screen == HANDBOOK && page_ && screen_ != HANDBOOK && !closing_;
  looks_up ? set_aside() : drop_page();
  closing_ = false;  // the new page may ask for another one at once
  column_->reachable(true);
  title_->text(screen->title);
  place_title();
  mount(screen, params);
  appear();
}

void PageWindow::appear() {
  slide_.stop();
  slide_ = Chrome::slide_fade_in(this, this, 0, 0, true);
  changed(true);
}

void PageWindow::close() {
  if (!is_open()) return;
  closing_ = true;
  slide_.stop();
  for (PageBody* body : host_->all_below<PageBody>()) body->freeze();
  slide_ = Chrome::slide_fade_out(this, this, 0, 0, true, [this] {
    if (reachable()) tree()->input().surprise();
    visible(false);
    drop_page();
    opacity(1);
    fill();
    changed(false);
  });
}

// Its work is done. "Back" is then still meant for this page, not for what comes into view there.
void PageWindow::end_page() {
  if (closing_) return;
  Input& input = tree()->input();
  input.goes(back_->view_rect());
  close();
  if (input.acts_now()) return;
  // Nobody expects that: until it has gone, it keeps taps from what lies below.
  reachable(true);
  column_->reachable(false);
}

void PageWindow::mount(PageName screen, const View<PageParams>& params) {
  screen_ = screen;
  if (!scenes().exists(screen->scene)) return;
  std::unique_ptr<Element> scene = scenes().build(screen->scene);
  Page* page = scene ? scene->as<Page>() : nullptr;
  if (!page) {
    log_error("hud", kelbrin::fill("section page %s failed to load", {std::string_view(screen)}));
    return;
  }
  placeholder_->visible(false);
  host_->visible(true);
  page->section_id = screen;
  page->params = params;
  page_ = page;
  connect(*page);
  host_->add(std::move(scene));
  // Entering, it may have asked for another page already.
  if (page_.get() == page) show_info();
}

void PageWindow::show_info() {
  const Text hint = page_->info_text();
  const TextureRef icon = page_->header_action();
  hint_text_->text(hint);
  info_->icon(icon ? icon : Texture::load(INFO_ICON))->visible(icon || !hint.empty());
  more_->visible(!Guide::topic_of_screen(screen_).empty());
}

void PageWindow::connect(Page& page) {
  // What has come to an end while the player looked something up is not returned to.
  const auto is_shown = [this, &page] {
    if (&page == page_.get()) return true;
    page.free();
    return false;
  };
  page.page_requested.connect(*this, [this, is_shown](PageName id, const View<PageParams>& wanted) {
    // Some lead on by themselves after a moment: not whoever has closed them meanwhile.
    if (!is_shown() || closing_) return;
    Input& input = tree()->input();
    input.closes(back_->view_rect());
    if (!input.acts_now()) input.cancel_press();
    page_requested(id, wanted);
  });
  page.place_requested.connect(*this, [this, is_shown](PlaceName place) {
    if (is_shown()) place_requested(place);
  });
  page.goto_requested.connect(*this, [this, is_shown](const std::string& place) {
    if (is_shown()) goto_requested(place);
  });
  page.close_requested.connect(*this, [this, is_shown] {
    if (is_shown()) end_page();
  });
  page.title_changed.connect(*this, [this, &page](const Text& title) {
    if (&page != page_.get()) return void(aside_.title = title);
    title_->text(title);
    place_title();
  });
}

void PageWindow::drop_page() {
  host_->clear();
  leave_page();
}

// It waits below the handbook, with everything that was put together on it.
void PageWindow::set_aside() {
  squeeze(false);
  page_->visible(false);
  aside_ = {page_, screen_, title_->text()};
  leave_page();
}

void PageWindow::return_to_aside() {
  if (page_) page_->free();
  leave_page();
  const auto before = std::exchange(aside_, {});
  page_ = before.page;
  screen_ = before.screen;
  title_->text(before.title);
  place_title();
  placeholder_->visible(false);
  host_->visible(true);
  page_->visible(true);
  show_info();
  appear();
}

void PageWindow::leave_page() {
  page_ = {};
  squeeze(false);
  host_->visible(false);
  placeholder_->visible(true);
  info_->visible(false);
  show_hint(false);
}

// As long as somebody types here.
void PageWindow::on_frame(double) {
  const Vec2 view = tree()->view_size();
  const Control* focus = tree()->input().focus();
  const bool typing = focus && page_ && focus->is_inside(*page_.get());
  squeeze(typing && is_low(view) && UiKit::keyboard_height(view.y) > 0);
  if (!typing) frame_steps(false);
}

void PageWindow::squeeze(bool on) {
  if (std::exchange(squeezed_, on) == on) return;
  bar_room_->visible(!on);
  fit(safe_);
  if (page_) page_->squeezed(on);
}

// ── Title bar ───────────────────────────────────────────────────────────────────────────────────

void PageWindow::go_back() {
  if (closing_ || (page_ && page_->go_back())) return;
  aside_.page ? return_to_aside() : close();
}

void PageWindow::info_pressed() {
  if (page_ && page_->header_action() && page_->header_pressed()) return;
  show_hint(!hint_->visible());
}

void PageWindow::show_hint(bool on) {
  hint_->visible(on);
}

}  // namespace kelbrin
