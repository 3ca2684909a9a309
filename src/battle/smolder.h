// Fires that stay: tongues of flame and smoke over the burning spots of a house or a wreck.
#pragma once

#include <string_view>
#include <vector>

#include "battle/flames.h"
#include "engine/element.h"

namespace kelbrin {

struct FireSpot {
  Vec2 at;  // px
  double size = 0;
};

class Smolder : public Element {
 public:
  struct Look {
    double smoke = 1;  // times the spot's size
    float flame = Flames::TONGUE;
  };
  explicit Smolder(const Look& look, int level = 1);
  std::string_view kind() const override { return "Smolder"; }

  // Spots smaller than `least_smoke` do not smoke.
  void burn(std::vector<FireSpot> spots, double least_smoke, bool tongues);
  // 0 to 1: fires that flare up or die down.
  void strength(double strength);

 private:
  class Tongues;

  Look look_;
  Element* smoke_;
  Tongues* tongues_;
};

}  // namespace kelbrin
