// The running tree: its root, its clocks, and the fixed order of a frame. Works without window and
// graphics, so tests drive it frame by frame.
//
//   clocks · hand-over · input · "next frame" waits · fixed steps · frame steps · timers,
//   animations, timed waits · end-of-frame calls and a pending change of scene · layout ·
//   destruction · recording
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/signal.h"
#include "core/task.h"
#include "draw/canvas.h"
#include "engine/animation.h"
#include "engine/element.h"
#include "engine/frame_stats.h"
#include "engine/input.h"
#include "engine/scenes.h"

namespace kelbrin {

class Camera;
class Control;
class Layer;

// What the system tells the program. Delivered at once, inside the system's own call: a phone may
// end the process right after it. Notices often come in pairs.
enum class Notice : uint8_t { CLOSE, PAUSED, RESUMED, FOCUS_LOST, FOCUS_GAINED };

struct FrameTime {
  uint64_t number = 0;  // of the frame
  double real = 0;    // seconds since the last frame, never clamped: long gaps mean sleep or pause
  double scaled = 0;  // the same × time scale
  double now = 0;     // sum of `real`
  double shader = 0;  // scaled seconds since the current scene entered, also the shaders' TIME
};

// Elements that get one kind of call, in the order in which they get it.
class StepList {
 public:
  void add(Element& element);
  void remove(Element& element);
  void reorder() { sorted_ = false; }
  // Calls everybody who is on the list at the beginning and still on it when his turn comes.
  template <class Call>
  void each(Element::Step step, Call call);

 private:
  void sort(Element::Step step);
  std::vector<Element*> elements_;  // null where one left during a round
  int rounds_ = 0;
  bool sorted_ = true, holes_ = false;
};

class Tree {
 public:
  static constexpr double FIXED_STEP = 1.0 / 60;
  static constexpr int MOST_FIXED_STEPS = 8;
  static constexpr int MOST_ROUNDS = 4;  // of end-of-frame calls and layout

  Tree();
  ~Tree();
  Tree(const Tree&) = delete;
  Tree& operator=(const Tree&) = delete;
  // The program's tree. There is one at a time.
  static Tree& current();
  static bool running() { return current_ != nullptr; }

  Element& root() { return *root_; }
  Element* at(std::string_view path) { return root_->at(path); }
  Input& input() { return input_; }
  Stage& stage() { return stage_; }
  Animations& animations() { return animations_; }

  // Everything of a frame except the picture; `seconds` is the real time since the last one.
  void frame(double seconds);
  // After the picture is drawn, which took that time: resumes those who wait for it.
  void frame_drawn(double drawing = 0);
  // Measured only while it has receivers; `FrameStats` adds them up.
  Signal<const FrameCosts&> frame_measured;

  const FrameTime& time() const { return time_; }
  // How far the frame lies beyond its last fixed step, as a share of one. What moves in fixed steps
  // is drawn that far between its last two places.
  double step_share() const { return fixed_rest_ / FIXED_STEP; }
  double time_scale() const { return time_scale_; }
  void time_scale(double scale) { time_scale_ = scale; }
  bool paused() const { return paused_; }
  // Held pointers are taken away first: who is stopped would never hear of their release.
  void paused(bool on);

  // How many pictures a second are enough while nobody touches anything; 0: all that the display
  // shows. Whoever shows a field or a page says each frame that it may rest, and what drives on a
  // field says from where to where, in field px.
  static constexpr double CALM = 30, LIVELY = 60;
  void may_rest(double enough) { rest_ = {time_.number, enough}; }
  void field_moves(Vec2 from, Vec2 to);
  double enough_pictures() const;

  // In view units; the shorter side is 720. `pixels` is the number of screen pixels of one unit.
  Vec2 view_size() const { return view_size_; }
  double pixels() const { return pixels_; }
  void view(Vec2 size, double pixels);
  Signal<> view_resized;
  // The camera that shows what lies under no overlay layer; null shows it as it is.
  Camera* camera() const;
  Transform camera_transform() const;

  // Every element of an entering subtree, once all its ancestors are in the tree.
  Signal<Element&> element_added;
  Signal<Notice> noticed;
  // The system's back button or gesture.
  Signal<> back_requested;
  // Finished loads, worker tasks and answers raise their signals from here.
  Signal<> hand_over;

  // Members that are in the tree now, in the order in which they entered.
  std::vector<Element*> group(std::string_view name) const;
  template <class T>
  void each_in_group(std::string_view name, const std::function<void(T&)>& call) {
    for (Element* element : group(name)) {
      if (element->tree() != this) continue;
      if (T* member = dynamic_cast<T*>(element)) call(*member);
    }
  }

  // Overlay layers in the tree, the lowest first.
  const std::vector<Layer*>& layers();
  void order_layers() { layers_sorted_ = false; }

  void later(const Owner& owner, std::function<void()> call);
  // Lays out everything that is open, with its signals. Runs by itself at the end of each frame.
  void arrange();
  // Has everything look up its look, lay out and draw again: after a change of theme or language.
  void refresh_looks();

  struct Counts {
    uint32_t elements = 0, arranged = 0, recorded = 0;  // in the tree; in the last frame
  };
  const Counts& counts() const { return counts_; }

  // What `waits.h` offers.
  FrameWaits& frame_waits() { return next_frame_[frame_flip_]; }
  FrameWaits& timed_waits() { return timed_; }
  FrameWaits& real_waits() { return real_timed_; }
  FrameWaits& drawn_waits() { return drawn_[drawn_flip_]; }

 private:
  friend class Camera;
  friend class Control;
  friend class Element;
  friend class Input;
  friend class Stage;
  struct Late {
    LifeRef owner;
    std::function<void()> call;
  };
  void set_shader_time(double seconds);
  void run_fixed_steps();
  void finish();
  bool run_late_calls();
  void destroy_buried();
  void record();
  void place(Element& element);
  void tell_looks(Element& element);
  void order_changed();
  void enter_layer(Layer& layer);
  void show_layer(Layer& layer);

  static inline Tree* current_ = nullptr;
  FrameTime time_;
  double time_scale_ = 1, fixed_rest_ = 0;
  struct Rest {
    uint64_t frame = 0;  // in which it was allowed
    double enough = 0;
  };
  Rest rest_;
  double moved_ = 0;  // when something last moved fast
  bool paused_ = false, arranging_ = false, controls_moved_ = false;
  Vec2 view_size_{720, 1280};
  double pixels_ = 1;
  Weak<Camera> camera_;

  StepList steps_[Element::STEP_KINDS];
  FrameWaits next_frame_[2], drawn_[2], timed_, real_timed_;
  int frame_flip_ = 0, drawn_flip_ = 0;
  std::vector<Late> late_;
  std::vector<Weak<Element>> to_record_, recording_;
  Canvas scratch_;
  std::vector<Weak<Control>> resized_, arranged_;
  std::vector<std::unique_ptr<Element>> buried_;
  std::unordered_map<std::string, std::vector<Element*>> groups_;
  std::vector<Layer*> layers_;
  uint64_t layers_shown_ = 0;
  bool layers_sorted_ = true;
  uint32_t theme_version_ = 0;
  Counts counts_;
  FrameCosts costs_;

  Input input_;
  Animations animations_;
  Stage stage_;
  std::unique_ptr<Element> root_;
};

}  // namespace kelbrin
