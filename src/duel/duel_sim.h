// One fight of two tanks on a duel map, advanced step by step. The match host runs it as the
// authority; a client runs its own copy to foresee how its tank drives, and whole demo fights.
//
// Lengths are in cells, angles in radians with direction (cos, sin), times in seconds. Sides are 0
// and 1.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/random.h"
#include "duel/burn_map.h"
#include "duel/duel_contact.h"
#include "duel/duel_grid.h"
#include "duel/duel_map.h"
#include "duel/duel_state.h"
#include "duel/duel_tables.h"

namespace kelbrin {

class DuelSim {
 public:
  static constexpr double COUNTDOWN = 3.0;
  static constexpr int STARS = DuelTables::STARS;
  static constexpr double WAITING = -1;  // for `start_in`
  // Numbers of the item kinds in snapshots.
  static constexpr std::string_view ITEM_KINDS[] = {"star", "boost", "heal", "curtain"};

  // The tables hold at least one tank kind; an unknown kind becomes the first one. Without a seed
  // every fight places its items differently.
  DuelSim(std::shared_ptr<const DuelMap> map, std::shared_ptr<const DuelTables> tables,
          const std::array<std::string, 2>& kinds, uint64_t seed = 0);

  void step(double dt, const std::array<DuelInput, 2>& inputs);
  // Goes on with other numbers, made from the same content. Tanks keep their share of hit points.
  void retune(std::shared_ptr<const DuelTables> tables);

  // ── State; owners read it and write `start_in` and `lag` ──────────────────────────────────────
  std::array<DuelTankState, 2> tanks;
  double start_in = 0;  // 0: the fight runs; above: countdown; below: waits for the players
  int winner = -1;
  double time = 0;
  std::vector<DuelEvent> events;  // of the last step
  std::array<DuelFightStats, 2> stats;
  std::array<double, 2> lag = {};  // how late each side sees the other
  std::vector<DuelShell> shells;
  std::vector<DuelBeam> beams;
  std::vector<DuelPuff> puffs;
  std::vector<DuelPickup> items;
  std::vector<DuelBuilding> buildings;  // by number of the placed object
  std::vector<int> burning;             // buildings on fire, in the order they were lit
  BurnMap burn;
  double zone_clock = 0;  // the clock of everything that burns

  bool frozen() const { return start_in != 0; }
  const DuelMap& map() const { return *map_; }
  const DuelTables& tables() const { return *tables_; }
  const DuelGrid& grid() const { return grid_; }
  const DuelTank& kind_of(const DuelTankState& tank) const { return tables_->tanks[tank.kind]; }
  const DuelWeapon& weapon_of(const DuelTankState& tank) const {
    return tables_->weapon(tank.kind, tank.star);
  }

  // ── Driving ───────────────────────────────────────────────────────────────────────────────────
  // Moves one tank; the client foresees its own with it, against the foe as its player sees it.
  void drive(DuelTankState& tank, const DuelBody& foe, const DuelInput& input, double dt) const;
  // Can this tank go there? One that stands badly may leave as long as its round footprint fits.
  bool fits_tank(const DuelTankState& tank, Vec2 at, double heading) const;
  // How far a long move gets before the hulls touch.
  Vec2 stop_at_foe(const DuelTankState& tank, const DuelBody& foe, Vec2 at) const;

  double speed_of(const DuelTankState& tank) const;
  double turn_rate(const DuelTankState& tank) const { return tables_->turn(tank.kind, tank.star); }
  double turret_rate(const DuelTankState& tank) const {
    return tables_->tower(tank.kind, tank.star);
  }
  int max_hp(const DuelTankState& tank) const { return tables_->hp(tank.kind, tank.star); }
  double armor_of(const DuelTankState& tank) const;
  // Gives an effect for its full time; how it meets a running one is the effect's matter.
  void apply_effect(DuelTankState& tank, int effect, int level = 0) const;

  // ── Weapons ───────────────────────────────────────────────────────────────────────────────────
  // Where and in which direction one of the shells of a press leaves.
  struct Muzzle {
    Vec2 at, dir;
  };
  Muzzle muzzle_of(const DuelWeapon& weapon, Vec2 pos, double turret, int shell) const;
  double reload_of(const DuelTankState& tank) const;
  bool can_fire(const DuelTankState& tank) const { return tank.reload <= 0; }
  void spend_shot(DuelTankState& tank) const;
  void tick_reload(DuelTankState& tank, double dt) const;
  // The client takes the host's reload once the host has seen its latest shot.
  void take_reload(DuelTankState& tank, double reload, std::span<const double> loads,
                   int64_t seen_shots, int64_t fired) const;
  // 0 to 1 for gauges; one share for each charge of a weapon with several.
  double ready_share(const DuelTankState& tank) const;
  std::vector<double> charge_shares(const DuelTankState& tank) const;
  bool flame_on(const DuelTankState& tank) const;

  struct BeamPath {
    Vec2 to;
    std::vector<DuelBeam::Through> through;
    int stop_object = -1;
  };
  BeamPath beam_path(Vec2 from, Vec2 dir, double reach, bool pierce) const;
  DuelBeam beam_new(int weapon, Vec2 from, Vec2 to) const;
  static void beam_move(DuelBeam& beam, double dt);
  // Distance along the beam at which it newly touches a hull, or -1.
  double beam_touch(DuelBeam& beam, const DuelBody& body) const;
  struct FlameRay {
    Vec2 from, to;
    bool hit = false;
  };
  FlameRay burn_ray(Vec2 pos, double turret, double reach, const DuelBody& foe) const;
  static double jet_radius(const DuelWeapon& weapon, double flown);

  // Distance from a point or a segment to a hull; 0 inside.
  double hull_gap(Vec2 point, const DuelBody& body) const;
  double hull_segment_gap(Vec2 a, Vec2 b, const DuelBody& body) const;

  // ── What shooters saw ─────────────────────────────────────────────────────────────────────────
  double lag_of(int side) const;
  Vec2 seen_pos(int side, double back) const;
  Vec2 velocity(int side) const;

  // ── Buildings ─────────────────────────────────────────────────────────────────────────────────
  // Answers whether the stage changed.
  bool set_stage(int object, int stage);
  // From a snapshot: object, stage, object, stage, …; everything else is whole. Answers what
  // changed.
  std::vector<int> apply_stages(std::span<const int> flat);
  CellRect box_of(int object) const;

  // ── Snapshots and prediction (see duel_snapshot.h) ────────────────────────────────────────────
  Dict snapshot() const;
  // The nearest point on the grid of 0.001 cells where the hull fits; the point itself when none
  // does.
  Vec2 quantize(Vec2 point, const DuelTankState& tank) const;
  Vec2 mirror_point(Vec2 point) const { return map_->center() * 2 - point; }
  static double mirror_angle(double angle) { return positive_angle(angle + PI); }

 private:
  struct Trail {
    double clock;
    std::array<Vec2, 2> pos;
  };
  struct LastZone {
    Vec2 at;
    double time = 0;
    int element = -1;
  };

  // Driving.
  bool roll(DuelTankState& tank, Vec2 step) const;
  double spin(DuelTankState& tank, double turn, double shift) const;
  void part_tanks(double dt);
  Vec2 shove(DuelTankState& tank, Vec2 by) const;
  void remember(double dt);
  DuelBody seen_foe(int foe, double lag) const;

  // Weapons.
  void step_tank(int side, const DuelInput& input, double dt);
  void fire(int side);
  void fire_shells(int side, const DuelWeapon& weapon, int weapon_id, int dmg);
  void step_volley(int side, double dt);
  void release_beam(int side);
  void step_flame(int side, double dt);
  void fly_shells(double dt);
  bool fly_shell(DuelShell& shell, double dt);
  void burst(const DuelShell& shell, Vec2 at);
  void fly_beams(double dt);
  void fly_puffs(double dt);
  bool fly_puff(DuelPuff& puff, double dt);
  void touch_with_jets(double dt);
  void count_flame_hit(int side);
  void raise(DuelEventName kind, Vec2 at, int side, int star);
  // A rest of rounding counts as nothing left.
  static double count_down(double seconds, double dt);

  // Damage; the side is always the one that loses hit points.
  void damage(int side, int amount, Vec2 at, int star);
  void damage_over_time(double& bank, int side, double dps, double dt, int star);
  void deal(int side, int amount, Vec2 at, int star, bool counted);
  int effect_level(const DuelTankState& shooter, const DuelWeapon& weapon) const;
  void element_hit(int foe, int side, const DuelWeapon& weapon);
  void tick_effects(int side, double dt);
  void paint_zone(int side, Vec2 at, int element, int level, double radius, int star, bool link);
  void step_zones(double dt);
  void mask_ground(CellRect area);
  void stop_fight();

  // Buildings and items.
  void hit_object(Vec2 at, double amount);
  void damage_object(int object, double amount);
  void blast_objects(const DuelShell& shell, Vec2 at);
  void ignite_object(int object, int weapon, int side);
  void step_fires(double dt);
  void step_items(double dt);
  void spawn_item();
  void pick(int side, const DuelItem& item);

  std::shared_ptr<const DuelMap> map_;
  std::shared_ptr<const DuelTables> tables_;
  DuelGrid grid_;
  Random random_;
  std::vector<Trail> trail_;
  double trail_clock_ = 0;
  std::array<LastZone, 2> last_zone_;
  double item_clock_ = 0;
};

}  // namespace kelbrin
