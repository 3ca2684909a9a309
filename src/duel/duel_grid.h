// The terrain of one fight, cell by cell: where tanks fit, what stops shots, which building owns a
// cell. Corners of rock are cut away so that tanks slide around them.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/geometry.h"
#include "duel/duel_arena.h"
#include "duel/duel_tables.h"

namespace kelbrin {

class DuelMap;

class DuelGrid {
 public:
  enum Kind : uint8_t { OPEN, WATER, ROCK };
  // Part of the sign: raise it with every change of the laying or cutting rules.
  static constexpr int RULES = 33;
  static constexpr double SHOT_LIFT = 0.7;  // levels above ground at which cover is outlined

  DuelGrid(const DuelMap& map, const DuelAtlas& atlas);
  // Building hit points come with the fight; until then no cell has an owner.
  int size() const { return size_; }
  CellRect area() const { return {0, 0, size_, size_}; }
  // Host and client run the same map and grid rules when these agree.
  uint32_t sign() const { return sign_; }

  // Kind of ground under a point; rock outside.
  Kind cell(Vec2 at) const;
  bool is_open(Vec2 at) const { return cell(at) == OPEN; }
  // Without the cuts.
  Kind laid(Cell cell) const { return kinds_[index(cell)]; }
  // Does a round footprint fit?
  bool fits(Vec2 at, double radius) const;
  // Does a hull fit? Its footprint is a stadium as long as the hull and as wide as its bound.
  bool fits(Vec2 at, double heading, const DuelTank& tank) const;

  // Shots fly on outside the map.
  bool shot_blocked(Vec2 at) const;
  bool holds_shot(Cell cell) const { return area().contains(cell) && holds_shot_[index(cell)]; }
  // Number of the destructible building under a point, or -1.
  int object_at(Vec2 at) const;

  // First corner of a cell that is cut by a triangle, or -1; the cell's outline after its cuts.
  int cut_corner(Cell cell) const;
  std::vector<Vec2> cell_shape(Cell cell, bool shot) const;

  const std::vector<ArenaObject>& objects() const { return objects_; }
  // Puts a placed object on another stage and lays the ground around it anew. Answers what was
  // laid.
  CellRect set_stage(int n, int stage);
  // Every rectangle that was laid anew, in order.
  const std::vector<CellRect>& restaged() const { return restaged_; }

 private:
  // What is cut off a cell: how deep at each corner, and the kind of ground that lies there
  // instead.
  class Cuts {
   public:
    static constexpr int WHOLE = 4;  // depth at which nothing is left of the cell
    int depth(int corner) const { return bits_ >> (3 * corner) & 7; }
    void deepen(int corner, int depth) {
      if (depth > this->depth(corner)) put(depth, 3 * corner, 3);
    }
    Kind beyond() const { return static_cast<Kind>(bits_ >> 12); }
    void beyond(Kind kind) { put(kind, 12, 2); }
    bool any() const { return bits_ != 0; }
    // Does a point lie there, from 0 to 1 in the cell?
    bool contain(Vec2 local) const;
    uint16_t bits() const { return bits_; }

   private:
    void put(int value, int from, int count) {
      const int others = ~(((1 << count) - 1) << from);
      bits_ = static_cast<uint16_t>((bits_ & others) | value << from);
    }
    uint16_t bits_ = 0;  // a fight asks for many cells: they are kept small
  };

  size_t index(Cell cell) const { return static_cast<size_t>(cell.y) * size_ + cell.x; }
  void lay(CellRect area);
  void cut_relief(CellRect area);
  void cut_objects(CellRect area);
  void cut_shots(CellRect area);
  void find_owners();
  uint32_t make_sign() const;
  // Cells outside count as rock.
  Kind neighbour(Cell cell) const { return area().contains(cell) ? laid(cell) : ROCK; }

  const DuelMap* map_;
  const DuelAtlas* atlas_;
  int size_;
  int cut_reach_;
  std::vector<Kind> kinds_;
  std::vector<uint8_t> sheer_, holds_shot_;
  std::vector<Cuts> cuts_, shot_cuts_;
  std::vector<int16_t> owners_;
  std::vector<ArenaObject> objects_;
  std::vector<CellRect> restaged_;
  uint32_t sign_ = 0;
};

}  // namespace kelbrin
