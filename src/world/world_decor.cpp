#include "world/world_decor.h"

#include <algorithm>
#include <cmath>

#include "core/hashes.h"
#include "core/projection.h"
#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"
#include "world/ground_point.h"
#include "world/relief_land.h"
#include "world/relief_roads.h"

namespace kelbrin {

namespace {

using Kind = WorldDecor::Kind;
constexpr int SIZE = WorldMap::SIZE;
constexpr CellRect MAP{0, 0, SIZE, SIZE};

// The cells on which nothing may be strewn: sites with some room around them, and what lies there.
class Busy {
 public:
  Busy() {
    constexpr int AROUND_HOME = 8;
    for (const WorldSite& site : WorldMap::sites()) {
      const int room = WorldMap::radius(site.kind) + 1;
      mark({site.cell.x - room, site.cell.y - room, 2 * room + 1, 2 * room + 1});
    }
    mark(CellRect{WorldMap::HOME.x, WorldMap::HOME.y, 1, 1}.grown(AROUND_HOME));
  }
  void mark(const CellRect& cells) {
    const CellRect on_map = cells.clipped(MAP);
    for (int y = on_map.y; y < on_map.bottom(); ++y) {
      for (int x = on_map.x; x < on_map.right(); ++x) marks_[size_t(y) * SIZE + x] = true;
    }
  }
  bool any(const CellRect& cells) const {
    for (int y = cells.y; y < cells.bottom(); ++y) {
      for (int x = cells.x; x < cells.right(); ++x) {
        if (marks_[size_t(y) * SIZE + x]) return true;
      }
    }
    return false;
  }

 private:
  std::vector<bool> marks_ = std::vector<bool>(size_t(SIZE) * SIZE);
};

// Every cell but the outermost ones, in squares.
template <class Use>
void each_inner_cell(Use use) {
  constexpr int SQUARE = 32;
  for (int top = 0; top < SIZE; top += SQUARE) {
    for (int left = 0; left < SIZE; left += SQUARE) {
      CellRect{left, top, SQUARE, SQUARE}.clipped({1, 1, SIZE - 2, SIZE - 2}).each(use);
    }
  }
}

// A ruin takes 2 × 2 cells.
bool add_ruin(std::vector<WorldDecor>& decor, Busy& busy, Cell cell) {
  const CellRect block{cell.x, cell.y, 2, 2};
  if (busy.any(block)) return false;
  busy.mark(block);
  decor.push_back(
      {Kind::RUIN, cell.centre() + Vec2{0.5, 0.5}, terrain_hash(5 * cell.x, cell.y) % 2});
  return true;
}

class ReliefScatter {
 public:
  ReliefScatter(const ReliefLand& land, const ReliefRoads& roads)
      : land_(land), roads_(roads), relief_(WorldMap::relief()) {}

  std::vector<WorldDecor> all() && {
    each_inner_cell([this](Cell cell) { strew(cell); });
    for (const WorldRelief::Course& ridge : relief_.ridges()) {
      for (size_t i = 1; i < ridge.points.size(); ++i) {
        add_crags(ridge.points[i - 1], ridge.points[i]);
      }
    }
    each_inner_cell([this](Cell cell) { line_shore(cell); });
    return std::move(decor_);
  }

 private:
  void strew(Cell cell) {
    constexpr double FROM_WATER = 1.2, FROM_ROAD = 1.6;
    const auto [x, y] = cell;
    const Vec2 centre = cell.centre();
    if (busy_.any({x, y, 1, 1}) || relief_.water(centre) > -FROM_WATER ||
        roads_.away(centre) < FROM_ROAD) {
      return;
    }
    const double roll = unit_of(terrain_hash(x, y)), rocky = relief_.rock(centre),
                 woods = relief_.forest(centre);
    const bool open = woods < 0.6 && rocky < 0.2;
    const auto add_rock = [&] {
      decor_.push_back({Kind::ROCK, centre, terrain_hash(x, 7 * y) % 8});
    };
    if (rocky > 0.35 && roll < 0.05 + 0.08 * rocky) {
      add_rock();
    } else if (woods > 0.66 && roll < (woods - 0.66) * 2.2) {
      // Not in rows.
      const Vec2 aside{hash01(x, y, 3) - 0.5, hash01(x, y, 4) - 0.5};
      decor_.push_back({Kind::TREE, centre + aside * 0.8, terrain_hash(3 * x, 5 * y)});
    } else if (roll > 0.994) {
      add_rock();
    } else if (roll > 0.9915 && open) {
      add_ruin(decor_, busy_, cell);
    } else if (roll > 0.9895 && open) {
      decor_.push_back({Kind::WRECK, centre});
    }
  }

  void add_crags(Vec2 from, Vec2 to) {
    constexpr double STEP = 2.2, ASIDE = 1.6, LEAST_HEIGHT = 1.5, FROM_WATER = 2, FROM_ROAD = 1.9;
    const int steps = std::max(1, int(from.distance(to) / STEP));
    const auto roll = [](double a, double b) {
      return unit_of(terrain_hash(int(a), int(b))) - 0.5;
    };
    for (int k = 0; k < steps; ++k) {
      const Vec2 at = from.lerp(to, double(k) / steps);
      const Vec2 point = at + Vec2{roll(7 * at.x, 5 * at.y), roll(3 * at.y, 11 * at.x)} * ASIDE;
      const Cell cell = Cell::of(point);
      const CellRect taken{cell.x, cell.y, 1, 1};
      if (!MAP.contains(cell) || busy_.any(taken) || relief_.height(point) < LEAST_HEIGHT ||
          relief_.water(point) > -FROM_WATER || roads_.away(point) < FROM_ROAD || hides(point)) {
        continue;
      }
      busy_.mark(taken);
      decor_.push_back({Kind::CRAG, point, terrain_hash(13 * cell.x, 17 * cell.y)});
    }
  }

  static bool hides(Vec2 crag) {
    return std::ranges::any_of(WorldMap::sites(), [crag](const WorldSite& site) {
      return crag_hides(crag, site.cell.centre(), WorldMap::radius(site.kind));
    });
  }

  // Reeds grow in patches; pebbles, stones and bushes lie here and there.
  void line_shore(Cell cell) {
    constexpr double FROM_ROAD = 1.5;
    const auto [x, y] = cell;
    const Vec2 point = Vec2{double(x), double(y)} + Vec2{hash01(x, y, 5), hash01(x, y, 6)};
    const double wet = land_.shore(point), roll = hash01(x, y, 7);
    if (wet < -1.6 || wet > 0.3 || busy_.any({x, y, 1, 1}) || roads_.away(point) < FROM_ROAD)
      return;
    const auto variant = int64_t(hash01(x, y, 8) * 1000);
    const bool reedy = relief_.forest({point.y, point.x}) > 0.55;
    if (wet > -0.25 && reedy && roll < 0.7) {
      decor_.push_back({Kind::REED, point, variant});
      decor_.push_back({Kind::REED, point + Vec2{0.5, -0.35}, variant / 7});
    } else if (wet > -0.55 && wet < -0.15 && roll < 0.25) {
      decor_.push_back({Kind::PEBBLES, point, variant});
    } else if (wet > -0.5 && wet < -0.1 && roll > 0.85) {
      decor_.push_back({Kind::STONE, point, variant});
    } else if (wet < -0.95 && roll > 0.90 && relief_.rock(point) < 0.1) {
      decor_.push_back({Kind::BUSH, point, variant});
    }
  }

  const ReliefLand& land_;
  const ReliefRoads& roads_;
  const WorldRelief& relief_;
  Busy busy_;
  std::vector<WorldDecor> decor_;
};

}  // namespace

std::vector<WorldDecor> flat_decor() {
  constexpr double RUIN_ABOVE = 0.9985, WRECK_ABOVE = 0.997;
  std::vector<WorldDecor> decor;
  Busy busy;
  each_inner_cell([&](Cell cell) {
    if (busy.any({cell.x, cell.y, 1, 1})) return;
    const double roll = unit_of(terrain_hash(cell.x, cell.y));
    if (roll > RUIN_ABOVE && add_ruin(decor, busy, cell)) return;
    if (roll > WRECK_ABOVE) decor.push_back({Kind::WRECK, cell.centre()});
  });
  return decor;
}

// Crags stand high on their ridges: what counts is how both are seen.
bool crag_hides(Vec2 crag, Vec2 centre, double reach) {
  constexpr Rect CRAG{-70, -55, 140, 80};  // field px around its foot
  constexpr double ROOFS = 80;             // field px over the middle of a base
  if (crag.x + crag.y <= centre.x + centre.y) return false;
  const double wide = reach * IsoV2Math::HALF_CELL.x, low = reach * IsoV2Math::HALF_CELL.y;
  const Rect base{-wide, -ROOFS, 2 * wide, ROOFS + low};
  return CRAG.moved(on_ground(crag)).overlaps(base.moved(on_ground(centre)));
}

std::vector<WorldDecor> relief_decor(const ReliefLand& land, const ReliefRoads& roads) {
  return ReliefScatter(land, roads).all();
}

}  // namespace kelbrin
