// Filling a page, and fitting it to its window.
#include "kit/page_body.h"

#include <algorithm>
#include <cmath>

#include "engine/tree.h"
#include "kit/safe_insets.h"

namespace kelbrin {

namespace {

constexpr std::string_view WINDOW = "OverlayPage";

// The window around a page; its box says how far the page keeps from the edges.
Control* window_around(const Element& page) {
  for (Element* outer = page.parent(); outer; outer = outer->parent()) {
    if (!outer->is(Kind::CONTROL)) continue;
    auto* control = static_cast<Control*>(outer);
    if (control->look() == WINDOW) return control;
  }
  return nullptr;
}

// Room around the content of a scroll area, and between it and the bar, which runs at the right.
void pad(ScrollArea& area, const Edges& edges, double beside_bar) {
  const Box* present = area.look_box("panel");
  const int gap = static_cast<int>(beside_bar) - UiKit::SCROLLBAR;
  if (present && present->margin == edges && area.look_constant("scrollbar_h_separation") == gap) {
    return;
  }
  area.own("panel", std::make_shared<Box>(edges))->own("scrollbar_h_separation", gap);
}

}  // namespace

PageBody::PageBody(std::function<void()> fill) : fill_(std::move(fill)) {
  using UiKit::GAP;
  gap(0);
  expand_y();
  head_room_ = add<Margins>();
  head_ = head_room_->add<Column>()->gap(GAP);

  halves_ = add<Margins>()->expand_y();
  Row* halves = halves_->add<Row>()->gap(0);
  side_area_ = halves->add<ScrollArea>()->y_scroll(Scroll::KEPT)->visible(false);
  Column* rest = halves->add<Column>()->gap(0)->expand_x();
  area_ = rest->add<ScrollArea>()->y_scroll(Scroll::KEPT)->expand_y();
  side_area_->deputy(area_);
  pile_ = area_->add<Column>()->gap(GAP);
  side_ = pile_->add<Column>()->gap(GAP);
  column_ = pile_->add<Column>()->gap(GAP);

  foot_plate_ = rest->add<Panel>()->look("FooterBar");
  foot_room_ = foot_plate_->add<Margins>();
  Column* foot = foot_room_->add<Column>()->gap(UiKit::GAP_TIGHT);
  foot_ = foot->add<Column>()->gap(UiKit::GAP_TIGHT);
  decisions_ = foot->add<Row>()->gap(GAP);
  constexpr float FADE = 24, ABOVE = UiKit::GAP_TIGHT;
  fade_ = foot->add<Plate>()->look("PageFade")->pointer(Pointer::IGNORE)->laid_out(false);
  fade_->anchors({0, 0, 1, 0})->offsets({-2, -ABOVE - FADE, 2, -ABOVE});

  refresh_ = add<Refresh>([this] { this->fill(); });
  for (Element* part : std::initializer_list<Element*>{head_, side_, foot_, decisions_}) {
    part->children_changed.connect(*this, [this] {
      if (!filling_) fit();
    });
  }
}

PageBody* PageBody::full_width(bool on) {
  full_width_ = on;
  fit();
  return this;
}

PageBody* PageBody::with_foot(bool on) {
  if (std::exchange(with_foot_, on) != on) fit();
  return this;
}

Button* PageBody::decide(Text text, std::string_view role) {
  return decisions_->add(UiKit::button(std::move(text), role))->expand_x();
}

// ── Filling ─────────────────────────────────────────────────────────────────────────────────────

void PageBody::open(std::string view) {
  places_[view_] = {side_area_->offset(), area_->offset()};
  view_ = std::move(view);
  fill();
  const Place place = places_[view_];
  side_area_->scroll_to(place.side);
  area_->scroll_to(place.column);
}

void PageBody::enter(std::string view) {
  places_.erase(view);
  open(std::move(view));
}

bool PageBody::back_to(std::string_view view) {
  if (view_ == view) return false;
  open(std::string(view));
  return true;
}

PageBody* PageBody::refresh_on(Signal<std::string>& changed, std::vector<std::string_view> topics) {
  changed.connect(*this, [this, topics = std::move(topics)](const std::string& topic) {
    if (topics.empty() || std::ranges::find(topics, topic) != topics.end()) refresh();
  });
  return this;
}

void PageBody::fill() {
  filling_ = true;
  for (auto& [key, element] : std::exchange(kept_, {})) {
    if (element && element->is_inside(*this)) held_[key] = element->take_out();
  }
  for (Element* part : std::initializer_list<Element*>{side_, column_, foot_, decisions_}) {
    part->clear();
  }
  const Weak<PageBody> self(this);
  fill_();
  if (!self) return;  // the page has closed itself
  for (auto& [key, element] : std::exchange(held_, {})) bury(std::move(element));
  filling_ = false;
  fit();
}

// ── Fitting ─────────────────────────────────────────────────────────────────────────────────────

void PageBody::on_enter() {
  tree()->view_resized.connect(this, &PageBody::fit);
  if (Control* window = window_around(*this)) window->look_changed.connect(this, &PageBody::fit);
  tree()->input().focus_changed.connect(*this, [this] { frame_steps(edited() || keyboard_ > 0); });
  fit();
}

// The text field in use here.
Control* PageBody::edited() const {
  Control* focus = in_tree() ? tree()->input().focus() : nullptr;
  return focus && focus->is_inside(*this) ? focus : nullptr;
}

// Follows the on-screen keyboard while it is about this page.
void PageBody::on_frame(double) {
  Control* field = edited();
  const double height = UiKit::keyboard_height(tree()->view_size().y);
  const double keyboard = field ? std::max(std::round(height), 0.0) : 0;
  if (std::exchange(keyboard_, keyboard) != keyboard) {
    fit();
    if (field && field->is_inside(*area_)) area_->show(*field);
  }
  if (!field) frame_steps(false);
}

void PageBody::fit() {
  if (!in_tree()) return;
  constexpr float GAP = UiKit::GAP, FOOT_PAD = 14;
  // The bar between two columns runs in the middle.
  constexpr float BEHIND_BAR = (GAP - UiKit::SCROLLBAR) / 2;
  const Control* window = window_around(*this);
  const Box* box = window ? window->look_box("panel") : nullptr;
  Edges edge = box ? box->margin : Edges{};
  for (float* side : {&edge.left, &edge.right, &edge.bottom}) *side = std::ceil(*side);
  Edges safe = SafeInsets::margins(tree());
  const float keyboard = static_cast<float>(keyboard_);
  if (keyboard > 0) safe.bottom = 0;
  const Vec2 view = tree()->view_size();
  const double room = view.x - edge.left - edge.right;

  const double half = std::min(SIDE_WIDTH, std::floor((room - GAP) / 2));
  const double side_width = std::max(half, side_->least_width());
  const bool wide =
      room >= BOTH_WIDTH && view.x > view.y && side_width + GAP + column_->least_width() <= room;
  Element* side_place = wide ? static_cast<Element*>(side_area_) : pile_;
  if (side_->parent() != side_place) {
    side_->move_under(*side_place, false);
    side_->move_to(0);
  }
  const bool has_side = side_->child_count() > 0, both = wide && has_side;
  side_->visible(has_side);
  side_area_->visible(both);
  head_room_->visible(
      std::ranges::any_of(head_->children(), [](const Element* part) { return part->visible(); }));
  foot_->visible(foot_->child_count() > 0);
  decisions_->visible(decisions_->child_count() > 0);
  const bool has_foot = with_foot_ && (foot_->visible() || decisions_->visible());
  foot_plate_->visible(has_foot);

  // What a single column leaves free on each side.
  const float free =
      both || full_width_ ? 0 : std::max(0.0f, std::floor(float(room - LINE_WIDTH) / 2));
  const float below = has_foot || keyboard > 0 ? GAP : std::max(edge.bottom, GAP);
  head_room_->margins({free, GAP, free, 0});
  halves_->margins({-edge.left, 0, -edge.right, keyboard - edge.bottom});
  if (both) {
    side_area_->least({edge.left + side_width + GAP - BEHIND_BAR, 0});
    pad(*side_area_, {edge.left, GAP, 0, std::max(edge.bottom, GAP)}, GAP - BEHIND_BAR);
  }
  const float left = both ? BEHIND_BAR : edge.left + free;
  pad(*area_, {left, GAP, safe.right, below}, edge.right + free - safe.right);
  // Beside a second column the buttons stand on the page's own ground.
  foot_plate_->look(both ? "PageFoot" : "FooterBar");
  fade_->visible(both);
  foot_room_->margins({left, both ? float(UiKit::GAP_TIGHT) : FOOT_PAD, edge.right + free,
                       safe.bottom + (both ? GAP : FOOT_PAD)});
}

}  // namespace kelbrin
