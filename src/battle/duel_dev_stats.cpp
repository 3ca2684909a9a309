/*
 * Shows what frames cost, and on F9 logs how much each part of the picture contributes. While the
 * display is on, Step objects add their time to a shared map, the longest frame costs are kept,
 * and write() turns both into text every half second and starts them anew. sweep() hides one part
 * after another, measures the frames without it and compares them with a base. The switch in
 * DevMode governs the display, the timing and the key together.
 */
#include "battle/duel_dev_stats.h"

#include <algorithm>
#include <map>

#include "core/clock.h"
#include "core/format.h"
#include "core/log.h"
#include "engine/app.h"
#include "engine/layer.h"
#include "engine/waits.h"
#include "kit/dev_mode.h"

namespace kelbrin {

namespace {

// Seconds by step, since the text was written last.
std::map<std::string_view, double>& steps() {
  // The keys are views, so a name must outlive its entry, as a string literal does.
  static std::map<std::string_view, double> spent;
  return spent;
}

int draw_calls() {
  App* app = App::current();
  return app ? int(app->screen().renderer().counts().draw_calls) : 0;
}

}  // namespace

DuelDevStats::Step::Step(const char* name) : name_(name), began_(on ? clock().steady() : 0) {}
DuelDevStats::Step::~Step() {
  // A step begun while timing was off has 0 here. Without that test, switching on in the middle of
  // it would add the clock's whole reading.
  if (on && began_ > 0) steps()[name_] += clock().steady() - began_;
}

DuelDevStats::DuelDevStats(Element& field) : Label({}, 18, Color{1, 1, 0.6f}), field_(field) {
  outline(4, {0, 0, 0, 1})->pointer(Pointer::IGNORE)->visible(false);
}

// Without a DevMode the label stays hidden and nothing is measured.
void DuelDevStats::on_ready() {
  DevMode* switches = DevMode::find();
  if (!switches) return;
  switches->display_changed.connect(this, &DuelDevStats::apply_switches);
  apply_switches();
}

void DuelDevStats::apply_switches() {
  on = DevMode::find()->show_stats() && DevMode::sheet.allowed();
  visible(on);
  frame_steps(on);
  unhandled_input(on);
  // Old sums go before timing starts again, so that the first text holds no time from an earlier
  // period.
  steps().clear();
  stats_.reset();
  if (!on) return;
  stats_.emplace(*tree());
  longest_ = {};
  tree()->frame_measured.connect(*stats_, [this](const FrameCosts& costs) {
    longest_.frame_steps = std::max(longest_.frame_steps, costs.frame_steps);
    longest_.fixed_steps = std::max(longest_.fixed_steps, costs.fixed_steps);
  });
}

void DuelDevStats::on_frame(double) {
  constexpr double EVERY = 0.5;  // seconds
  // Adds up real time, so the text keeps its pace when the game's time runs differently.
  seconds_ += tree()->time().real;
  if (seconds_ < EVERY) return;
  seconds_ = 0;
  write();
}

void DuelDevStats::write() {
  const FrameStats::Reading now = stats_->read();
  // Taking the maxima also resets them, so each text tells the worst frame of its own interval.
  const FrameCosts longest = std::exchange(longest_, {});
  std::string lines = kelbrin::fill("%d fps · кадр %.1f ms\n", {now.rate(), 1000 / now.rate()});
  lines += kelbrin::fill("process max %.0f · physics max %.1f · render %.1f · gpu %.1f\n",
                         {1000 * longest.frame_steps, 1000 * longest.fixed_steps,
                          1000 * (now.mean.preparing + now.mean.drawing), 1000 * card_time()});
  lines += kelbrin::fill("calls %d · nodes %d", {draw_calls(), Element::alive()});
  const char* between = "\n";
  for (const auto& [name, spent] : steps()) {
    // Seconds over the interval become milliseconds a frame: 0.03 s in 30 frames reads 1.0. The
    // lower limit of 1 prevents a division by zero.
    lines += between + kelbrin::fill("%s %.1f", {name, 1000 * spent / std::max(now.frames, 1)});
    between = " · ";
  }
  steps().clear();
  text(lines);
}

// ── What each part costs ─────────────────────────────────────────────────────────────────────────

void DuelDevStats::on_unhandled_input(InputEvent& event) {
  // Key repeats and a press during a sweep are ignored; two sweeps at once would hide parts from
  // under each other's measurements.
  if (sweeping_ || event.repeat || !event.key_pressed(Key::F9)) return;
  event.consume();
  start(sweep());
}

// The parts overlap on purpose of comparison: the field as a whole, its layers, and within two
// layers the elements by kind. Their costs must not be added up.
std::vector<DuelDevStats::Part> DuelDevStats::parts() {
  std::vector<Part> found;
  if (Layer* layer = above<Layer>()) {
    found.push_back({"HUD", {layer}});
    for (Element* child : layer->children()) {
      // This label is not listed as a part of its own, though it goes with the whole HUD when it
      // lies in that layer.
      if (child != this) found.push_back({"HUD/" + std::string(child->kind()), {child}});
    }
  }
  found.push_back({"ALL FIELD", {&field_}});
  for (Element* layer : field_.children()) found.push_back({std::string(layer->name()), {layer}});
  for (const char* name : {"Objects", "Overlays"}) {
    const Element* layer = field_.child(name);
    if (!layer) continue;
    std::map<std::string, std::vector<Weak<Element>>> kinds;
    for (Element* child : layer->children()) {
      kinds[std::string(name) + "/" + std::string(child->kind())].emplace_back(child);
    }
    for (auto& [kind, members] : kinds) {
      const size_t count = members.size();
      found.push_back({kelbrin::fill("%s ×%d", {kind, count}), std::move(members)});
    }
  }
  return found;
}

Task<DuelDevStats::Cost> DuelDevStats::measure() {
  constexpr double SETTLE = 0.4, HOLD = 1.5;  // seconds
  // Lets the change take effect before timing starts.
  co_await real_seconds(SETTLE);
  const double began = clock().steady();
  int frames = 0, calls = 0;
  double spent = 0;
  // The time is read after each frame, so at least one frame is counted and the division holds. 90
  // frames in 1.5 s give 16.7 ms.
  for (; spent < HOLD; spent = clock().steady() - began) {
    co_await frame_drawn();
    ++frames;
    calls += draw_calls();
  }
  co_return Cost{1000 * spent / frames, calls / frames};
}

// Measures a base, then every part's absence, then the base again; if the two bases differ much,
// the values between them are doubtful as well. A part that brings 16.5 ms down to 14 is logged
// with -2.5.
Task<> DuelDevStats::sweep() {
  sweeping_ = true;
  const std::vector<Part> all = parts();
  log_info("duel-sweep", kelbrin::fill("parts %d", {all.size()}));
  const Cost base = co_await measure();
  log_info("duel-sweep", kelbrin::fill("base %.1f ms, calls %d", {base.frame, base.calls}));
  for (const Part& part : all) {
    // Hidden things also stand still.
    std::vector<Weak<Element>> hidden, stopped;
    for (const Weak<Element>& element : part.elements) {
      if (!element) continue;
      if (element->visible()) hidden.push_back(element);
      // Hiding does not end frame steps, so they are stopped for the element and all below it;
      // otherwise their cost would stay in the measurement.
      std::vector<Element*> below = element->all_below<Element>();
      below.push_back(element.get());
      for (Element* one : below) {
        if (!one->frame_steps()) continue;
        stopped.emplace_back(one);
        one->frame_steps(false);
      }
      element->visible(false);
    }
    const Cost cost = co_await measure();
    // Restored before the next part is touched, so that each is measured against the full picture.
    for (const Weak<Element>& element : hidden) {
      if (element) element->visible(true);
    }
    for (const Weak<Element>& element : stopped) {
      if (element) element->frame_steps(true);
    }
    log_info("duel-sweep",
             kelbrin::fill("%s %.1f ms (%+.1f), calls %d",
                           {part.name, cost.frame, cost.frame - base.frame, cost.calls}));
  }
  const Cost again = co_await measure();
  log_info("duel-sweep", kelbrin::fill("base again %.1f ms, calls %d", {again.frame, again.calls}));
  sweeping_ = false;
}

}  // namespace kelbrin
