/*
 * Makes the controls of a duel for the platform at hand and switches them off after the fight.
 * add_duel_controls() has to register the forms before make() can find one.
 */
#include "battle/duel_controls.h"

#include "battle/duel_keys.h"
#include "battle/duel_sticks.h"
#include "engine/scenes.h"
#include "kit/platform_variant.h"

namespace kelbrin {

DuelControls::DuelControls() {
  fill();
  pointer(Pointer::IGNORE);
}

std::unique_ptr<DuelControls> DuelControls::make() {
  std::unique_ptr<Element> made = PlatformVariant::make("duel", "duel_controls_kit");
  auto* controls = made ? made->as<DuelControls>() : nullptr;
  // The result takes over ownership here; an element of another kind stays in made and is
  // destroyed.
  if (controls) made.release();
  return std::unique_ptr<DuelControls>(controls);
}

void DuelControls::stop() {
  visible(false);
  frame_steps(false);
  early_input(false);
  unhandled_input(false);
}

void add_duel_controls() {
  scenes().add("duel/mobile/duel_controls_kit", {[] { return std::make_unique<DuelSticks>(); }});
  scenes().add("duel/pc/duel_controls_kit", {[] { return std::make_unique<DuelKeys>(); }});
}

}  // namespace kelbrin
