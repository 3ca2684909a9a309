// A duel that plays by itself for a picture, a measurement or a film, and then ends the program.
#pragma once

#include "battle/duel_demo.h"
#include "engine/element.h"

namespace kelbrin {

class DuelScreen;

class DuelScript : public Element {
 public:
  // A child of the duel's screen.
  DuelScript(DuelScreen& duel, const DuelDemo& demo) : duel_(duel), demo_(demo) {}
  std::string_view kind() const override { return "DuelScript"; }

  // Sets ground on fire around the own tank.
  static void burn(DuelScreen& duel, const DuelDemo::Burn& fire);

 protected:
  void on_ready() override;

 private:
  Task<> play();
  Task<> film();
  Task<> measure(double seconds);
  void win();
  void shoot_at(int object);
  Task<> finish(std::string about);

  DuelScreen& duel_;
  const DuelDemo& demo_;
};

}  // namespace kelbrin
