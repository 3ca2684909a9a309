// What runs on a tank shows on it: a boost leaves trails behind it, acid steams, fire burns, a
// curtain stands round it.
#pragma once

#include <memory>
#include <string_view>

#include "content/fx.h"
#include "engine/emitter.h"

namespace kelbrin {

class DuelTankEffect : public Element {
 public:
  // By the id of a visual effect; null when that shows nothing on tanks.
  static std::unique_ptr<DuelTankEffect> make(std::string_view fx);
  explicit DuelTankEffect(bool above) : above_(above) {}
  std::string_view kind() const override { return "DuelTankEffect"; }

  // Drawn over the tank, at its roof, instead of behind it on the ground.
  bool is_above() const { return above_; }
  // The way out of the back of a moving tank, on the screen; zero for one that stands.
  void steer(Vec2 back);
  void level(int level);

 private:
  class Fire;
  class Dome;
  struct Jet {
    const FxJet look;
    std::vector<Emitter*> emitters;
  };
  void add_part(const FxKind& kind);

  bool above_;
  std::vector<Jet> jets_;
  std::vector<Fire*> fires_;
};

}  // namespace kelbrin
