// The running tree and the order of its frame.
#include "engine/tree.h"

#include <algorithm>

#include "core/clock.h"
#include "core/log.h"
#include "core/messages.h"
#include "draw/shader.h"
#include "engine/camera.h"
#include "engine/control.h"
#include "engine/layer.h"
#include "engine/waits.h"

namespace kelbrin {

Task<> frames(int count) {
  const double begin = Tree::current().time().now;
  for (int i = 0; i < count; ++i) co_await next_frame();
  // A rounding rest must not cost another frame.
  while (Tree::current().time().now - begin < count / 60.0 - 1e-4) co_await next_frame();
}

// ── Who is called in which order ────────────────────────────────────────────────────────────────

void StepList::add(Element& element) {
  elements_.push_back(&element);
  sorted_ = false;
}

void StepList::remove(Element& element) {
  const auto place = std::ranges::find(elements_, &element);
  if (place == elements_.end()) return;
  if (rounds_ == 0) {
    elements_.erase(place);
  } else {
    *place = nullptr;
    holes_ = true;
  }
}

void StepList::sort(Element::Step step) {
  if (holes_) std::erase(elements_, nullptr);
  holes_ = false;
  if (sorted_) return;
  sorted_ = true;
  if (step == Element::EARLY || step == Element::UNHANDLED) {
    std::ranges::sort(elements_, [](auto* a, auto* b) { return b->comes_before(*a); });
    return;
  }
  std::ranges::sort(elements_, [step](auto* a, auto* b) {
    const int first = a->step_order_[step], second = b->step_order_[step];
    return first != second ? first < second : a->comes_before(*b);
  });
}

template <class Call>
void StepList::each(Element::Step step, Call call) {
  if (rounds_ == 0) sort(step);
  ++rounds_;
  const size_t count = elements_.size();
  for (size_t i = 0; i < count; ++i) {
    Element* element = elements_[i];
    if (!element || (element->when_seen_ && !element->seen_) || element->is_paused()) continue;
    if (!call(*element)) break;
  }
  --rounds_;
}

void Input::early(InputEvent& event) {
  tree_.steps_[Element::EARLY].each(Element::EARLY, [&event](Element& element) {
    element.on_early_input(event);
    return !event.consumed;
  });
}

void Input::unhandled(InputEvent& event) {
  tree_.steps_[Element::UNHANDLED].each(Element::UNHANDLED, [&event](Element& element) {
    element.on_unhandled_input(event);
    return !event.consumed;
  });
}

void Tree::order_changed() {
  for (StepList& list : steps_) list.reorder();
}

// ── Life ────────────────────────────────────────────────────────────────────────────────────────

Tree::Tree() : input_(*this), stage_(*this), root_(std::make_unique<Element>()) {
  current_ = this;
  root_->name("root");
  root_->enter_tree(*this);
  theme_version_ = theme().version();
  messages().changed.connect(*root_, [this] { refresh_looks(); });
}

Tree::~Tree() {
  root_->clear();
  root_->leave_tree();
  destroy_buried();
  root_.reset();
  destroy_buried();
  if (current_ == this) current_ = nullptr;
}

Tree& Tree::current() {
  return *current_;
}

void Tree::view(Vec2 size, double pixels) {
  pixels_ = pixels;
  if (size == view_size_) return;
  view_size_ = size;
  for (Element* e = root_.get(); e; e = root_->next_below(e == root_.get() ? nullptr : e)) {
    if (!e->is(Kind::CONTROL) && e->controls_) e->ask_arranging();
  }
  view_resized();
}

void Tree::paused(bool on) {
  if (on == paused_) return;
  input_.take_all_away();
  paused_ = on;
}

Camera* Tree::camera() const {
  Camera* camera = camera_.get();
  return camera && camera->in_tree() ? camera : nullptr;
}

Transform Tree::camera_transform() const {
  const Camera* camera = this->camera();
  return camera ? camera->field_to_view() : Transform{};
}

std::vector<Element*> Tree::group(std::string_view name) const {
  const auto found = groups_.find(std::string(name));
  return found == groups_.end() ? std::vector<Element*>() : found->second;
}

void Tree::enter_layer(Layer& layer) {
  layers_.push_back(&layer);
  layer.shown_ = ++layers_shown_;
  layers_sorted_ = false;
}

void Tree::show_layer(Layer& layer) {
  layer.shown_ = ++layers_shown_;
  layers_sorted_ = false;
}

const std::vector<Layer*>& Tree::layers() {
  if (!layers_sorted_) {
    std::ranges::sort(layers_, [](const Layer* a, const Layer* b) {
      return a->number_ != b->number_ ? a->number_ < b->number_ : a->shown_ < b->shown_;
    });
    layers_sorted_ = true;
  }
  return layers_;
}

void Tree::field_moves(Vec2 from, Vec2 to) {
  constexpr double SLOW = 40;  // view units a second: two pixels a picture, when it is a calm one
  const Camera* camera = this->camera();
  if (camera && from.distance(to) * camera->zoom() > SLOW * time_.scaled &&
      camera->seen_rect().contains(to))
    moved_ = time_.now;
}

double Tree::enough_pictures() const {
  constexpr double STILL = 0.5;  // seconds
  if (rest_.frame != time_.number) return 0;
  return time_.now - moved_ > STILL ? rest_.enough : LIVELY;
}

void Tree::set_shader_time(double seconds) {
  time_.shader = shader_globals().time = seconds;
}

// ── One frame ───────────────────────────────────────────────────────────────────────────────────

void Tree::frame(double seconds) {
  time_.number++;
  time_.real = seconds;
  time_.scaled = seconds * time_scale_;
  time_.now += seconds;
  set_shader_time(time_.shader + time_.scaled);
  counts_.arranged = counts_.recorded = 0;
  // Waits that begin from here on are for the next frame.
  frame_flip_ ^= 1;

  const bool measured = frame_measured.receivers() > 0;
  double last = measured ? clock().steady() : 0;
  costs_ = {};
  const auto took = [measured, &last](double& part) {
    if (!measured) return;
    const double now = clock().steady();
    part += now - std::exchange(last, now);
  };

  hand_over();
  input_.deliver_waiting();
  next_frame_[frame_flip_ ^ 1].advance(0);
  took(costs_.preparing);
  run_fixed_steps();
  took(costs_.fixed_steps);
  steps_[Element::FRAME].each(Element::FRAME, [this](Element& element) {
    element.on_frame(time_.scaled);
    return true;
  });
  took(costs_.frame_steps);
  if (animations_.count() > 0) moved_ = time_.now;
  animations_.advance(time_.scaled);
  if (!paused_) timed_.advance(time_.scaled);
  real_timed_.advance(time_.real);
  finish();
  if (std::exchange(controls_moved_, false) || counts_.arranged > 0) input_.follow_layout();
  destroy_buried();
  record();
  if (!late_.empty()) {
    // Calls asked for by drawings.
    finish();
    record();
  }
  took(costs_.preparing);
}

void Tree::frame_drawn(double drawing) {
  if (frame_measured.receivers() > 0) {
    costs_.drawing = drawing;
    frame_measured(costs_);
  }
  drawn_flip_ ^= 1;
  drawn_[drawn_flip_ ^ 1].advance(0);
}

void Tree::run_fixed_steps() {
  fixed_rest_ += time_.scaled;
  for (int i = 0; i < MOST_FIXED_STEPS && fixed_rest_ > FIXED_STEP - 1e-9; ++i) {
    fixed_rest_ -= FIXED_STEP;
    steps_[Element::FIXED].each(Element::FIXED, [](Element& element) {
      element.on_fixed_step(FIXED_STEP);
      return true;
    });
  }
  // What does not fit into the frame is lost: catching up would only make the next one longer.
  if (fixed_rest_ > FIXED_STEP) fixed_rest_ = 0;
}

void Tree::finish() {
  for (int round = 0; round < MOST_ROUNDS; ++round) {
    bool open = run_late_calls();
    open |= stage_.perform();
    if (theme_version_ != theme().version()) refresh_looks();
    if (!open && !root_->arrange_below_ && resized_.empty()) break;
    arrange();
  }
}

void Tree::later(const Owner& owner, std::function<void()> call) {
  late_.push_back({owner.life(), std::move(call)});
}

bool Tree::run_late_calls() {
  if (late_.empty()) return false;
  // Calls that are added meanwhile run in the same go; a call may move the list.
  for (size_t i = 0; i < late_.size(); ++i) {
    if (!late_[i].owner.alive()) continue;
    const std::function<void()> call = std::move(late_[i].call);
    call();
  }
  late_.clear();
  return true;
}

void Tree::destroy_buried() {
  while (!buried_.empty()) {
    const std::vector<std::unique_ptr<Element>> gone = std::exchange(buried_, {});
  }
}

// ── Layout ──────────────────────────────────────────────────────────────────────────────────────

void Tree::arrange() {
  if (arranging_) return;
  for (int round = 0; round < MOST_ROUNDS && root_->arrange_below_; ++round) {
    arranging_ = true;
    place(*root_);
    arranging_ = false;
    // The signals come after the whole pass, since their receivers may change the tree.
    const std::vector<Weak<Control>> resized = std::exchange(resized_, {});
    const std::vector<Weak<Control>> arranged = std::exchange(arranged_, {});
    for (const auto& control : resized) {
      if (!control || !control->in_tree()) continue;
      control->size_told_ = true;
      control->on_resized();
      if (control) control->resized();
    }
    for (const auto& control : arranged) {
      if (control && control->in_tree()) control->arranged();
    }
  }
}

// Places what is open here and below. Nobody else's code runs meanwhile but measuring and
// arranging.
void Tree::place(Element& element) {
  const bool own = std::exchange(element.arrange_self_, false);
  element.arrange_below_ = false;
  if (own) {
    ++counts_.arranged;
    element.arrange_children();
  }
  for (Element* child : element.children_) {
    if (child->arrange_self_ || child->arrange_below_) place(*child);
  }
}

void Tree::refresh_looks() {
  theme_version_ = theme().version();
  tell_looks(*root_);
}

void Tree::tell_looks(Element& element) {
  // Receivers of look changes may add and remove elements.
  std::vector<Weak<Element>> controls;
  for (Element* e = &element; e; e = element.next_below(e == &element ? nullptr : e)) {
    if (e->is(Kind::CONTROL)) controls.emplace_back(e);
  }
  for (auto& control : controls) {
    if (control) static_cast<Control*>(control.get())->look_may_differ();
  }
}

// ── Recording ───────────────────────────────────────────────────────────────────────────────────

void Tree::record() {
  recording_.swap(to_record_);
  // Neighbours in the list mostly have the same parent.
  const Element* parent = nullptr;
  const Transform to_pixels = Transform::scale({pixels_, pixels_});
  Transform from_parent = to_pixels;
  for (const Weak<Element>& waiting : recording_) {
    Element* element = waiting.get();
    // What is hidden keeps its wish and is recorded when it shows.
    if (!element || !element->seen_ || !element->wants_drawing_) continue;
    element->wants_drawing_ = false;
    ++counts_.recorded;
    if (element->parent_ && element->parent_ != parent) {
      parent = element->parent_;
      from_parent = to_pixels * parent->view_transform();
    }

    Canvas& canvas = element->record_ ? *element->record_ : scratch_;
    canvas.begin(from_parent * element->local_transform(), element->is(Kind::CONTROL));
    for (const Element* e = element; e; e = e->parent_) {
      if (!e->has_sampling_) continue;
      canvas.set_sampling(e->sampling_);
      break;
    }
    element->on_draw(canvas);
    // Most elements never draw anything: only the others get a record, a copy without spare room.
    if (!element->record_ && !scratch_.empty()) {
      element->record_ = std::make_unique<Canvas>(scratch_);
    }
  }
  recording_.clear();
}

}  // namespace kelbrin
