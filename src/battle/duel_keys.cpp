#include "battle/duel_keys.h"

#include "engine/tree.h"

namespace kelbrin {

DuelKeys::DuelKeys() : keys_(add<HeldKeys>()) {
  tank_drive = true;
  frame_steps(true);
  unhandled_input(true);
}

// The release of a button goes to whichever window has the focus then.
void DuelKeys::on_enter() {
  tree()->noticed.connect(*this, [this](Notice notice) {
    if (notice == Notice::FOCUS_LOST) shooting_ = false;
  });
}

Text DuelKeys::hint() const {
  return "Drive with W and S, turn with A and D.\nAim with the mouse, hold its button to shoot."_t;
}

Vec2 DuelKeys::drive() {
  if (probed_drive_ != Vec2{}) return {probed_drive_.x, -probed_drive_.y};
  return keys_->way() * Vec2{1, -1};
}

Vec2 DuelKeys::aim(Vec2 tank_at) {
  if (probed_aim_ != Vec2{}) return probed_aim_;
  const Vec2 pointer = tree()->input().pointer();
  return pointer == Vec2{} ? Vec2{} : pointer - tank_at;  // no mouse has been seen yet
}

void DuelKeys::probe_aim(Vec2, Vec2 way) {
  probed_aim_ = way;
}

void DuelKeys::probe_let_go() {
  fire.raise();
}

void DuelKeys::on_frame(double) {
  if (shooting_ || keys_->holds(Key::SPACE)) fire.raise();
}

void DuelKeys::on_unhandled_input(InputEvent& event) {
  if (event.is_left()) shooting_ = event.pressed;
  // It may be let go before the next frame.
  if (event.key_pressed(Key::SPACE) || event.left_pressed()) fire.raise();
}

}  // namespace kelbrin
