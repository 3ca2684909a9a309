// Turns what a fight tells about itself into what is seen and heard of it: events into bursts,
// dust, burning ground and sounds, running weapons into beams and streams of fire.
#pragma once

#include <array>
#include <span>

#include "battle/duel_fx.h"
#include "battle/duel_seat.h"
#include "battle/duel_tank_view.h"
#include "duel/duel_snapshot.h"

namespace kelbrin {

class DuelShow {
 public:
  // The views by side.
  DuelShow(World3dField& field, DuelSeat seat, std::array<DuelTankView*, 2> views);

  // A snapshot with those of its events that are new. `foreseen`: the own beams are on the field
  // already, because this device has not waited for the host.
  void take(const DuelSnapshot& state, std::span<const DuelEvent> events, bool foreseen);
  // How far buildings and rocks are broken. What has lost its last stage leaves a crater, also for
  // those who come to see it later.
  void show_stages();
  // Each frame, with both tanks as they are shown, in cells of the simulation.
  void show_weapons(const std::array<DuelTankState, 2>& tanks);
  // The own weapon has fired: that is seen and heard at once. Some send more shells after it.
  void foresee(const DuelTankState& own, const DuelBody& foe);
  void foresee_volley(const DuelTankState& own, const DuelBody& foe, double seconds);
  // Shakes the picture and leaves a crater, at a point as it is shown.
  void big_blast(Vec2 at, int star = 0, int tank = -1);
  // Fire leaves a gun, at a point of the simulation.
  void shot(int side, Vec2 at, int star);
  // A tank burns out.
  void death(int side, const std::array<DuelTankState, 2>& tanks);
  void stop_fight();
  // Loops of engines and fire, by what the views did in this frame.
  void hold_sounds(const std::array<DuelTankState, 2>& tanks, double seconds);

  DuelFx& fx() { return *fx_; }
  // Seconds for which the picture still shakes.
  double shake = 0;
  static constexpr double SHAKE = 0.45;

 private:
  void take_event(const DuelEvent& event, std::span<const Rect> changed, bool foreseen);
  void take_hit(const DuelEvent& event);
  bool is_echo();
  DuelShells::Shell shell_of(int side, int star, const DuelSim::Muzzle& from) const;
  void foresee_shells(const DuelTankState& own, int star, const DuelBody& foe);
  bool is_fire(const DuelWeapon& weapon) const;
  void take_zone(const DuelEvent& event);
  void take_stage(const DuelEvent& event);
  bool is_on_building(Vec2 at, std::string* material, double* cells) const;
  int weapon_of(const DuelEvent& event) const;
  void sound(std::string_view kind, Vec2 at) const;

  World3dField& field_;
  DuelSeat seat_;
  std::array<DuelTankView*, 2> views_;
  DuelFx* fx_;
  bool fighting_ = true;
  std::vector<double> shots_shown_;  // when the own gun fired; the host tells of it later
  struct Volley {
    int left = 0;  // shells
    double next_in = 0;
    int star = 1;
  };
  Volley volley_;
  struct Motion {
    std::optional<Vec2> at;
    double turret = 0, speed = 0;
  };
  std::array<Motion, 2> motions_;
};

}  // namespace kelbrin
