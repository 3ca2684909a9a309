#include "base/building_overlay.h"

#include <algorithm>

#include "base/building_view.h"
#include "core/message_id.h"
#include "engine/tree.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/item_rules.h"
#include "game/time_text.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {

constexpr double BUBBLE_SHARE = 0.08;  // of the storage, from which on it asks to be collected
constexpr double NAMES_ZOOM = 1.1;     // from which on all buildings show their names
constexpr double TAG_GAP = 4;          // between the plot's south corner and the level
constexpr Color TOO_DEAR{1, 0.72f, 0.68f};
constexpr Color SHADE = Chrome::PAGE;

// A round sign with the resource in it, and a point that shows what it belongs to.
class CollectBubble : public Button {
 public:
  CollectBubble() {
    icon_fits();
    least({SIDE, SIDE + POINT})->fit_x(Fit::CENTRE);
  }
  std::string_view kind() const override { return "CollectBubble"; }

 protected:
  void on_draw(Canvas& canvas) override {
    constexpr Color RIM{1, 1, 1}, TOP = Color::rgb(0xFFF6D8), FOOT = Color::rgb(0xE3B850);
    const float pressed = held_down() ? 0.15f : 0;
    const auto disc = [&canvas](double inset, const Color& fill, const Color& below) {
      const Rect rect = Rect{0, 0, SIDE, SIDE}.grown(-inset);
      const auto radius = float(rect.w / 2);
      canvas.box(rect, {.fill = fill,
                        .fill_below = below,
                        .radius = {radius, radius, radius, radius},
                        .shadow_color = Color{0, 0, 0, inset ? 0.0f : 0.45f},
                        .shadow_size = 8,
                        .shadow_offset = {0, 5}});
    };
    const auto point = [&canvas](double half, double top, double tip, const Color& color) {
      canvas.polygon(
          std::array<Vec2, 3>{{{SIDE / 2 - half, top}, {SIDE / 2 + half, top}, {SIDE / 2, tip}}},
          color);
    };
    disc(0, SHADE, SHADE);
    point(15, SIDE - 6, SIDE + POINT, SHADE);
    point(11, SIDE - 6, SIDE + POINT - 4, RIM);
    disc(2, RIM, RIM);
    disc(5, TOP.darken(pressed), FOOT.darken(pressed));
    canvas.picture(icon(), Rect::around({SIDE / 2, SIDE / 2}, {56, 56}));
  }

 private:
  static constexpr double SIDE = 76, POINT = 12;
};

Label* sign(Element& parent, int size) {
  Label* label = parent.add<Label>(Text(), size, UiKit::TEXT);
  return label->font(Font::bold())->align(TextAlign::CENTRE);
}

// What finishes a build sooner, or asks others to.
std::string_view timer_action(const GameCore& core, std::string_view slot, const View<Job>& job) {
  if (BaseRules::remaining(core, job) <= BaseRules::free_seconds(core)) return "free";
  const bool helps =
      Features::on("alliance") && AllianceRules::can_request(core, ItemRules::build_timer(slot));
  return helps ? "help" : "speed";
}

}  // namespace

// The same button does one thing after another.
class BuildingOverlay::TimerButton : public Button {
 public:
  PressMark press_mark() const override {
    return PressMark([] {}, action_);
  }
  const std::string& action() const { return action_; }
  void show(std::string_view action) {
    action_ = action;
    text(action == "free" ? "Free"_t : action == "help" ? "Help"_t : "Speed up"_t);
  }

 private:
  std::string action_;
};

BuildingOverlay::BuildingOverlay(const BuildingView& view) : view_(view) {
  name("Overlay_" + view.slot_id());
  float_ = add<Element>();
  float_->draw_order(SIGNS);
  stack_ = float_->add<Column>()->gap(4)->growth({0.5, 1});
  stack_->name("Stack")->place({})->pointer(Pointer::IGNORE);
  name_ = sign(*stack_, 23)->name("Name")->outline(3, SHADE);
  build_timer();
  build_plate();
  bubble_ = stack_->add<CollectBubble>();
  bubble_->name("Bubble");
  bubble_->on_press([this] { collect_pressed(view_.slot_id()); });
  const std::string_view resource = Buildings::produces(view.type_id());
  if (!resource.empty()) bubble_->icon(Texture::load(Res::icon(resource)));

  tag_ = add<Panel>()->name("Tag")->look("FieldTag")->pointer(Pointer::IGNORE);
  tag_->growth({0.5, 0});
  level_ = sign(*tag_, 19)->name("Level");
}

void BuildingOverlay::build_timer() {
  timer_ = stack_->add<Panel>()->name("Timer")->look("FieldTimer")->pointer(Pointer::IGNORE);
  timer_->fit_x(Fit::CENTRE);
  Row* row = timer_->add<Row>()->gap(6)->pointer(Pointer::IGNORE);
  bar_ = row->add<ProgressBar>(0, 1)->name("Bar")->look("FieldProgress")->least({124, 32});
  bar_->fit_y(Fit::CENTRE)->pointer(Pointer::IGNORE);
  time_ = sign(*bar_, 18)->name("Time")->outline(3, SHADE)->fill();
  action_ = row->add<TimerButton>()->name("Action")->look("FieldAction");
  action_->least({0, UiKit::TOUCH});
  action_->on_press([this] { action_pressed(view_.slot_id(), action_->action()); });
}

void BuildingOverlay::build_plate() {
  plate_ = stack_->add<Panel>()->name("Plate")->look("FieldPlate")->pointer(Pointer::IGNORE);
  plate_->fit_x(Fit::CENTRE);
  Column* lines = plate_->add<Column>()->gap(0)->pointer(Pointer::IGNORE);
  plate_name_ = sign(*lines, 20);
  price_ = sign(*lines, 18)->name("PlateText")->color(UiKit::GOLD);
}

// ── What they say ───────────────────────────────────────────────────────────────────────────────

void BuildingOverlay::refresh(const GameCore& core) {
  const std::string& slot = view_.slot_id();
  const int64_t level = BaseRules::level(core, slot);
  const View<Job> job = BaseRules::build_of(core, slot);
  const double room = BaseRules::capacity(core, slot);
  const bool collects = level > 0 && bubble_->icon() && room > 0 &&
                        BaseRules::pending(core, slot) >= BUBBLE_SHARE * room;
  // What a finger holds down stays what it was.
  const std::string action(job.empty()            ? std::string_view()
                           : action_->held_down() ? action_->action()
                                                  : timer_action(core, slot, job));
  const std::string before = timer_->visible() ? action_->action() : std::string();
  if (in_tree() && (action != before || collects != bubble_->visible())) {
    tree()->input().surprise();
  }
  level_->text(std::to_string(level));
  show_name();
  // A locked plot is shown only when something leads there; then it tells what it waits for.
  plate_->visible(level <= 0 && job.empty() &&
                  (BaseRules::unlocked(core, slot) || view_.selected()));
  if (plate_->visible()) refresh_plate(core);
  timer_->visible(!job.empty());
  if (timer_->visible()) refresh_timer(core, job);
  if (action != action_->action()) action_->show(action);
  bubble_->visible(collects);
  frame_steps(true);
  place();
}

void BuildingOverlay::refresh_plate(const GameCore& core) {
  const ResourceCost cost = Buildings::cost(view_.type_id(), 1);
  const bool open = BaseRules::unlocked(core, view_.slot_id());
  plate_name_->text(Buildings::name_of(view_.type_id()));
  price_->text(open ? Res::cost_text(cost) : BaseRules::block_reason(core, view_.slot_id()));
  plate_->tint(core.can_pay(cost) ? Color{} : TOO_DEAR);
}

void BuildingOverlay::refresh_timer(const GameCore& core, const View<Job>& job) {
  const double left = BaseRules::remaining(core, job);
  bar_->value(clamp01(1 - left / std::max(job.num("total", 1), 0.001)));
  time_->text(clock_text(left));
}

void BuildingOverlay::show_name() {
  const bool shown = view_.level() > 0 && (view_.selected() || zoom_ >= NAMES_ZOOM);
  name_->visible(shown);
  if (shown) name_->text(Buildings::name_of(view_.type_id()));
}

bool BuildingOverlay::wants_collecting() const {
  return bubble_->visible();
}

// ── Where they stand ────────────────────────────────────────────────────────────────────────────

void BuildingOverlay::zoom(double zoom) {
  zoom_ = std::max(zoom, 0.05);
  scale(1 / zoom_);
  show_name();
  place();
}

void BuildingOverlay::place() {
  position(view_.top_point());
  const Vec2 foot = level_foot(raised_);
  tag_->place({foot.x, foot.y, 0, 0});
}

// The middle of the level's upper edge.
Vec2 BuildingOverlay::level_foot(bool raised) const {
  const Vec2 south = view_.on_field(view_.rect().real().end());
  const double shift = raised ? -TAG_GAP - tag_->least_size().y : TAG_GAP;
  return (south - position()) * zoom_ + Vec2{0, shift};
}

Rect BuildingOverlay::room() const {
  const Control* const signs[] = {name_, timer_, plate_, bubble_};
  if (std::ranges::none_of(signs, [](const Control* sign) { return sign->visible(); })) return {};
  const Vec2 size = stack_->least_size();
  return {-size.x / 2, -size.y, size.x, size.y};
}

double BuildingOverlay::height() const {
  return stack_->least_size().y;
}

Rect BuildingOverlay::level_room(bool raised) const {
  if (view_.level() <= 0) return {};
  const Vec2 size = tag_->least_size(), foot = level_foot(raised);
  return {foot.x - size.x / 2, foot.y, size.x, size.y};
}

void BuildingOverlay::show_level(bool on) {
  level_shown_ = on;
  tag_->visible(level_shown_ && !level_below_);
}

void BuildingOverlay::raise_level(bool on) {
  if (std::exchange(raised_, on) != on) place();
}

bool BuildingOverlay::covers(Vec2 view_point) const {
  const Control* const plates[] = {name_, timer_, plate_, tag_};
  return std::ranges::any_of(plates, [view_point](const Control* plate) {
    return plate->seen() && plate->covers(view_point);
  });
}

void BuildingOverlay::keep_aside(Vec2 by) {
  aside_ = by;
  if (aside_ != shown_aside_) frame_steps(true);
}

void BuildingOverlay::step_back(bool on) {
  if (std::exchange(back_, on) != on) frame_steps(true);
}

void BuildingOverlay::below_hud(bool signs, bool level) {
  if (std::exchange(below_, signs) != signs) frame_steps(true);
  if (std::exchange(level_below_, level) != level) show_level(level_shown_);
}

// The bubble floats; everything glides to where it has room.
void BuildingOverlay::on_frame(double seconds) {
  const double share = std::min(10 * seconds, 1.0);
  shown_aside_ = shown_aside_.lerp(aside_, share);
  if (shown_aside_.distance(aside_) < 0.25) shown_aside_ = aside_;
  const bool back = back_ || below_;
  const float opacity = std::clamp(float_->opacity() + float(back ? -share : share), 0.0f, 1.0f);
  float_->opacity(opacity)->visible(opacity > 0);
  double bob = 0;
  if (bubble_->visible()) {
    clock_ += seconds;
    bob = 5 * std::sin(3 * clock_);
  } else if (shown_aside_ == aside_ && opacity == (back ? 0 : 1)) {
    frame_steps(false);
  }
  float_->position(shown_aside_ + Vec2{0, bob});
}

}  // namespace kelbrin
