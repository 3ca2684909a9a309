// What the world map draws around its things at one size on the screen: the plate over a site or
// base, and the pulsing footprint of what is chosen.
#pragma once

#include <cstdint>
#include <string>

#include "core/geometry.h"
#include "engine/element.h"
#include "kit/tokens.h"

namespace kelbrin {

// Level, resource and name; its foot stands on the element's position.
class WorldPlate : public Element {
 public:
  static constexpr double NEVER = 99;  // a zoom that no camera reaches
  // What of it is shown where others need the place, too.
  enum class Part : uint8_t { NONE, LEVEL, ALL };

  // Shown from `show_from` on, its name from `name_from` on.
  WorldPlate(double show_from, double name_from) : show_from_(show_from), name_from_(name_from) {}
  std::string_view kind() const override { return "WorldPlate"; }

  void setup(std::string level, std::string title = {}, const Color& name_color = UiKit::TEXT,
             TextureRef icon = nullptr);
  void set_dim(bool dim) { opacity(dim ? 0.55f : 1); }
  void set_zoom(double zoom);
  void show(Part part);
  Part shown() const { return part_; }
  const std::string& title() const { return title_; }
  // What it would cover, in view units around its foot. Empty: nothing at this zoom.
  Rect room(Part part) const;

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  bool has_title(Part part) const {
    return part == Part::ALL && !title_.empty() && zoom_ >= name_from_;
  }
  void change(double zoom, Part part);

  double show_from_, name_from_, zoom_ = 1;
  Part part_ = Part::ALL;
  std::string level_, title_;
  double badge_width_ = 0, title_width_ = 0;
  Color name_color_;
  TextureRef icon_;
};

class WorldMarks : public Element {
 public:
  static constexpr Color COLOR{1, 0.84f, 0.3f};

  std::string_view kind() const override { return "WorldMarks"; }
  // In map cells; an empty rectangle marks nothing.
  void select(const Rect& cells);
  const Rect& selected() const { return selected_; }
  void set_zoom(double zoom);

 protected:
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  Rect selected_;
  double zoom_ = 1, clock_ = 0;
};

}  // namespace kelbrin
