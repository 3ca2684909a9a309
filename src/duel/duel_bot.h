// The computer opponent. It sees the whole fight but acts only through its input; its strength
// comes from a rating in arena stars.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "core/random.h"
#include "duel/duel_sim.h"

namespace kelbrin {

class DuelBot {
 public:
  enum class Mode { CHASE, CUT, ITEM, HIDE, OUT };

  // A negative rating is the strongest bot; without a seed every bot rolls differently.
  DuelBot(const DuelTables& tables, double rating = -1, uint64_t seed = 0);
  // Numbers for a rating, mixed from the two tiers around it.
  static DuelBotTier level_for(const DuelTables& tables, double rating);

  DuelInput think(const DuelSim& sim, int side, double dt);

  Mode mode() const { return mode_; }
  const DuelBotTier& level() const { return level_; }

  // Is the way of a shell from the muzzle toward a point free?
  static bool clear_shot(const DuelSim& sim, Vec2 from, Vec2 to);
  // Does every shell of a weapon fly this far? Beams need no room.
  static bool clear_volley(const DuelSim& sim, Vec2 pos, double direction, const DuelWeapon& weapon,
                           double reach);

 private:
  struct View;  // what it knows in this step

  // Deciding.
  void decide(const View& view);
  bool flee(const View& view);
  bool want_item(const View& view, bool losing);
  bool take_cover(const View& view);
  bool cut_off(const View& view);
  void set_goal(Mode mode, Vec2 goal);
  void watch_item(const View& view);

  // Moving.
  Vec2 drive(const View& view);
  Vec2 strafe(const View& view);
  Vec2 dodge(const View& view) const;
  Vec2 steer(const View& view, Vec2 waypoint);
  Vec2 keep_way(const View& view, Vec2 move);
  bool shoot(const View& view, double aim);
  bool impatient() const;
  void roll_miss();

  // The map as it drives on it.
  void learn(const DuelSim& sim);
  void relearn(const DuelSim& sim, CellRect area);
  void link_cells(CellRect area);
  bool is_open(Cell cell) const;
  bool foe_fire(const View& view, size_t cell) const;
  void find_ways(const View& view);
  void flood(const View& view, Cell goal);
  Cell nearest_to(const View& view, Cell goal);
  Vec2 waypoint(Vec2 from) const;
  bool near_way(Cell cell) const;
  bool covered(const View& view, Vec2 point) const;
  void search(const View& view, int depth, const std::function<bool(Cell)>& accept);

  DuelBotTier level_;
  Random random_;
  Mode mode_ = Mode::CHASE;
  Vec2 goal_{-1, -1};

  const DuelSim* known_ = nullptr;  // only compared
  size_t areas_seen_ = 0;
  int size_ = 0;
  std::vector<uint8_t> open_;     // the largest tank's round footprint fits at the centre
  std::vector<uint8_t> shelter_;  // open, with cover nearby
  std::vector<uint8_t> steps_;    // one bit for each neighbour that can be reached
  std::vector<int16_t> field_;    // steps to the goal; -1 unreached
  std::vector<int16_t> depth_;    // working memory of searches
  std::vector<int32_t> queue_;

  double replan_in_ = 0;
  std::vector<Vec2> given_up_;  // items that cannot be had
  Vec2 last_pos_{-1, -1};
  double still_for_ = 0, jam_for_ = 0, back_for_ = 0;
  double on_fire_for_ = 0, holding_for_ = 0, ready_for_ = 0, waiting_for_ = 0;
  double miss_ = 0;
  Vec2 foe_velocity_, foe_last_{-1, -1};
  double cut_in_ = 0, flip_in_ = 0;
  bool cut_ = false;
  double strafe_side_ = 1;
  Vec2 kept_way_;  // and since when
  double kept_for_ = 0;
};

}  // namespace kelbrin
