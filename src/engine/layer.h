// An overlay layer: what lies in it is drawn above the scene and above layers of lower numbers, in
// view coordinates, whatever the camera does. Of layers with one number the one shown later lies
// above.
#pragma once

#include "engine/element.h"

namespace kelbrin {

class Layer : public Element {
 public:
  explicit Layer(int number);
  std::string_view kind() const override { return "Layer"; }
  int number() const { return number_; }
  Layer* number(int number);

 private:
  friend class Element;
  friend class Tree;
  int number_;
  uint64_t shown_ = 0;  // counts showings, for the order within a number
};

}  // namespace kelbrin
