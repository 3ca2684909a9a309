// The numbers of a duel as its simulation reads them: typed, complete, within safe limits. A set
// never changes; a fight holds the one it began with. Kinds, weapons, effects and elements are
// named by their position here.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "content/modules.h"
#include "core/geometry.h"
#include "duel/duel_formulas.h"

namespace kelbrin {

struct DuelTank {
  std::string id;
  double hp = 100, star_hp = 0, speed = 1, turn = 1, tower = 1, damage = 1;
  double length = 1, width = 1;  // of the hull, cells
  double bound = 1;              // diameter of the footprint on the terrain
  double weight = 1;
  int element = 0;  // added to the element level of its weapons
  std::array<int, 5> weapons = {};

  Vec2 half() const { return {length / 2, width / 2}; }
};

struct DuelWeapon {
  static constexpr int MOST_CHARGES = 5;
  enum class Pattern : uint8_t { LINE, DOUBLE, FAN };

  std::string id;
  double dmg = 0, reload = 1;
  int shots = 1, volley = 1, charges = 1;
  double gap = 0.15;  // between the shells of a volley, seconds
  Pattern pattern = Pattern::LINE;
  double speed = 11, range = 14;
  std::string burst;  // kind of its explosion; empty: plain shells
  double radius = 0, edge = 0, fuse = 0;
  bool beam = false;
  double length = 0, width = 0;
  double burn = 0;  // above 0: a flame, for so many seconds
  bool jet = false;
  double jet_speed = 0, near = 0, far = 0, carry = 0;
  bool zone = false;  // leaves burning ground
  double zone_radius = 0;
  int element = -1, level = 1;
  int effect = -1, hit_effect = -1;  // of a burst; of a shell or a touching jet
  std::string charge = "shell";      // what it does to buildings
  // Of `charge`, from the battle table.
  double buildings = 1;
  bool pierces = false, ignites = false;
};

struct DuelEffect {
  struct Level {
    double time = 1, speed = 1, armor = 1, dps = 0;
  };
  std::string id;
  EffectStack stack = EffectStack::REFRESH;
  bool levelled = false;
  std::array<Level, 6> levels;  // 0 = without a level
};

struct DuelElement {
  struct Level {
    double time = 1, dps = 0, size = 1;
    int effect = -1;
  };
  std::string id;
  int buff = -1;
  std::array<Level, 5> levels;

  const Level& at(int level) const { return levels[std::clamp(level, 1, 5) - 1]; }
};

// One step of the bot ladder.
struct DuelBotTier {
  double from = 0;    // rating at which it begins
  double miss = 0;    // largest aim error, cells to the side
  double react = 0;   // seconds a shot must stay possible before it is fired
  double beam = 0;    // more of them with a beam
  double grab = 0;    // any useful item this near is fetched
  double hide = 0;    // the foe's lead in hit points that counts as losing
  double zone = 0;    // seconds on burning ground before it flees
  double skirt = 0;   // at 0.5 or more its ways avoid burning ground
  double cut = 0;     // chance of cutting a moving foe off
  double dodge = 0;   // seconds ahead within which shells are dodged
  double seek = 0;    // a needed item this near is fetched
  double hold = 0;    // seconds in one cover
  double strafe = 0;  // strength of circling the foe
};

struct DuelItem {
  std::string id, stat;
  int star = 0, hp = 0;
  int effect = -1;
  double weight = 1;
};

class DuelTables {
 public:
  static constexpr int STARS = 5;
  static constexpr std::string_view BOT_NAMES[] = {"novice", "regular", "veteran", "ace"};

  // Content with a change set applied (see `duel_numbers`; "formulas" holds a formula block).
  static std::shared_ptr<const DuelTables> make(const Content& content, const View<>& changes = {});
  // The same from a record of numbers.
  DuelTables(const Content& content, const View<>& numbers, const View<>& formulas);

  std::vector<DuelTank> tanks;
  std::vector<DuelWeapon> weapons;
  std::vector<DuelEffect> effects;  // this order is their order on the wire
  std::vector<DuelElement> elements;
  std::array<DuelBotTier, 4> bots;
  std::vector<DuelItem> items;  // star, heal, boost, curtain
  struct {
    double speed, turn, tower, reverse, dead;
  } move;
  struct {
    double every, first, pick;
    int max;
  } item_rules;
  struct {
    double pad, beam_pad, beam_width, charge, muzzle;
  } shot;
  struct {
    bool full, idle;
  } bot;
  struct {
    bool on;
    double max;
  } lag;
  double largest_bound = 1;
  DuelFormulas formulas;

  // Positions by id; a tank kind that is not there is the first one, everything else -1.
  int tank_index(std::string_view id) const;
  bool has_tank(std::string_view id) const;
  int weapon_index(std::string_view id) const;
  int effect_index(std::string_view id) const;
  int element_slot(std::string_view id) const;

  const DuelWeapon& weapon(int kind, int star) const { return weapons[weapon_id(kind, star)]; }
  int weapon_id(int kind, int star) const {
    return tanks[kind].weapons[std::clamp(star, 1, STARS) - 1];
  }
  double beam_half(const DuelWeapon& weapon) const {
    return shot.beam_pad + weapon.width * shot.beam_width;
  }

  // Results of the formulas.
  int hp(int kind, int star) const { return baked(kind, star).hp; }
  double turn(int kind, int star) const { return baked(kind, star).turn; }
  double tower(int kind, int star) const { return baked(kind, star).tower; }
  double speed(int kind, int star, double effects) const;
  double damage(int kind, int star, int weapon) const;
  int armor(double hit, double armor, int star) const;
  int blast(const DuelWeapon& weapon, double hit, double distance) const;
  int bot_stars(int number) const;

  // "" or why a custom formula gives no usable number somewhere.
  std::string result_problem() const;

 private:
  struct Baked {
    int hp;
    double turn, tower, speed, damage;  // without effects; of the star's own weapon
  };
  const Baked& baked(int kind, int star) const {
    return baked_[kind * STARS + std::clamp(star, 1, STARS) - 1];
  }
  void read_kinds(const Content& content, const View<>& numbers);
  void read_rules(const View<>& numbers);
  void bake();
  std::vector<double> factors(double DuelEffect::Level::* member) const;

  std::vector<Baked> baked_;
};

}  // namespace kelbrin
