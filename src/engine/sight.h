// What can be pressed in the view at some moment, to tell later whether a press still means it.
#pragma once

#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/owner.h"
#include "engine/press.h"

namespace kelbrin {

class Control;
class Input;

class Sight {
 public:
  void take(const Input& input);

  enum class Found : uint8_t {
    ON_TOP,   // a press there does now what it did then
    COVERED,  // something else lay over it
    NOT,
  };
  Found find(const Input& input, Vec2 press) const;

 private:
  // What was in view, and how its twin is known.
  struct Thing {
    Weak<Control> control;
    Rect place;
    PressMark mark;
    std::string_view kind;
    bool is(const Control& now, const PressMark& now_mark, Vec2 press) const;
  };
  std::vector<Thing> things_;  // what lies above comes later
};

}  // namespace kelbrin
