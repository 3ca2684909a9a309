// A box with decorations over another one: sheen, wear, a glowing tip, flares along the rim; or the
// strip picture of a bar. All of them follow the rounded shape of a flat base.
#pragma once

#include "draw/box.h"

namespace kelbrin {

class KitStyle : public Box {
 public:
  static constexpr int WEAR_STEPS = 6;  // pieces of a rounded corner
  static constexpr int WEAR_SHIFT_BITS = 9;
  static constexpr int WEAR_SHIFT_MASK = 511;
  static constexpr int WEAR_PLACE_LEVELS = 3;
  static constexpr double FLARE_LEN = 70;   // reach of the main flare along the rim
  static constexpr double FLARE_DROP = 22;  // and back
  static constexpr double FLARE_LOW_AT = 0.62;
  static constexpr double FLARE_LOW_LEN = 26;
  static constexpr double FLARE_LOW = 0.4;
  static constexpr double FLARE_PEAK = 0.6;
  static constexpr double FLARE_STEP = 5;

  using Box::Box;

  BoxRef base;
  TextureRef sheen;  // a highlight whose corners keep their size
  float sheen_margin = 14;
  Color light;
  TextureRef wear;  // tiles; every element shows another piece of it
  float wear_strength = 1;
  Color wear_tone;
  TextureRef tip;  // at the right end; appears as the box grows
  Color tip_color;
  TextureRef fill;      // a strip drawn instead of the base
  float fill_tip = 10;  // width of its head, which is never stretched
  Color flare_color{1, 1, 1, 0};

  void draw(Canvas& canvas, const Rect& rect, const Element& element) const override;
  BoxRef copy() const override;

  // Where an element's piece of the wear begins, in px. It depends on the element's name, or its
  // kind when it has none, and on its place in the tree: the same at every drawing, and different
  // for the rows of a list.
  static Vec2 wear_shift(std::string_view name, int64_t place = 0);
  static int64_t wear_place(const Element& element);

 private:
  void draw_fill(Canvas& canvas, const Rect& shape, double radius) const;
  void draw_wear(Canvas& canvas, const Rect& shape, double radius, const Element& element) const;
  void draw_tip(Canvas& canvas, const Rect& rect) const;
  void draw_flares(Canvas& canvas, const Rect& shape, double radius) const;
};

}  // namespace kelbrin
