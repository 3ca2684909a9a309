// Running animations.
#include "engine/animation.h"

#include <algorithm>
#include <cmath>

#include "core/geometry.h"
#include "engine/control.h"
#include "engine/tree.h"

namespace kelbrin {

double curve_at(Curve curve, double t) {
  switch (curve) {
    case Curve::LINEAR:
      return t;
    case Curve::QUADRATIC_OUT:
      return 1 - (1 - t) * (1 - t);
    case Curve::CUBIC_IN:
      return t * t * t;
    case Curve::CUBIC_OUT:
      return 1 - std::pow(1 - t, 3);
    case Curve::SINE_IN:
      return 1 - std::cos(t * PI / 2);
    case Curve::SINE_OUT:
      return std::sin(t * PI / 2);
    case Curve::SINE_IN_OUT:
      return (1 - std::cos(PI * t)) / 2;
    case Curve::BACK_OUT:
      return 1 + 2.70158 * std::pow(t - 1, 3) + 1.70158 * (t - 1) * (t - 1);
  }
  return t;
}

// ── Properties ──────────────────────────────────────────────────────────────────────────────────

Property opacity_of(Element* e) {
  return {e, "opacity", [e] { return e->opacity(); },
          [e](double v) { e->opacity(static_cast<float>(clamp01(v))); }};
}

Property x_of(Element* e) {
  return {e, "x", [e] { return e->position().x; },
          [e](double v) { e->position({v, e->position().y}); }};
}

Property y_of(Element* e) {
  return {e, "y", [e] { return e->position().y; },
          [e](double v) { e->position({e->position().x, v}); }};
}

Property scale_of(Element* e) {
  return {e, "scale", [e] { return e->scale().x; }, [e](double v) { e->scale(v); }};
}

namespace {
Property offset_of(Control* control, std::string_view name, float Edges::* edge) {
  return {control, name, [=] { return control->offsets().*edge; },
          [=](double v) {
            Edges offsets = control->offsets();
            offsets.*edge = static_cast<float>(v);
            control->offsets(offsets);
          }};
}
}  // namespace

Property left_of(Control* control) {
  return offset_of(control, "left", &Edges::left);
}
Property top_of(Control* control) {
  return offset_of(control, "top", &Edges::top);
}
Property right_of(Control* control) {
  return offset_of(control, "right", &Edges::right);
}
Property bottom_of(Control* control) {
  return offset_of(control, "bottom", &Edges::bottom);
}

// ── One animation ───────────────────────────────────────────────────────────────────────────────

struct Animation::State {
  struct Track {
    Property property;
    LifeRef target;
    double end, seconds, delay = 0, begin = 0;
    Curve curve;
    int stage;
    bool has_begin = false, running = false, done = false, replaced = false;
  };
  Element* owner;
  LifeRef life;
  std::vector<Track> tracks;
  std::function<void()> then;
  Answer<bool> ended;
  int stage = 0, stages = 0, times = 1;
  double time = 0;  // since the stage began
  bool over = false;

  bool advance(double seconds);
  void step(Track& track);
  void finish(bool completed);
};

Animation animate(Element* owner) {
  Animation animation;
  animation.state_ = std::make_shared<Animation::State>();
  animation.state_->owner = owner;
  animation.state_->life = owner->life();
  Tree::current().animations().running_.push_back(animation.state_);
  return animation;
}

Animation& Animation::to(Property property, double end, double seconds, Curve curve) {
  Tree::current().animations().drop_property(property, state_.get());
  const LifeRef target = property.target->life();
  state_->tracks.push_back({.property = std::move(property),
                            .target = target,
                            .end = end,
                            .seconds = seconds,
                            .curve = curve,
                            .stage = state_->stages});
  return *this;
}

// The start value shows at once, not only when the track begins with the next frame.
Animation& Animation::from(double start) {
  State::Track& track = state_->tracks.back();
  track.begin = start;
  track.has_begin = true;
  if (track.stage == 0) track.property.set(start);
  return *this;
}

Animation& Animation::delay(double seconds) {
  state_->tracks.back().delay = seconds;
  return *this;
}

Animation& Animation::next() {
  ++state_->stages;
  return *this;
}

Animation& Animation::times(int count) {
  state_->times = std::max(count, 1);
  return *this;
}

Animation& Animation::then(std::function<void()> call) {
  state_->then = std::move(call);
  return *this;
}

void Animation::stop() {
  if (state_) state_->finish(false);
}

bool Animation::running() const {
  return state_ && !state_->over && state_->life.alive();
}

Task<bool> Animation::ended() {
  if (!state_) co_return true;
  Answer<bool> answer = state_->ended;
  co_return co_await answer;
}

void Animation::State::step(Track& track) {
  const double passed = time - track.delay;
  if (passed < 0 || track.done || track.replaced || !track.target.alive()) return;
  if (!track.running) {
    track.running = true;
    if (!track.has_begin) track.begin = track.property.get();
  }
  if (passed + 1e-9 >= track.seconds) {
    track.done = true;
    track.property.set(track.end);
  } else {
    const double way = curve_at(track.curve, passed / track.seconds);
    track.property.set(lerp(track.begin, track.end, way));
  }
}

// Answers whether it goes on.
bool Animation::State::advance(double seconds) {
  time += seconds;
  for (;;) {
    double length = 0;
    // A setter may run into the program and add or stop animations.
    for (size_t i = 0; i < tracks.size() && !over; ++i) {
      if (tracks[i].stage != stage) continue;
      step(tracks[i]);
      if (!tracks[i].replaced) length = std::max(length, tracks[i].delay + tracks[i].seconds);
    }
    if (over) return false;
    if (time + 1e-9 < length) return true;
    time -= length;
    if (++stage <= stages) continue;
    if (--times <= 0) break;
    stage = 0;
    for (Track& track : tracks) {
      track.running = track.done = false;
      if (!track.has_begin) continue;
      track.property.set(track.begin);
    }
    if (length <= 0) return true;  // a round without length would never end
  }
  finish(true);
  return false;
}

void Animation::State::finish(bool completed) {
  if (over) return;
  over = true;
  const std::function<void()> call = std::exchange(then, nullptr);
  if (completed && call) call();
  ended.give(completed);
}

// ── All of them ─────────────────────────────────────────────────────────────────────────────────

Animations::~Animations() = default;

void Animations::advance(double seconds) {
  const size_t count = running_.size();
  for (size_t i = 0; i < count; ++i) {
    const std::shared_ptr<Animation::State> state = running_[i];
    if (state->over) continue;
    if (!state->life.alive()) {
      state->finish(false);
    } else if (state->owner->in_tree() && !state->owner->is_paused()) {
      state->advance(seconds);
    }
  }
  std::erase_if(running_, [](const auto& state) { return state->over; });
}

// A number has one animation at a time. An animation that loses all its tracks ends as if stopped.
void Animations::drop_property(const Property& property, const Animation::State* keep) {
  for (size_t i = 0; i < running_.size(); ++i) {
    const std::shared_ptr<Animation::State> state = running_[i];
    if (state.get() == keep || state->over) continue;
    bool hit = false, rest = false;
    for (auto& track : state->tracks) {
      if (track.target.serial() == property.target->serial() &&
          track.property.name == property.name) {
        track.replaced = hit = true;
      }
      rest |= !track.replaced;
    }
    if (hit && !rest) state->finish(false);
  }
}

}  // namespace kelbrin
