// A duel that plays by itself for a picture, a measurement or a film, and then ends the program.
#pragma once

#include "battle/duel_screen.h"

namespace kelbrin {

// Has every duel that is asked for such a run play it.
void add_duel_script();

class DuelScript : public Element {
 public:
  // A child of the duel's screen.
  explicit DuelScript(DuelScreen& duel) : duel_(duel), demo_(duel.demo()) {}
  std::string_view kind() const override { return "DuelScript"; }

 protected:
  void on_ready() override;

 private:
  Task<> play();
  Task<> film();
  Task<> measure(double seconds);
  // Sets ground on fire around the own tank.
  void burn(const DuelDemo::Burn& fire);
  void win();
  void shoot_at(int object);
  Task<> finish(std::string about);

  DuelScreen& duel_;
  const DuelDemo& demo_;
};

}  // namespace kelbrin
