// Outside taps, the back action and the cover of the field.
#include "kit/popups.h"

#include <algorithm>

#include "engine/layer.h"
#include "engine/tree.h"

namespace kelbrin {

namespace {
constexpr std::string_view RULES = "tap_outside", COVER = "ui_cover";

// Things lie above each other by their layers first, whichever was shown last.
int layer_of(const Element& thing) {
  const auto* layer = thing.above<Layer>();
  return layer ? layer->number() : 0;
}
}  // namespace

// ── Outside taps ────────────────────────────────────────────────────────────────────────────────

TapOutside* TapOutside::attach(Control* popup, std::function<void()> on_outside,
                               const std::vector<Control*>& keep) {
  return popup->add(
      std::unique_ptr<TapOutside>(new TapOutside(popup, std::move(on_outside), keep)));
}

TapOutside::TapOutside(Control* popup, std::function<void()> on_outside,
                       const std::vector<Control*>& keep)
    : popup_(popup), on_outside_(std::move(on_outside)), keep_(keep.begin(), keep.end()) {
  join(RULES);
  early_input(true);
}

void TapOutside::on_enter() {
  visibility_changed.connect(this, &TapOutside::popup_changed);
  popup_changed();
}

// The rule is seen exactly when its popup is.
void TapOutside::popup_changed() {
  static uint64_t showings = 0;
  armed_ = false;
  if (popup_->seen()) shown_ = ++showings;
}

void TapOutside::on_early_input(InputEvent& event) {
  if (!event.is_left()) return;
  if (event.pressed) {
    down_ = event.at;
    armed_ = is_topmost() && is_outside(event.at);
    return;
  }
  const bool closes = std::exchange(armed_, false) && !event.cancelled && is_topmost() &&
                      is_outside(event.at) && down_.distance(event.at) <= Tap::SLOP;
  if (!closes) return;
  const auto action = on_outside_;  // which may free this rule
  action();
}

bool TapOutside::is_topmost() const {
  if (!popup_->seen()) return false;
  const auto place = [](const TapOutside& rule) {
    return std::pair(layer_of(*rule.popup_), rule.shown_);
  };
  return std::ranges::none_of(tree()->group(RULES), [&](const Element* other) {
    const auto& rule = *static_cast<const TapOutside*>(other);
    return rule.popup_->seen() && place(rule) > place(*this);
  });
}

bool TapOutside::is_outside(Vec2 point) const {
  const auto holds = [point](const Control* control) {
    return control && control->seen() && control->covers(point);
  };
  return !holds(popup_) && std::ranges::none_of(keep_, [&](const Weak<Control>& control) {
    return holds(control.get());
  });
}

// ── Back ────────────────────────────────────────────────────────────────────────────────────────

namespace {

struct Closable {
  Weak<Element> thing;
  std::function<void()> close;
};

struct BackStack {
  std::vector<Closable> entries;  // the last one is the top
  uint64_t tree = 0, frame = 0;   // of the last `back`
  bool answer = false;

  void drop(uint64_t thing) {
    std::erase_if(entries, [thing](const Closable& entry) {
      return !entry.thing || entry.thing.serial() == thing;
    });
  }
  bool holds(const Element& thing) const {
    return std::ranges::any_of(entries, [&thing](const Closable& entry) {
      return entry.thing.serial() == thing.serial();
    });
  }
};

BackStack& stack() {
  static BackStack stack;
  return stack;
}

}  // namespace

void UiBack::add(Element* shown, std::function<void()> close) {
  const auto update = [shown, close = std::move(close)] {
    // Hidden by something above it, it keeps its place.
    if (!shown->visible()) {
      stack().drop(shown->serial());
    } else if (shown->seen() && !stack().holds(*shown)) {
      stack().entries.push_back({shown, close});
    }
  };
  shown->visibility_changed.connect(*shown, update);
  shown->left.connect(*shown, [shown] { stack().drop(shown->serial()); });
  stack().drop(shown->serial());
  update();
}

bool UiBack::back(int least_layer) {
  if (!Tree::running()) return false;
  Tree& tree = Tree::current();
  BackStack& stack = kelbrin::stack();
  const uint64_t root = tree.root().serial();
  if (stack.tree == root && stack.frame == tree.time().number) return stack.answer;
  stack.tree = root;
  stack.frame = tree.time().number;
  if (tree.input().back_is_late()) return stack.answer = true;
  const Closable* top = nullptr;
  int top_layer = least_layer;
  for (const Closable& entry : stack.entries) {
    if (!entry.thing || !entry.thing->seen()) continue;
    const int layer = layer_of(*entry.thing.get());
    if (layer < top_layer) continue;
    top = &entry;
    top_layer = layer;
  }
  stack.answer = top;
  if (!stack.answer) return false;
  const auto close = top->close;  // which changes the stack
  close();
  tree.input().no_surprise();
  return true;
}

int UiBack::depth() {
  return static_cast<int>(std::ranges::count_if(
      stack().entries, [](const Closable& entry) { return entry.thing && entry.thing->seen(); }));
}

// ── Cover ───────────────────────────────────────────────────────────────────────────────────────

void UiCover::add(Control* control) {
  control->join(COVER);
}

namespace {
bool any_cover(const std::function<bool(const Rect&)>& fits) {
  if (!Tree::running()) return false;
  // Overlay layers stand still, so their controls are asked by their place within the layer.
  return std::ranges::any_of(Tree::current().group(COVER), [&fits](const Element* element) {
    const auto* control = static_cast<const Control*>(element);
    const Vec2 corner = control->canvas_position(), size = control->size();
    return control->seen() && fits({corner.x, corner.y, size.x, size.y});
  });
}
}  // namespace

bool UiCover::at(Vec2 point) {
  return any_cover([point](const Rect& cover) { return cover.contains(point); });
}

bool UiCover::everywhere() {
  // Also while it slides: no bar is as large as the view.
  return any_cover([](const Rect& cover) {
    const Vec2 view = Tree::current().view_size();
    return cover.w >= view.x - 1 && cover.h >= view.y - 1;
  });
}

bool UiCover::hides(const Control& control) {
  const Control* there = control.tree()->input().control_at(control.view_rect().centre());
  return !there || (there != &control && !there->is_inside(control));
}

}  // namespace kelbrin
