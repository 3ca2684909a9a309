/*
 * Answers where a tank can stand and what holds a shot on a map of square cells whose corners may
 * be cut off at a slant. lay builds the answers: it stamps the objects on the map's ground, sets
 * the kind of each cell, and then derives the cuts and the owners. The constructor lays the whole
 * area, and set_stage lays the surroundings of one changed object again. The questions only read
 * the finished arrays, which hold separate cuts for driving and for shots.
 */
#include "duel/duel_grid.h"

#include <algorithm>

#include "core/hashes.h"
#include "core/text.h"
#include "duel/duel_map.h"
#include "duel/duel_table.h"

namespace kelbrin {

namespace {

constexpr double CUT_LEGS[] = {0, 0.5, 1.0, 1.5};  // along the cell's sides, by depth
// CORNER_SIDES and INWARD use the same order of corners, so the three must change together.
constexpr Cell CORNERS[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
// The two side neighbours of each corner, and the way into the cell.
constexpr Cell CORNER_SIDES[][2] = {
    {{0, -1}, {-1, 0}}, {{0, -1}, {1, 0}}, {{0, 1}, {1, 0}}, {{0, 1}, {-1, 0}}};
constexpr Cell INWARD[] = {{1, 1}, {-1, 1}, {-1, -1}, {1, -1}};

// Footprints are tested in their middle and at their rim, there in steps of 45°.
const double DIAGONAL = std::sqrt(0.5);

}  // namespace

// Keeps pointers to map and atlas, so both must outlive the grid. The sign is made once, from the
// first laying; set_stage leaves it as it is.
DuelGrid::DuelGrid(const DuelMap& map, const DuelAtlas& atlas)
    : map_(&map),
      atlas_(&atlas),
      size_(map.size),
      cut_reach_(atlas.cut_reach()),
      kinds_(map.ground.size()),
      sheer_(kinds_.size()),
      holds_shot_(kinds_.size()),
      cuts_(kinds_.size()),
      shot_cuts_(kinds_.size()),
      owners_(kinds_.size(), -1),
      objects_(map.objects(atlas)) {
  lay(area());
  sign_ = make_sign();
}

// ── Questions ───────────────────────────────────────────────────────────────────────────────────

bool DuelGrid::Cuts::contain(Vec2 local) const {
  for (int corner = 0; corner < 4; ++corner) {
    const int depth = this->depth(corner);
    if (depth == 0) continue;
    if (depth == WHOLE) return true;
    // Measured along the cell's sides: (0.8, 0.1) is 0.3 away from corner (1, 0) and so lies in a
    // cut with legs of 0.5. A point on the slanted side itself is not cut off.
    const double away =
        std::abs(local.x - CORNERS[corner].x) + std::abs(local.y - CORNERS[corner].y);
    if (away < CUT_LEGS[depth]) return true;
  }
  return false;
}

DuelGrid::Kind DuelGrid::cell(Vec2 at) const {
  // Outside counts as rock, which keeps tanks on the map; the negated test also catches NaN.
  if (!(at.x >= 0 && at.y >= 0 && at.x < size_ && at.y < size_)) return ROCK;
  const Cell c{static_cast<int>(at.x), static_cast<int>(at.y)};
  const size_t i = index(c);
  const Cuts cuts = cuts_[i];
  return cuts.any() && cuts.contain({at.x - c.x, at.y - c.y}) ? cuts.beyond() : kinds_[i];
}

bool DuelGrid::fits(Vec2 at, double r) const {
  const double d = r * DIAGONAL;
  return is_open(at) && is_open({at.x + r, at.y}) && is_open({at.x + d, at.y + d}) &&
         is_open({at.x, at.y + r}) && is_open({at.x - d, at.y + d}) && is_open({at.x - r, at.y}) &&
         is_open({at.x - d, at.y - d}) && is_open({at.x, at.y - r}) &&
         is_open({at.x + d, at.y - d});
}

bool DuelGrid::fits(Vec2 at, double heading, const DuelTank& tank) const {
  // The hull is a capsule: length 1.4 and bound 1.0 give r = 0.5 and core = 0.2, so the centres of
  // the round ends lie 0.2 from the middle and the tips 0.7. A hull no longer than its bound is a
  // circle.
  const double r = tank.bound / 2, core = tank.length / 2 - r;
  if (core <= 0) return fits(at, r);
  const Vec2 forward = Vec2::from_angle(heading);
  const Vec2 along = forward * r, across{along.y, -along.x}, to_end = forward * core;
  if (!is_open(at) || !is_open(at + across) || !is_open(at - across)) return false;
  const Vec2 slant_left = (along + across) * DIAGONAL, slant_right = (along - across) * DIAGONAL;
  for (const double side : {1.0, -1.0}) {
    const Vec2 end = at + to_end * side;
    if (!is_open(end + along * side) || !is_open(end + slant_left * side) ||
        !is_open(end + slant_right * side) || !is_open(end + across) || !is_open(end - across)) {
      return false;
    }
  }
  return true;
}

bool DuelGrid::shot_blocked(Vec2 at) const {
  // Unlike in cell, the outside blocks nothing here.
  if (!(at.x >= 0 && at.y >= 0 && at.x < size_ && at.y < size_)) return false;
  const Cell c{static_cast<int>(at.x), static_cast<int>(at.y)};
  const size_t i = index(c);
  const Cuts cuts = shot_cuts_[i];
  return holds_shot_[i] && !(cuts.any() && cuts.contain({at.x - c.x, at.y - c.y}));
}

int DuelGrid::object_at(Vec2 at) const {
  const Cell c = Cell::of(at);
  return area().contains(c) ? owners_[index(c)] : -1;
}

int DuelGrid::cut_corner(Cell c) const {
  if (!area().contains(c)) return -1;
  for (int corner = 0; corner < 4; ++corner) {
    const int depth = cuts_[index(c)].depth(corner);
    if (depth > 0 && depth < Cuts::WHOLE) return corner;
  }
  return -1;
}

std::vector<Vec2> DuelGrid::cell_shape(Cell c, bool shot) const {
  const Vec2 origin(c.x, c.y);
  std::vector<Vec2> shape;
  for (const Cell corner : CORNERS) shape.push_back({origin.x + corner.x, origin.y + corner.y});
  if (!area().contains(c)) return shape;
  const Cuts cuts = shot ? shot_cuts_[index(c)] : cuts_[index(c)];
  for (int corner = 0; corner < 4; ++corner) {
    const int depth = cuts.depth(corner);
    if (depth == 0) continue;
    if (depth == Cuts::WHOLE) return {};
    // Keeps what lies beyond the slanted side of the triangle.
    const Vec2 tip(origin.x + CORNERS[corner].x, origin.y + CORNERS[corner].y);
    const Vec2 inward(INWARD[corner].x, INWARD[corner].y);
    const auto beyond = [&](Vec2 p) { return (p - tip).dot(inward) - CUT_LEGS[depth]; };
    std::vector<Vec2> kept;
    for (size_t i = 0; i < shape.size(); ++i) {
      const Vec2 a = shape[i], b = shape[(i + 1) % shape.size()];
      const double from = beyond(a), to = beyond(b);
      if (from >= 0) kept.push_back(a);
      // Adds the point where a side crosses the slant; a corner exactly on it is kept above and
      // not added twice. A square that loses a triangle with legs of 0.5 ends up with five
      // corners.
      if ((from > 0 && to < 0) || (from < 0 && to > 0))
        kept.push_back(a.lerp(b, from / (from - to)));
    }
    shape = std::move(kept);
  }
  return shape;
}

// ── Laying ──────────────────────────────────────────────────────────────────────────────────────

CellRect DuelGrid::set_stage(int n, int stage) {
  const PlacedObject& row = map_->placed[n];
  const CellRect before = objects_[n].box;
  objects_[n] = DuelArena::object(*atlas_, row.id, {row.x, row.y}, n, stage, row.turn);
  // The old box is needed because cells that the object leaves must be laid again, the margin
  // because cuts reach cut_reach_ cells and depend on neighbours one further.
  const CellRect changed = before.united(objects_[n].box).grown(cut_reach_ + 1).clipped(area());
  lay(changed);
  restaged_.push_back(changed);
  return changed;
}

void DuelGrid::lay(CellRect rect) {
  rect = rect.clipped(area());
  std::string marks = map_->ground;
  for (const ArenaObject& object : objects_) {
    if (object.box.overlaps(rect)) DuelArena::stamp(marks, size_, object, rect);
  }
  rect.each([&](Cell c) {
    const size_t i = index(c);
    const char mark = marks[i];
    const bool rock = mark == DuelArena::MARK_ROCK || mark == DuelArena::MARK_LEDGE ||
                      mark == DuelArena::MARK_DROP;
    kinds_[i] = mark == DuelArena::MARK_WATER ? WATER : rock ? ROCK : OPEN;
    sheer_[i] = mark == DuelArena::MARK_DROP;
    // A ledge or a drop stops tanks but not shots; MARK_SHOT holds shots while the cell stays open
    // to tanks.
    holds_shot_[i] = mark == DuelArena::MARK_ROCK || mark == DuelArena::MARK_SHOT;
  });
  // The cuts depend on the kinds set above. cut_relief also clears the cuts that cut_objects adds
  // to, so it must run first.
  cut_relief(rect);
  cut_objects(rect);
  cut_shots(rect);
  find_owners();
}

// Rounds the convex corners of raised ground. The rows and their order decide what lies beyond a
// cell that two corners reach.
void DuelGrid::cut_relief(CellRect rect) {
  rect.each([&](Cell c) { cuts_[index(c)] = {}; });
  // A corner outside rect can cut cells inside it, so corners are looked for in a wider area,
  // while only cells of rect are written.
  const CellRect near = rect.grown(cut_reach_).clipped(area());
  std::vector<uint8_t> covered(kinds_.size());
  for (const ArenaObject& object : objects_) {
    if (!object.box.overlaps(near)) continue;
    for (const Cell c : DuelArena::cells_of(object)) {
      if (area().contains(c)) covered[index(c)] = 1;
    }
  }
  const auto skipped = [&](Cell c) {
    return laid(c) != ROCK || sheer_[index(c)] || covered[index(c)];
  };

  near.each([&](Cell c) {
    if (skipped(c)) return;
    for (int corner = 0; corner < 4; ++corner) {
      const auto& [first, second] = CORNER_SIDES[corner];
      // Both outer neighbours must not be rock and both opposite ones must be, so a wall one cell
      // thick keeps its square ends.
      const bool convex = neighbour(c + first) != ROCK && neighbour(c + second) != ROCK &&
                          neighbour(c - first) == ROCK && neighbour(c - second) == ROCK;
      if (!convex) continue;
      const bool water = neighbour(c + first) == WATER && neighbour(c + second) == WATER;
      for (const ReliefCut& cut : atlas_->relief_cuts) {
        // The atlas gives its cuts for one corner and INWARD mirrors them: an offset of (1, 0)
        // becomes (-1, 0) at corner 1.
        const Cell target{c.x + cut.dx * INWARD[corner].x, c.y + cut.dy * INWARD[corner].y};
        if (!rect.contains(target) || skipped(target)) continue;
        Cuts& cuts = cuts_[index(target)];
        // A whole cut takes the cell whichever corner holds it, so it is kept at corner 0.
        cuts.deepen(cut.depth == Cuts::WHOLE ? 0 : corner, cut.depth);
        cuts.beyond(water ? WATER : OPEN);
      }
    }
  });
}

void DuelGrid::cut_objects(CellRect rect) {
  for (const ArenaObject& object : objects_) {
    if (!object.frame || !object.layers.move || !object.box.overlaps(rect)) continue;
    for (const CellCut& cut : object.frame->cuts) {
      const Cell c = Cell{object.box.x, object.box.y} + cut.cell;
      if (!rect.contains(c) || laid(c) != ROCK) continue;
      Cuts& cuts = cuts_[index(c)];
      cuts.deepen(cut.corner, cut.depth);
      const auto& [first, second] = CORNER_SIDES[cut.corner];
      if (neighbour(c + first) == WATER && neighbour(c + second) == WATER) cuts.beyond(WATER);
    }
  }
}

void DuelGrid::cut_shots(CellRect rect) {
  rect.each([&](Cell c) { shot_cuts_[index(c)] = {}; });
  for (const ArenaObject& object : objects_) {
    if (!object.frame || !object.layers.shot || !object.box.overlaps(rect)) continue;
    for (const CellCut& cut : object.frame->shot_cuts) {
      const Cell c = Cell{object.box.x, object.box.y} + cut.cell;
      if (rect.contains(c) && holds_shot_[index(c)])
        shot_cuts_[index(c)].deepen(cut.corner, cut.depth);
    }
  }
}

void DuelGrid::find_owners() {
  std::ranges::fill(owners_, int16_t{-1});
  for (const ArenaObject& object : objects_) {
    // Only numbered objects that hold shots and have hit points in the table own cells; where two
    // share a cell, the later one wins.
    if (object.n < 0 || !object.layers.shot || DuelTable::hp(object.id) <= 0) continue;
    for (const Cell c : DuelArena::cells_of(object)) {
      if (area().contains(c)) owners_[index(c)] = static_cast<int16_t>(object.n);
    }
  }
}

uint32_t DuelGrid::make_sign() const {
  const auto hash_of = [](const std::vector<Cuts>& cells) {
    uint32_t hash = 2166136261u;
    // Each step takes in the hash so far, so the order of the cells counts too.
    for (const Cuts cuts : cells) hash = mix32(hash ^ cuts.bits()) * 16777619u;
    return std::to_string(hash);
  };
  std::string text = std::to_string(RULES) + "\n" + join(DuelArena::build(*map_, *atlas_), "\n");
  return text_hash(text + "\n" + hash_of(cuts_) + "\n" + hash_of(shot_cuts_));
}

}  // namespace kelbrin
