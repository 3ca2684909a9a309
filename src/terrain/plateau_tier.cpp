#include "terrain/plateau_tier.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <unordered_map>

#include "core/projection.h"
#include "terrain/cubes.h"

namespace kelbrin {

using namespace PlateauCases;

namespace {

constexpr double INFINITE = std::numeric_limits<double>::infinity();

constexpr Vec2 real(Cell cell) {
  return {double(cell.x), double(cell.y)};
}

constexpr bool is_saddle(int kind) {
  return kind == 5 || kind == 10;
}

}  // namespace

IsoV2PlateauTier::IsoV2PlateauTier(int level, GridLayer layer, bool flat, const IsoV2MapData& map,
                                   const IsoV2GridWater& water)
    : level_(level),
      flat_(flat),
      walls_(std::ranges::any_of(
          layer.mask, [](const std::string& row) { return row.find(WALL) != row.npos; })),
      base_(flat ? 0 : (level - 1) * HEIGHT),
      layer_(std::move(layer)),
      width_(layer_.longest_row()) {
  find_ramps();
  find_tiles(map);
  find_loops();
  find_segments();
  cubes_ = std::make_unique<const CubeModel>(*this, map, water);
}

IsoV2PlateauTier::IsoV2PlateauTier(IsoV2PlateauTier&&) noexcept = default;
IsoV2PlateauTier& IsoV2PlateauTier::operator=(IsoV2PlateauTier&&) noexcept = default;
IsoV2PlateauTier::~IsoV2PlateauTier() = default;

// ── Squares ──────────────────────────────────────────────────────────────────────────────────────

bool IsoV2PlateauTier::high(Cell square) const {
  const char mark = layer_.at(square);
  return mark == 'X' || (mark <= 'Z' && ramp_direction(mark) != Cell{});
}

const TierRamp* IsoV2PlateauTier::ramp_of(Cell square) const {
  if (square.x < 0 || square.y < 0 || square.x >= width_ || square.y >= int(mask().size())) {
    return nullptr;
  }
  const int number = ramp_at_[size_t(square.y) * size_t(width_) + size_t(square.x)];
  return number < 0 ? nullptr : &ramps_[size_t(number)];
}

double IsoV2PlateauTier::cell_surface(Cell square, Vec2 point) const {
  if (filled(square)) return top();
  const TierRamp* ramp = ramp_of(square);
  return ramp ? ramp_floor(*ramp, point) : base_;
}

void IsoV2PlateauTier::find_ramps() {
  ramp_at_.assign(size_t(width_) * mask().size(), -1);
  const auto number_at = [this](Cell square) -> int32_t& {
    return ramp_at_[size_t(square.y) * size_t(width_) + size_t(square.x)];
  };
  for (int y = 0; y < int(mask().size()); ++y) {
    for (int x = 0; x < int(mask()[size_t(y)].size()); ++x) {
      const char letter = layer_.at({x, y});
      const Cell down = ramp_direction(letter), side{-down.y, down.x};
      if (down == Cell{} || number_at({x, y}) >= 0) continue;
      TierRamp ramp{.dir = real(down),
                    .perp = real(side),
                    .internal = letter >= 'a',
                    .letter = letter,
                    .u0 = INFINITE,
                    .u1 = -INFINITE,
                    .v0 = INFINITE,
                    .v1 = -INFINITE,
                    .block = int(ramps_.size()),
                    .cells = {{x, y}},
                    .base = base_,
                    .level = level_};

      // 1. All squares of the same letter that touch at their sides.
      number_at({x, y}) = int32_t(ramp.block);
      for (size_t i = 0; i < ramp.cells.size(); ++i) {
        for (const Cell step : SIDE_STEP) {
          const Cell next = ramp.cells[i] + step;
          if (layer_.at(next) != letter || number_at(next) >= 0) continue;
          number_at(next) = int32_t(ramp.block);
          ramp.cells.push_back(next);
        }
      }

      // 2. An inner ramp slopes as far as the plateau stands beside it.
      const auto meets_top = [&](Cell from, Cell step) {
        while (layer_.at(from) == letter) from = from + step;
        return filled(from);
      };
      std::vector<double> flanked;  // places along the ramp
      for (const Cell cell : ramp.cells) {
        if (!ramp.internal || meets_top(cell, side) || meets_top(cell, {-side.x, -side.y})) {
          flanked.push_back(cell_center(cell).dot(ramp.dir));
        }
      }
      for (const double u : flanked) {
        ramp.u0 = std::min(ramp.u0, u - 1);
        ramp.u1 = std::max(ramp.u1, u + 1);
      }
      for (const Cell cell : ramp.cells) {
        const double v = cell_center(cell).dot(ramp.perp);
        ramp.v0 = std::min(ramp.v0, v - 1);
        ramp.v1 = std::max(ramp.v1, v + 1);
      }
      ramps_.push_back(std::move(ramp));
    }
  }
}

// ── Tiles ────────────────────────────────────────────────────────────────────────────────────────

int IsoV2PlateauTier::case_of(Cell tile) const {
  int kind = 0;
  for (int k = 0; k < 4; ++k) kind |= high(tile + CORNER[k]) << k;
  return kind;
}

int IsoV2PlateauTier::top_case_of(Cell tile) const {
  int kind = 0;
  for (int k = 0; k < 4; ++k) kind |= filled(tile + CORNER[k]) << k;
  return kind;
}

const TierTile* IsoV2PlateauTier::tile(Cell tile) const {
  const int x = tile.x + 1, y = tile.y + 1;
  if (x < 0 || y < 0 || x > width_ || y > int(mask().size())) return nullptr;
  const int32_t place = tile_at_[size_t(y) * size_t(width_ + 1) + size_t(x)];
  return place < 0 ? nullptr : &tiles_[size_t(place)];
}

TierTile IsoV2PlateauTier::made(Cell tile, int kind, int top_kind) const {
  TierTile made{.tile = tile,
                .kind = kind,
                .top_kind = top_kind,
                .origin = tile_origin(tile),
                .top = region(top_kind),
                .level = level_,
                .base = base_};
  for (Vec2& point : made.top) point += made.origin;
  const EdgeEnds* ends = edge_ends(kind);
  if (!ends) return made;

  made.a = made.origin + MIDS[int(ends->a)];
  made.b = made.origin + MIDS[int(ends->b)];
  const Vec2 points[] = {made.a, (made.a + made.b) / 2, made.b};
  double highs[3];
  for (int i = 0; i < 3; ++i) {
    double high_side = base_, low_side = -INFINITE;
    for (int k = 0; k < 4; ++k) {
      const double height = cell_surface(tile + CORNER[k], points[i]);
      double& side = kind >> k & 1 ? high_side : low_side;
      side = std::max(side, height);
    }
    highs[i] = high_side;
    made.cliff[size_t(i)] = std::max(0.0, high_side - low_side);
  }
  made.rim = {highs[0], highs[2]};
  const auto [least, most] = std::ranges::minmax(made.cliff);
  if (least >= HEIGHT - NO_CLIFF) {
    made.part = TierTile::Part::FULL;
  } else if (most > NO_CLIFF) {
    made.part = TierTile::Part::END;
  }
  return made;
}

namespace {

// Does water fall over a wall in one of a tile's corners?
bool falls_over(const GridLayer* falls, const GridLayer& tier, Cell tile) {
  return falls && std::ranges::any_of(CORNER, [&](Cell corner) {
           const Cell square = tile + corner;
           return tier.at(square) == IsoV2PlateauTier::WALL &&
                  falls->under(tier.centre(square)) == 'F';
         });
}

// Is there a bridge right beside a tile, or a little before it?
bool bridged(const GridLayer* bridge, const GridLayer& tier, Cell tile) {
  if (!bridge || bridge->mask.empty()) return false;
  const Vec2 from = tier.centre(tile);
  for (int y = -2; y <= 3; ++y) {
    for (int x = -2; x <= 3; ++x) {
      const Vec2 centre = tier.centre(tile + Cell{x, y});
      const bool close = x >= -1 && y >= -1 && x <= 2 && y <= 2;
      const bool before = centre.x + centre.y > from.x + from.y;
      if ((close || before) && bridge->under(centre) == 'B') return true;
    }
  }
  return false;
}

}  // namespace

// The outermost tiles reach over the border of the layer, so that every outline is closed.
void IsoV2PlateauTier::find_tiles(const IsoV2MapData& map) {
  const GridLayer *falls = map.grid("falls"), *bridge = map.grid("bridge");
  const int rows = int(mask().size());
  tile_at_.assign(size_t(width_ + 1) * size_t(rows + 1), -1);
  for (int y = -1; y < rows; ++y) {
    for (int x = -1; x < width_; ++x) {
      const Cell tile{x, y};
      const int kind = case_of(tile), top_kind = top_case_of(tile);
      if (!kind && !top_kind) continue;
      const auto is_wall = [&](Cell corner) { return layer_.at(tile + corner) == WALL; };
      if (flat_ && walls_ && !std::ranges::any_of(CORNER, is_wall)) continue;
      tile_at_[size_t(y + 1) * size_t(width_ + 1) + size_t(x + 1)] = int32_t(tiles_.size());
      TierTile& found = tiles_.emplace_back(made(tile, kind, top_kind));
      found.falls = falls_over(falls, layer_, tile);
      found.under_bridge = found.has_edge() && bridged(bridge, layer_, tile);
    }
  }
}

char IsoV2PlateauTier::line_end(const TierTile& tile) const {
  const EdgeEnds* ends = edge_ends(tile.kind);
  if (!walls_ || !ends) return 0;
  const bool a_open = !this->tile(tile.tile + SIDE_STEP[int(ends->a)]),
             b_open = !this->tile(tile.tile + SIDE_STEP[int(ends->b)]);
  if (a_open == b_open) return 0;
  return a_open ? 'a' : 'b';
}

// ── Outline ──────────────────────────────────────────────────────────────────────────────────────

void IsoV2PlateauTier::find_loops() {
  struct Link {
    Vec2 from, to;
    bool reached = false;  // another link leads here
    bool walked = false;
  };
  std::vector<Link> links;
  std::unordered_map<uint64_t, size_t> from;  // all points lie on half cells
  const auto key = [](Vec2 point) {
    return uint64_t(uint32_t(std::lround(point.x * 2))) << 32 | uint32_t(std::lround(point.y * 2));
  };

  // 1. Edges with their high side to one hand.
  for (const TierTile& tile : tiles_) {
    if (!tile.has_edge()) continue;
    std::vector<Vec2> path = edge_path(tile);
    const Vec2 along = tile.b - tile.a;
    if (Vec2{-along.y, along.x}.dot(case_normal(tile.kind)) > 0) std::ranges::reverse(path);
    for (size_t i = 0; i + 1 < path.size(); ++i) {
      from[key(path[i])] = links.size();
      links.push_back({path[i], path[i + 1]});
    }
  }
  for (const Link& link : links) {
    if (const auto next = from.find(key(link.to)); next != from.end()) {
      links[next->second].reached = true;
    }
  }

  // 2. Follow them: open lines from their ends, then what is closed.
  for (const bool closed : {false, true}) {
    for (Link& first : links) {
      if (first.walked || (!closed && first.reached)) continue;
      std::vector<Vec2> points;
      for (Link* link = &first; link && !link->walked;) {
        link->walked = true;
        points.push_back(link->from);
        const auto next = from.find(key(link->to));
        if (next == from.end()) points.push_back(link->to);
        link = next == from.end() ? nullptr : &links[next->second];
      }
      if (points.size() >= 3) loops_.push_back(std::move(points));
    }
  }
}

void IsoV2PlateauTier::find_segments() {
  for (const TierTile& tile : tiles_) {
    if (tile.part == TierTile::Part::NONE) continue;
    const std::vector<Vec2> path = edge_path(tile);
    const auto [first, middle, last] = tile.cliff;
    if (path.size() == 2) {
      segments_.push_back({path[0], path[1], tile.cliff, level_, first, last});
    } else {
      segments_.push_back({path[0], path[1], tile.cliff, level_, first, middle});
      segments_.push_back({path[1], path[2], tile.cliff, level_, middle, last});
    }
  }
}

std::vector<RampEndGroup> IsoV2PlateauTier::ends() const {
  std::vector<RampEndGroup> groups;
  std::map<std::pair<int, bool>, size_t> known;  // by ramp and side
  for (const TierTile& tile : tiles_) {
    if (tile.part != TierTile::Part::END) continue;
    const TierRamp* ramp = nullptr;
    for (int k = 0; k < 4 && !ramp; ++k) ramp = ramp_of(tile.tile + CORNER[k]);
    if (!ramp) continue;
    const Vec2 mid = (tile.a + tile.b) / 2;
    const bool plus = mid.dot(ramp->perp) > (ramp->v0 + ramp->v1) / 2;
    const auto [place, fresh] = known.try_emplace({ramp->block, plus}, groups.size());
    if (fresh) {
      const double u = ramp->internal ? ramp->u1 : ramp->u0, v = plus ? ramp->v1 : ramp->v0;
      const char key[] = {char(ramp->letter | 0x20), ramp->internal ? 'i' : 'x', '_',
                          plus ? 'p' : 'm'};
      groups.push_back({.key = std::string(key, sizeof(key)),
                        .anchor_at = ramp->dir * u + ramp->perp * v,
                        .dir = ramp->dir});
    }
    groups[place->second].tiles.push_back(&tile);
    groups[place->second].mids.push_back(mid);
  }
  for (RampEndGroup& group : groups) {
    for (const Vec2 mid : group.mids) group.foot += mid / double(group.mids.size());
  }
  return groups;
}

// ── Points ───────────────────────────────────────────────────────────────────────────────────────

// Tops are made of whole squares; only between two that touch at a corner a strip is added.
bool IsoV2PlateauTier::on_top(Vec2 point) const {
  const bool on_square = filled(cell_at(point));
  if (on_square && !(flat_ && walls_)) return true;
  const TierTile* at = tile(cell_at(point - Vec2{1, 1}));
  if (!at) return false;
  return on_square || (is_saddle(at->top_kind) && point_in_polygon(point, at->top));
}

double IsoV2PlateauTier::height(Vec2 point) const {
  if (flat_) return 0;
  return on_top(point) ? top() : cell_surface(cell_at(point), point);
}

double IsoV2PlateauTier::distance(Vec2 point) const {
  double nearest = INFINITE;
  for (const CliffSegment& segment : segments_) {
    nearest = std::min(nearest, segment_distance(point, segment.a, segment.b));
  }
  return on_top(point) ? -nearest : nearest;
}

bool IsoV2PlateauTier::blocks(Vec2 point) const {
  return cubes().zones[Cell::of(point)].closes();
}

bool IsoV2PlateauTier::hides(Vec2 screen, double lift) const {
  constexpr double SAMPLES = 16;  // a level
  if (flat_ || lift >= top() - 0.01) return false;
  const int steps = std::max(1, int((top() - lift) * SAMPLES));
  for (int s = 0; s <= steps; ++s) {
    if (on_top(IsoV2Math::unproject(screen, lift + (top() - lift) * s / steps))) return true;
  }
  return false;
}

}  // namespace kelbrin
