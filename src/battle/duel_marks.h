// What a fight leaves on the ground: craters, which stay, and scorch marks, which fade.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "engine/element.h"

namespace kelbrin {

class DuelMarks : public Element {
 public:
  static constexpr size_t MOST_CRATERS = 48, MOST_SCORCHES = 16;
  static constexpr double SCORCH_LIFE = 8;  // seconds

  DuelMarks();
  std::string_view kind() const override { return "DuelMarks"; }

  // Places are px of the field. The diameter is in cells; a key that was used before is ignored.
  void add_crater(Vec2 at, double cells, std::string_view key = {});
  void add_scorch(Vec2 at, double radius);

  size_t craters() const { return craters_.size(); }

 protected:
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  struct Crater {
    Vec2 at;
    double cells;
  };
  struct Scorch {
    Vec2 at;
    double radius, age = 0;
  };
  TextureRef sheet_;
  std::vector<Crater> craters_;
  std::vector<Scorch> scorches_;
  std::set<std::string, std::less<>> keys_;
};

}  // namespace kelbrin
