// Filling a page, and fitting it to its window.
#include "kit/page_body.h"

#include <algorithm>
#include <cmath>

#include "engine/tree.h"
#include "game/change_topic.h"
#include "kit/page_parts.h"
#include "kit/page_room.h"
#include "kit/platform_variant.h"
#include "kit/safe_insets.h"
#include "kit/ui_rules.h"

namespace kelbrin {

namespace {

// A page is kept up to date in two steps, filling and fitting. open and refresh lead to fill,
// which empties the parts, lets the page's own function make them anew and ends in fit. fit takes
// the view, the window's edges and the keyboard, chooses one column or two and sets the margins;
// it also runs alone when children, view or keyboard change. If the columns or the view's shape
// have changed, fit asks for a refresh in turn, since the page may build other content for them.
// While filling_ is set, changed children do not start a fit.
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
  // Nothing is set when both values already hold, so repeated fits do not hand the area a new box
  // each time.
  if (present && present->margin == edges && area.look_constant("scrollbar_h_separation") == gap) {
    return;
  }
  area.own("panel", std::make_shared<Box>(edges))->own("scrollbar_h_separation", gap);
}

// What is read stands still when something comes or goes above it. Rows are made anew each time;
// they are known again by what they do when they are pressed.
void hold_rows(ScrollArea& area, const std::function<void()>& change) {
  PressMark mark;
  // With no mark yet, this picks the first seen row whose top is not above the area's: for an area
  // at 100 and rows at 60 and 140, the second. Later calls look for the same mark among the new
  // rows and give null if it is gone.
  const auto row = [&]() -> const Control* {
    for (const Control* one : area.all_below<Control>()) {
      const PressMark here = one->press_mark();
      if (here.empty() || !one->seen()) continue;
      if (mark.empty() ? one->view_rect().y >= area.view_rect().y : here == mark) {
        mark = here;
        return one;
      }
    }
    return nullptr;
  };
  // At its top a list shows what is new.
  area.offset().y > 0 ? area.hold(row, change) : change();
}

}  // namespace

// Side and list beside each other, and the foot below both or below the list alone.
class PageBody::Frame : public Container {
 public:
  Frame() {
    side_ = add<ScrollArea>();
    list_ = add<ScrollArea>();
    foot_ = add<Panel>();
  }
  ScrollArea* side() const { return side_; }
  ScrollArea* list() const { return list_; }
  Panel* foot() const { return foot_; }
  // A width of 0: there is no side.
  void plan(double side_width, bool foot_below_both) {
    // fit calls this each time it runs; an unchanged plan must not ask for a new layout.
    if (side_width == side_width_ && foot_below_both == foot_below_both_) return;
    side_width_ = side_width;
    foot_below_both_ = foot_below_both;
    content_changed();
  }

 protected:
  // For a side of 400, a list of 500 and a foot of 600, a foot below both needs max(900, 600) =
  // 900, a foot below the list 400 + 600 = 1000.
  double width_of(bool natural) const override {
    const double list = Container::width_of(*list_, natural), foot = foot_width(natural);
    return foot_below_both_ ? std::max(side_width_ + list, foot)
                            : side_width_ + std::max(list, foot);
  }
  // Side and list scroll, so the foot alone sets the least height.
  double measure_height(double width) const override { return foot_height(width); }
  void arrange() override {
    // In a room of 1000 by 700 with a side of 400 and a foot of 60, a foot below both is 1000 wide
    // and both areas are 640 high. Below the list alone it is 600 wide, starts at 400, and the
    // side keeps its 700.
    const Vec2 room = size();
    const double foot = foot_height(room.x), above = room.y - foot;
    const double foot_x = foot_below_both_ ? 0 : side_width_;
    put(*side_, {0, 0, side_width_, foot_below_both_ ? above : room.y});
    put(*list_, {side_width_, 0, room.x - side_width_, above});
    put(*foot_, {foot_x, above, room.x - foot_x, foot});
  }

 private:
  double foot_width(bool natural) const {
    return foot_->is_laid_out() ? Container::width_of(*foot_, natural) : 0;
  }
  double foot_height(double width) const {
    if (!foot_->is_laid_out()) return 0;
    return foot_->least_height(foot_below_both_ ? width : width - side_width_);
  }
  ScrollArea* side_;
  ScrollArea* list_;
  Panel* foot_;
  double side_width_ = 0;
  bool foot_below_both_ = true;
};

PageBody::PageBody(std::function<void()> fill) : fill_(std::move(fill)) {
  gap(0);
  expand_y();
  head_room_ = add<Margins>();
  head_ = head_room_->add<Column>()->look(UiKit::BLOCKS);

  frame_room_ = add<Margins>()->expand_y();
  frame_ = frame_room_->add<Frame>();
  side_area_ = frame_->side()->y_scroll(Scroll::KEPT)->visible(false);
  area_ = frame_->list()->y_scroll(Scroll::KEPT);
  side_area_->deputy(area_);
  side_pile_ = side_area_->add<Column>()->look(UiKit::BLOCKS);
  pile_ = area_->add<Column>()->look(UiKit::BLOCKS);
  // In a single column the three parts stand in this order; fit moves side_ and more_ over to
  // side_pile_ when there are two.
  side_ = pile_->add<Column>()->look(UiKit::BLOCKS);
  column_ = pile_->add<Column>()->look(UiKit::BLOCKS);
  more_ = pile_->add<Column>()->look(UiKit::BLOCKS);

  foot_plate_ = frame_->foot()->look("FooterBar");
  foot_room_ = foot_plate_->add<Margins>();
  foot_ = foot_room_->add<PageFoot>();
  constexpr float FADE = 24, ABOVE = UiKit::GAP_TIGHT;
  // It hangs over the list just above the foot, outside the layout, so it adds nothing to the
  // foot's height.
  fade_ = foot_->add<Plate>()->look("PageFade")->pointer(Pointer::IGNORE)->laid_out(false);
  fade_->anchors({0, 0, 1, 0})->offsets({-2, -ABOVE - FADE, 2, -ABOVE});

  // A refresh holds the rows in place, whereas open fills directly and restores the scroll place
  // itself.
  refresh_ = add<Refresh>([this] {
    hold_rows(*area_, [this] {
      this->fill();
      // Measured next: a note above the rows is higher with the plate that the rules give it.
      if (UiRules* rules = UiRules::find()) rules->style_added();
    });
  });
  for (Element* part : parts()) {
    part->children_changed.connect(*this, [this] {
      if (!filling_) fit();
    });
  }
  // Watched separately, because the head is not one of the parts that fill clears.
  head_->children_changed.connect(*this, [this] {
    if (!filling_) fit();
  });
}

// Filled anew each time.
std::array<Element*, 5> PageBody::parts() const {
  return {side_, column_, more_, foot_->numbers(), foot_->buttons()};
}

PageBody* PageBody::side_share(double share) {
  if (std::exchange(side_share_, share) != share) fit();
  return this;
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
  return foot_->buttons()->add(UiKit::button(std::move(text), role))->expand_x();
}

void PageBody::decided(Text text) {
  foot_->buttons()->add(UiKit::remark(std::move(text), UiKit::OK))->expand_x();
}

// ── Filling ─────────────────────────────────────────────────────────────────────────────────────

void PageBody::open(std::string view) {
  // The place is stored under the old view's name before view_ changes. Scrolling back waits until
  // after fill, when the content is there again; a view without a stored place starts at its top.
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
  // An empty list stands for all topics, so TIME is added only to a list that has some; otherwise
  // the page would listen to TIME alone.
  if (!topics.empty()) topics.push_back(ChangeTopic::TIME);
  changed.connect(*this, [this, topics = std::move(topics)](const std::string& topic) {
    if (topics.empty() || std::ranges::find(topics, topic) != topics.end()) refresh();
  });
  return this;
}

void PageBody::fill() {
  filling_ = filled_ = true;
  // Kept elements are taken out before the parts are cleared, or they would go with the rest.
  // During fill_, `keep` fetches them from held_ by key and notes them in kept_ for the next
  // filling.
  for (auto& [key, element] : std::exchange(kept_, {})) {
    if (element && element->is_inside(*this)) held_[key] = element->take_out();
  }
  for (Element* part : parts()) part->clear();
  const Weak<PageBody> self(this);
  fill_();
  if (!self) return;  // the page has closed itself
  // What the page did not ask for again with `keep` is let go here.
  for (auto& [key, element] : std::exchange(held_, {})) bury(std::move(element));
  filling_ = false;
  fit();
}

// ── Fitting ─────────────────────────────────────────────────────────────────────────────────────

void PageBody::on_enter() {
  tree()->view_resized.connect(this, &PageBody::fit);
  if (Control* window = window_around(*this)) window->look_changed.connect(this, &PageBody::fit);
  // Steps also go on while keyboard_ is above 0, so that on_frame can set it back to 0 after the
  // field has lost the focus.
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
  // A keyboard counts only while a field of this page has the focus. Rounding keeps changes of a
  // fraction of a unit from causing a fit each.
  const double keyboard = field ? std::max(std::round(height), 0.0) : 0;
  if (std::exchange(keyboard_, keyboard) != keyboard) {
    fit();
    if (auto* area = field ? field->above<ScrollArea>() : nullptr) area->show(*field);
  }
  if (!field) frame_steps(false);
}

// Of the side beside the column; 0 where they must lie above each other.
double PageBody::side_width(double room) const {
  if (!has_columns_ || side_->child_count() == 0 || column_->child_count() == 0) return 0;
  const double least = std::max(side_->least_width(), more_->least_width());
  const double most = room - pile_->gap() - column_->least_width();
  // Too little room for both least widths puts the parts above each other. This also keeps the
  // bounds of the last clamp in order.
  if (least > most) return 0;
  // With a share of 0.41, a room of 1280 gives 524, while a room of 912 gives 373 and is raised to
  // SIDE_LEAST, 376.
  const double wanted = std::clamp(std::floor(room * side_share_), SIDE_LEAST, SIDE_MOST);
  return std::clamp(wanted, least, most);
}

void PageBody::fit() {
  if (!in_tree()) return;
  const Control* window = window_around(*this);
  const Box* box = window ? window->look_box("panel") : nullptr;
  Edges edge = box ? box->margin : Edges{};
  for (float* side : {&edge.left, &edge.right, &edge.bottom}) *side = std::ceil(*side);
  Edges safe = SafeInsets::margins(tree());
  const float keyboard = static_cast<float>(keyboard_);
  // The keyboard covers the bottom inset, so keeping clear of both would leave a double gap.
  if (keyboard > 0) safe.bottom = 0;
  const auto gap = static_cast<float>(pile_->gap());
  // The bar between two columns runs in the middle.
  const float behind_bar = (gap - UiKit::SCROLLBAR) / 2;
  const double whole = tree()->view_size().x - edge.left - edge.right;
  const double both_most =
      PlatformVariant::folder() == "pc" ? DESK_WIDTH : SIDE_MOST + gap + LINE_WIDTH;
  const ViewShape shape = view_shape(tree()->view_size());
  const bool has_columns = whole >= BOTH_WIDTH;
  // Compared before the new values are stored. The refresh is merely asked for, so the present
  // content is still fitted below.
  if (filled_ && (shape != shape_ || has_columns != has_columns_)) refresh();
  shape_ = shape;
  has_columns_ = has_columns;

  const double side = side_width(std::min(whole, both_most));
  const bool both = side > 0;
  // What the page leaves free on each side.
  const double most = full_width_ || both ? both_most : LINE_WIDTH;
  const float free = std::max(0.0f, std::floor(float(whole - most) / 2));

  Column* around_side = both ? side_pile_ : pile_;
  // Moved parts are appended, hence side_ goes to the front, before column_ in the single pile,
  // and more_ stays last.
  if (side_->parent() != around_side) {
    side_->move_under(*around_side, false);
    side_->move_to(0);
    more_->move_under(*around_side, false);
  }
  side_area_->visible(both);
  // Empty parts are hidden, and has_foot below relies on it when it asks whether the buttons are
  // visible.
  for (Element* part : parts()) part->visible(part->child_count() > 0);
  head_room_->visible(
      std::ranges::any_of(head_->children(), [](const Element* part) { return part->visible(); }));
  const std::span<Element* const> numbers = foot_->numbers()->children();
  const bool has_foot = with_foot_ && (!numbers.empty() || foot_->buttons()->visible());
  foot_plate_->visible(has_foot);
  // A reason alone stays with the buttons that it blocks.
  const bool has_numbers =
      !std::ranges::all_of(numbers, [](const Element* part) { return part->is(Kind::LABEL); });
  const bool beside_list = both && !has_numbers;

  const float below = has_foot || keyboard > 0 ? gap : std::max(edge.bottom, gap);
  head_room_->margins({free, gap, free, 0});
  // Negative margins undo the window's own, so the areas reach its edges and their content is
  // indented again by `pad`. With a keyboard of 300 and a bottom edge of 20, the margin of 280
  // ends the frame 300 above the window's edge.
  frame_room_->margins({-edge.left, 0, -edge.right, keyboard - edge.bottom});
  // With a left edge of 20, no free room, a side of 524, a gap of 24 and behind_bar 8, the side
  // area is 560 wide. The list's content starts 8 further, at 568 = 20 + 524 + 24.
  frame_->plan(both ? edge.left + free + side + gap - behind_bar : 0, !beside_list);
  if (both) {
    const float side_below = beside_list ? std::max(edge.bottom, gap) : gap;
    pad(*side_area_, {edge.left + free, gap, 0, side_below}, gap - behind_bar);
  }
  const float left = both ? behind_bar : edge.left + free;
  // The two values for the right add up to edge.right + free, split so that the bar stands clear
  // of the safe inset.
  pad(*area_, {left, gap, safe.right, below}, edge.right + free - safe.right);

  constexpr float FOOT_PAD = UiKit::GAP_TIGHT;
  foot_->beside(has_numbers && has_columns_);
  // Beside a second column the buttons stand on the page's own ground.
  foot_plate_->look(beside_list ? "PageFoot" : "FooterBar");
  fade_->visible(beside_list);
  // Beside the list the foot starts at the same `left` as the rows, so buttons and rows line up.
  foot_room_->margins({beside_list ? left : edge.left + free, FOOT_PAD, edge.right + free,
                       safe.bottom + (beside_list ? gap : FOOT_PAD)});
}

}  // namespace kelbrin
