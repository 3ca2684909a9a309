// How a bot decides, drives and shoots. Its map knowledge is in duel_bot_ways.cpp.
#include "duel/duel_bot.h"

#include <algorithm>

#include "core/digest.h"
#include "duel/duel_bot_view.h"

namespace kelbrin {

namespace {

// Distances in cells, times in seconds.
constexpr double REPLAN = 0.5;
// An upper bound: think lowers it for weapons of short range.
constexpr double KEEP = 8.0;                // preferred fighting distance
constexpr double HIDE_NEAR = 4.0;           // a cover is at least this far from the foe
constexpr double ROAM = 6.0;                // and another one this far from the last
constexpr int HIDE_FAR = 24, OUT_FAR = 12;  // steps searched for cover and for safe ground
// Covers gathered before a hidden bot draws its next one.
constexpr size_t ROAM_PICK = 8;
// Below this share of health, a healing item is worth a longer way.
constexpr double HEAL_NEED = 0.7;
constexpr double STRAFE_KEEP = 0.9, STRAFE_FLIP_LEAST = 1.5, STRAFE_FLIP_MOST = 3.0;
// Seconds between two draws, the longest look ahead in seconds, and the least speed of the foe in
// cells a second.
constexpr double CUT_TIME = 2.0, CUT_AHEAD = 2.5, CUT_MOVING = 1.0;
constexpr double DODGE_PAD = 0.4;
constexpr double AIM_NEAR = 3.0;
constexpr double ITEM_STUCK = 3.0;
// Seconds of backing off, and the seconds without progress that start it.
constexpr double BACK = 0.7, JAMMED = 1.0;
constexpr double STILL = 0.02;  // cells a step that count as standing
constexpr double LOOK_AHEAD = 1.5;
constexpr double PATIENCE = 1.5;  // seconds beyond its reaction that it waits for a free shot

// The floor of 1 keeps the division valid for a maximum of 0.
double share_of(const DuelSim& sim, const DuelTankState& tank) {
  return tank.hp / static_cast<double>(std::max(sim.max_hp(tank), 1));
}

}  // namespace

// A seed of 0 asks for a random one. The first miss is rolled here, so that the very first aim is
// already off.
DuelBot::DuelBot(const DuelTables& tables, double rating, uint64_t seed)
    : level_(level_for(tables, rating)), random_(seed ? seed : random_seed()) {
  roll_miss();
}

// Below 0, or from the last tier's from on, the answer is the last tier; below the first tier's
// from it is the first. In between, the neighbours are mixed: halfway between them, react values
// of 0.8 and 0.4 give 0.6. The tiers must be sorted by growing from, which also keeps the divisor
// above 0.
DuelBotTier DuelBot::level_for(const DuelTables& tables, double rating) {
  const auto& tiers = tables.bots;
  if (rating < 0 || rating >= tiers.back().from) return tiers.back();
  const auto above =
      std::ranges::find_if(tiers, [&](const DuelBotTier& tier) { return tier.from > rating; });
  if (above == tiers.begin()) return tiers.front();
  const DuelBotTier &low = above[-1], &high = above[0];
  const double k = (rating - low.from) / (high.from - low.from);
  // Members missing from the list below keep their default in every mixed tier.
  DuelBotTier mixed{.from = rating};
  for (double DuelBotTier::* member :
       {&DuelBotTier::miss, &DuelBotTier::react, &DuelBotTier::beam, &DuelBotTier::grab,
        &DuelBotTier::hide, &DuelBotTier::zone, &DuelBotTier::skirt, &DuelBotTier::cut,
        &DuelBotTier::dodge, &DuelBotTier::seek, &DuelBotTier::hold, &DuelBotTier::strafe}) {
    mixed.*member = lerp(low.*member, high.*member, k);
  }
  return mixed;
}

DuelInput DuelBot::think(const DuelSim& sim, int side, double dt) {
  // The sim is recognised by its address. areas_seen_ marks how far the list of changed areas has
  // been read, so that each is relearned once.
  if (known_ != &sim) learn(sim);
  for (; areas_seen_ < sim.grid().restaged().size(); ++areas_seen_)
    relearn(sim, sim.grid().restaged()[areas_seen_]);
  View view(sim, side, dt);
  if (view.me.hp <= 0 || view.foe.hp <= 0 || sim.winner >= 0) return {};

  // A negative x means that there is no earlier position. The estimate moves towards the measured
  // speed by 4 * dt, a fifth of the gap at dt 0.05; the cap at 1 stops a long step from
  // overshooting.
  if (foe_last_.x >= 0 && dt > 0) {
    foe_velocity_ += ((view.foe.pos - foe_last_) / dt - foe_velocity_) * std::min(1.0, 4 * dt);
  }
  foe_last_ = view.foe.pos;
  view.sees = clear_shot(sim, view.me.pos, view.foe.pos);
  // Half a cell inside the reach that shoot allows: range 6 and muzzle 1 give 6.5, while shots are
  // possible up to 7.
  view.keep = std::min(KEEP, view.weapon.range + sim.tables().shot.muzzle - 0.5);
  view.still = view.me.pos.distance(last_pos_) < STILL;
  last_pos_ = view.me.pos;

  const int ground = sim.burn.at(view.me.pos, sim.zone_clock);
  view.on_fire = ground >= 0 && sim.burn.sides[ground] != side;
  on_fire_for_ = view.on_fire ? on_fire_for_ + dt : 0;

  watch_item(view);
  replan_in_ -= dt;
  // Standing in foreign fire for longer than zone breaks the plan early, unless the tank is
  // already on its way out. The test for > 0 matters when zone is 0, which would otherwise hold
  // without any fire.
  if (replan_in_ <= 0 || (mode_ != Mode::OUT && on_fire_for_ > 0 && on_fire_for_ >= level_.zone)) {
    replan_in_ = REPLAN;
    decide(view);
    find_ways(view);
    if (mode_ == Mode::ITEM && !near_way(Cell::of(view.me.pos))) {
      given_up_.push_back(goal_);
      replan_in_ = 0;
    }
  }

  // drive runs even when a dodge replaces its answer, because it also keeps the timers for cover
  // and jams. keep_way comes last and steadies either of them.
  DuelInput input{.move = drive(view)};
  if (const Vec2 away = dodge(view); away != Vec2{}) input.move = away;
  input.move = keep_way(view, input.move);
  // While flame_on holds, the miss shrinks to 0 without crossing it: at a miss level of 1, an
  // offset of 0.7 is gone after 2 seconds.
  if (sim.flame_on(view.me)) {
    const double step = std::max(level_.miss, 0.5) * 0.35 * dt;
    miss_ = miss_ > 0 ? std::max(0.0, miss_ - step) : std::min(0.0, miss_ + step);
  }
  // miss_ is a sideways offset in cells at the foe's distance. Nearer than 3 cells it is treated
  // as 3, so an offset of 1 turns the aim by at most about 18 degrees.
  const double aim = view.to_foe.angle() + std::atan2(miss_, std::max(view.distance, AIM_NEAR));
  input.aim = Vec2::from_angle(aim);
  input.fire = shoot(view, aim);
  return input;
}

// ── Deciding ────────────────────────────────────────────────────────────────────────────────────

void DuelBot::set_goal(Mode mode, Vec2 goal) {
  // The timers belong to one goal; choosing the same one again must not restart them.
  if (mode != mode_ || goal != goal_) still_for_ = holding_for_ = 0;
  mode_ = mode;
  goal_ = goal;
}

// Gives an item up when the tank stands before it and gets no further.
void DuelBot::watch_item(const View& view) {
  if (mode_ != Mode::ITEM) return;
  still_for_ = view.still ? still_for_ + view.dt : 0;
  if (still_for_ <= ITEM_STUCK) return;
  given_up_.push_back(goal_);
  replan_in_ = 0;
}

// The first choice that applies wins, and each sets the goal itself. With hide at 0.2, a health
// share of 0.5 against 0.8 counts as losing.
void DuelBot::decide(const View& view) {
  if (flee(view)) return;
  const bool losing = share_of(view.sim, view.foe) - share_of(view.sim, view.me) > level_.hide;
  if (losing && (want_item(view, true) || take_cover(view))) return;
  if (want_item(view, false) || cut_off(view)) return;
  set_goal(Mode::CHASE, view.foe.pos);
}

bool DuelBot::flee(const View& view) {
  if (on_fire_for_ <= 0 || on_fire_for_ < level_.zone) return false;
  Vec2 safe{-1, -1};
  // Accepts a cell only if foe_fire finds nothing in the 3 by 3 cells around it; clamping keeps
  // the index valid at the border.
  search(view, OUT_FAR, [&](Cell cell) {
    for (int y = std::max(0, cell.y - 1); y <= std::min(size_ - 1, cell.y + 1); ++y) {
      for (int x = std::max(0, cell.x - 1); x <= std::min(size_ - 1, cell.x + 1); ++x) {
        if (foe_fire(view, static_cast<size_t>(y) * size_ + x)) return false;
      }
    }
    safe = cell.centre();
    return true;
  });
  if (safe.x < 0) return false;
  set_goal(Mode::OUT, safe);
  return true;
}

bool DuelBot::want_item(const View& view, bool losing) {
  const double share = share_of(view.sim, view.me);
  const DuelPickup* best = nullptr;
  double nearest = 0;
  for (const DuelPickup& item : view.sim.items) {
    const DuelItem& kind = view.sim.tables().items[item.kind];
    if (kind.star > 0 && view.me.star >= DuelSim::STARS) continue;
    if (kind.hp > 0 && share >= 1) continue;
    // Exact comparison works because goal_ was copied from the item's position.
    if (std::ranges::find(given_up_, item.pos) != given_up_.end()) continue;
    const double distance = view.me.pos.distance(item.pos);
    if (view.foe.pos.distance(item.pos) < distance) continue;
    const bool needed = kind.star > 0 || (kind.hp > 0 && (losing || share < HEAL_NEED));
    // With grab 4 and seek 12, a healing item 9 cells away is fetched at a share of 0.6, but at
    // 0.9 only when losing.
    if (distance > (needed ? std::max(level_.seek, level_.grab) : level_.grab)) continue;
    if (!best || distance < nearest) best = &item, nearest = distance;
  }
  if (best) set_goal(Mode::ITEM, best->pos);
  return best != nullptr;
}

bool DuelBot::take_cover(const View& view) {
  // A cover that still hides the tank is kept until hold has passed. Then another is sought, over
  // twice the steps and at least ROAM cells away.
  const bool hidden = mode_ == Mode::HIDE && covered(view, goal_);
  if (hidden && holding_for_ < level_.hold) return true;
  std::vector<Vec2> found;
  search(view, hidden ? 2 * HIDE_FAR : HIDE_FAR, [&](Cell cell) {
    const Vec2 point = cell.centre();
    if (!shelter_[static_cast<size_t>(cell.y) * size_ + cell.x]) return false;
    if (point.distance(view.foe.pos) < HIDE_NEAR || (hidden && point.distance(goal_) < ROAM))
      return false;
    if (!covered(view, point)) return false;
    found.push_back(point);
    // In the open the first cover found is taken at once; a hidden bot gathers up to eight to draw
    // from.
    return !hidden || found.size() >= ROAM_PICK;
  });
  // With no other cover to go to, even a hidden bot gives up hiding, and decide goes on to its
  // next choice.
  if (found.empty()) return false;
  set_goal(Mode::HIDE,
           hidden ? found[random_.below(static_cast<int64_t>(found.size()))] : found.front());
  return true;
}

bool DuelBot::cut_off(const View& view) {
  // Counts planning rounds that get this far, not real time: one draw serves four calls.
  cut_in_ -= REPLAN;
  if (cut_in_ <= 0) {
    cut_in_ = CUT_TIME;
    cut_ = random_.unit() < level_.cut;
  }
  if (!cut_ || foe_velocity_.length() < CUT_MOVING) return false;
  // Aims ahead by the time its own tank needs for the distance: 10 cells at speed 5 make 2
  // seconds. The floor of 0.1 avoids a division by zero.
  const double ahead =
      std::min(view.distance / std::max(view.sim.speed_of(view.me), 0.1), CUT_AHEAD);
  Vec2 point = view.foe.pos + foe_velocity_ * ahead;
  // A point on closed ground is drawn back towards the foe in half cells.
  while (!is_open(Cell::of(point)) && point.distance(view.foe.pos) > 0.5) {
    point += (view.foe.pos - point).normalized() * 0.5;
  }
  set_goal(Mode::CUT, point);
  return true;
}

// ── Moving ──────────────────────────────────────────────────────────────────────────────────────

Vec2 DuelBot::drive(const View& view) {
  const bool hunting = mode_ == Mode::CHASE || mode_ == Mode::CUT;
  // Follows the foe between two plans; otherwise the goal could be half a second old.
  if (mode_ == Mode::CHASE) goal_ = view.foe.pos;
  bool drives = view.me.pos.distance(goal_) > 0.7;
  // Close enough and in sight, the hunt turns into circling, until impatience makes it close in
  // again.
  if (hunting && view.sees && view.distance <= view.keep && !impatient()) drives = false;
  if (mode_ == Mode::OUT && !view.on_fire) drives = false;
  holding_for_ = mode_ == Mode::HIDE && !drives ? holding_for_ + view.dt : 0;
  if (drives) return steer(view, waypoint(view.me.pos));
  jam_for_ = 0;
  return hunting ? strafe(view) : Vec2{};
}

Vec2 DuelBot::steer(const View& view, Vec2 waypoint) {
  const Vec2 way = waypoint - view.me.pos;
  Vec2 move;
  if (way.length() > 0.05) {
    move = way.normalized();
    // A target behind the tank would make it reverse: turn first.
    const double off = angle_difference(view.me.heading, move.angle());
    if (std::abs(off) > 1.5) move = Vec2::from_angle(view.me.heading + std::copysign(1.5, off));
  }
  // One step of progress, or not wanting to move, clears the count.
  jam_for_ = move != Vec2{} && view.still ? jam_for_ + view.dt : 0;
  if (jam_for_ > JAMMED) {
    jam_for_ = 0;
    back_for_ = BACK;
  }
  if (back_for_ <= 0) return move;
  back_for_ -= view.dt;
  return Vec2::from_angle(view.me.heading + PI + 0.6);
}

Vec2 DuelBot::strafe(const View& view) {
  if (level_.strafe <= 0) return {};
  const auto flip = [&] {
    strafe_side_ = -strafe_side_;
    flip_in_ = random_.between(STRAFE_FLIP_LEAST, STRAFE_FLIP_MOST);
  };
  flip_in_ -= view.dt;
  if (flip_in_ <= 0) flip();
  const Vec2 to = view.to_foe;
  // Pulls inward beyond 0.9 of the preferred distance and outward within it: keep 8 and distance
  // 8.8 give 0.2.
  const double inward =
      std::clamp((view.distance - view.keep * STRAFE_KEEP) / view.keep, -0.5, 0.5);
  const auto circle = [&] { return (Vec2(to.y, -to.x) * strafe_side_ + to * inward).normalized(); };
  Vec2 move = circle();
  if (!view.has_room(move * LOOK_AHEAD)) {
    flip();
    move = circle();
  }
  return move * level_.strafe;
}

// A tank that changed its mind with every step would tremble on the spot.
Vec2 DuelBot::keep_way(const View& view, Vec2 move) {
  constexpr double LEAST = 0.3;  // seconds
  constexpr double SAME = 0.5;   // cosine of how far it may turn meanwhile
  kept_for_ += view.dt;
  if (move == Vec2{}) return move;
  const Vec2 way = move.normalized();
  // A turn of more than 60 degrees has to wait until the last such turn is 0.3 seconds old;
  // meanwhile the old direction is driven at the new speed. Smaller turns pass and shift kept_way_
  // without restarting the clock.
  const bool other = way.dot(kept_way_) < SAME;
  if (other && kept_way_ != Vec2{} && kept_for_ < LEAST) return kept_way_ * move.length();
  if (other) kept_for_ = 0;
  kept_way_ = way;
  return move;
}

Vec2 DuelBot::dodge(const View& view) const {
  if (level_.dodge <= 0) return {};
  const Vec2 half = view.sim.kind_of(view.me).half();
  const double margin = std::max(half.x, half.y) + view.sim.tables().shot.pad + DODGE_PAD;
  // Starts at the bot's foresight in seconds, so later arrivals are ignored, then shrinks to the
  // earliest threat.
  double soonest = level_.dodge;
  Vec2 escape;
  for (const DuelShell& shell : view.sim.shells) {
    if (shell.side == view.side) continue;
    const DuelWeapon& weapon = view.sim.tables().weapons[shell.weapon];
    const Vec2 away = view.me.pos - shell.pos;
    // Splits the way from shell to tank: for a shell at (0, 0) flying along (1, 0) and a tank at
    // (6, 0.5), ahead is 6 and beside is (0, 0.5). A negative ahead means it has passed.
    const double ahead = away.dot(shell.dir);
    if (ahead <= 0 || shell.flown + ahead - margin > weapon.range) continue;
    const Vec2 beside = away - shell.dir * ahead;
    const double arrives = ahead / weapon.speed;
    if (arrives > soonest || beside.length() > margin) continue;
    soonest = arrives;
    // A shell coming dead centre gives no usable side, so a fixed one is taken.
    escape = beside.length() < 0.05 ? Vec2(shell.dir.y, -shell.dir.x) : beside.normalized();
  }
  if (escape == Vec2{}) return {};
  Vec2 forward = Vec2::from_angle(view.me.heading);
  // When the escape lies mostly behind the tank, it reverses; otherwise the two directions would
  // nearly cancel out in the sum.
  if (forward.dot(escape) < -0.7) forward = -forward;
  const Vec2 move = (forward + escape * 1.2).normalized();
  return view.has_room(move * LOOK_AHEAD) ? move : -move;
}

// ── Shooting ────────────────────────────────────────────────────────────────────────────────────

void DuelBot::roll_miss() {
  miss_ = random_.between(-level_.miss, level_.miss);
}

// Circling in a narrow place may keep a wall in the line of fire, or the foe just outside the
// sights, for ever. Then it drives at the foe instead.
bool DuelBot::impatient() const {
  return waiting_for_ > level_.react + level_.beam + PATIENCE;
}

bool DuelBot::shoot(const View& view, double aim) {
  const DuelTables& tables = view.sim.tables();
  const bool has_target = view.sees && view.sim.can_fire(view.me) &&
                          view.distance <= view.weapon.range + tables.shot.muzzle;
  // What stands behind the target is no hindrance, so the way ends there.
  const double way = view.distance - tables.shot.muzzle;
  // Tested along the turret's present direction, not the wanted aim.
  const bool possible =
      has_target && clear_volley(view.sim, view.me.pos, view.me.turret, view.weapon, way);
  // A moment without sight of the foe does not make it patient again.
  waiting_for_ = std::max(0.0, waiting_for_ + (has_target ? view.dt : -view.dt));
  // A wall may stand where it has chosen to miss.
  if (has_target && !possible && impatient() && view.me.turret == positive_angle(aim)) roll_miss();
  // Unlike the patience above, the reaction starts anew after a single step without a free shot.
  ready_for_ = possible ? ready_for_ + view.dt : 0;
  if (!possible || ready_for_ < level_.react + (view.weapon.beam ? level_.beam : 0)) return false;
  const double half = view.sim.kind_of(view.foe).width / 2 + tables.shot.pad;
  // The turret must be within 0.7 of the foe's padded half width: a half of 1 at 7 cells allows
  // about 0.1 radians. Until then ready_for_ is kept.
  if (std::abs(angle_difference(view.me.turret, aim)) >
      std::atan2(half * 0.7, std::max(view.distance, 1.0))) {
    return false;
  }
  ready_for_ = waiting_for_ = 0;
  roll_miss();
  return true;
}

bool DuelBot::clear_shot(const DuelSim& sim, Vec2 from, Vec2 to) {
  const Vec2 dir = (to - from).normalized();
  Vec2 at = from + dir * sim.tables().shot.muzzle;
  // Samples every quarter cell and stops a quarter short of the target. A target nearer than the
  // muzzle leaves nothing to test and counts as clear.
  for (double left = (to - at).dot(dir); left > 0.25; left -= 0.25) {
    if (sim.grid().shot_blocked(at)) return false;
    at += dir * 0.25;
  }
  return true;
}

bool DuelBot::clear_volley(const DuelSim& sim, Vec2 pos, double direction, const DuelWeapon& weapon,
                           double reach) {
  // For a beam, the sight check in shoot is the only test of the way.
  if (weapon.beam) return true;
  for (int k = 0; k < weapon.shots; ++k) {
    // Each shot is followed from its own muzzle, and one blocked path holds back the whole volley.
    // A reach of 0 or less, with the foe right at the muzzle, tests nothing.
    const DuelSim::Muzzle muzzle = sim.muzzle_of(weapon, pos, direction, k);
    for (double flown = 0; flown < reach; flown += 0.25) {
      if (sim.grid().shot_blocked(muzzle.at + muzzle.dir * flown)) return false;
    }
  }
  return true;
}

}  // namespace kelbrin
