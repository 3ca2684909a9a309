// Animations move numbers of elements over time, on parallel tracks and in sequence:
//
//   slide_ = animate(panel)
//                .to(opacity_of(panel), 1, 0.22, Curve::CUBIC_OUT)
//                .to(top_of(panel), 0, 0.22, Curve::CUBIC_OUT).from(-24)
//                .then([this] { finished(); });
//
// An animation belongs to an element: it stands still while that is outside the tree or paused, and
// ends with it. A new track for the same number replaces the running one.
#pragma once

#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "core/owner.h"
#include "core/task.h"

namespace kelbrin {

class Control;
class Element;

enum class Curve : uint8_t {
  LINEAR,
  QUADRATIC_OUT,
  CUBIC_IN,
  CUBIC_OUT,
  SINE_IN,
  SINE_OUT,
  SINE_IN_OUT,
  BACK_OUT
};
// Share of the way after a share of the time. BACK_OUT overshoots.
double curve_at(Curve curve, double time);

// One number that can be animated. Numbers are the same when target and name are.
struct Property {
  Owner* target;
  std::string_view name;  // lives as long as the program
  std::function<double()> get;
  std::function<void(double)> set;
};
Property opacity_of(Element* element);
Property x_of(Element* element);
Property y_of(Element* element);
Property scale_of(Element* element);  // both ways, about the pivot
// The offsets of a control's four edges from their anchors.
Property left_of(Control* control);
Property top_of(Control* control);
Property right_of(Control* control);
Property bottom_of(Control* control);

// Copies name the same animation. A default one names none; stopping it does nothing.
class Animation {
 public:
  Animation() = default;

  // Adds a track beside those since the last `next`. It starts from the value found when it begins.
  Animation& to(Property property, double end, double seconds, Curve curve = Curve::LINEAR);
  // For the track added last: a start value, and a wait before it begins.
  Animation& from(double start);
  Animation& delay(double seconds);
  // Tracks added from here on begin when all earlier ones have ended.
  Animation& next();
  // Runs everything that often in all.
  Animation& times(int count);
  // Called once after the last step has set all end values. Stopping drops it.
  Animation& then(std::function<void()> call);

  void stop();
  bool running() const;
  // Awaits the end; answers false when it was stopped before.
  Task<bool> ended();

 private:
  friend class Animations;
  friend Animation animate(Element* owner);
  struct State;
  std::shared_ptr<State> state_;
};

Animation animate(Element* owner);

// All running animations of a tree.
class Animations {
 public:
  ~Animations();
  void advance(double seconds);
  size_t count() const { return running_.size(); }

 private:
  friend class Animation;
  friend Animation animate(Element* owner);
  void drop_property(const Property& property, const Animation::State* keep);
  std::vector<std::shared_ptr<Animation::State>> running_;
};

}  // namespace kelbrin
