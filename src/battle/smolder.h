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
    int puffs = 2;            // of smoke, over each spot
    double smoke_size = 1.6;  // times the spot's
    double smoke_rise = 45;   // px
    float flame = Flames::TONGUE;
  };
  Smolder(const Look& look, int level = 1);
  std::string_view kind() const override { return "Smolder"; }

  // Spots smaller than `least_smoke` do not smoke.
  void burn(std::vector<FireSpot> spots, double least_smoke, bool tongues);
  // 0 to 1: fires that flare up or die down.
  void strength(double strength);

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  Look look_;
  float level_;
  MaterialRef material_;
  std::vector<FireSpot> spots_;
  double least_smoke_ = 0;
  bool tongues_ = true;
};

}  // namespace kelbrin
