#include "terrain/views/plateau_view.h"

#include <algorithm>
#include <unordered_map>

#include "core/projection.h"
#include "draw/canvas.h"
#include "terrain/views/cubes_view.h"
#include "terrain/views/ground_view.h"

namespace kelbrin {

namespace {

constexpr auto shade_color = IsoV2GroundView::shade_color;

std::array<Vec2, 4> square_of(const IsoV2PlateauTier& tier, Cell square) {
  const Cell north = tier.layer().corner(square);
  const double x = north.x, y = north.y;
  return {{{x, y}, {x + 2, y}, {x + 2, y + 2}, {x, y + 2}}};
}

// Ground of the map at the given heights, lit by the given colours.
void add_ground(Triangles& mesh, std::span<const Vec2> points, auto height, auto color) {
  const auto first = uint32_t(mesh.vertices.size());
  const std::vector<uint32_t> indices = triangulate(points);
  if (indices.empty()) return;
  for (const Vec2 point : points) {
    const double level = height(point);
    const Vec2 at = IsoV2Math::project(point, level);
    mesh.vertices.push_back(
        {float(at.x), float(at.y), float(point.x), float(point.y), color(level)});
  }
  for (const uint32_t index : indices) mesh.indices.push_back(first + index);
}

}  // namespace

// ── Tops and ramps ──────────────────────────────────────────────────────────────────────────────

const IsoV2PlateauTier* IsoV2PlateauView::tier() const {
  return terrain_of(*this).plateau.tier(level_);
}

void IsoV2PlateauView::on_enter() {
  if (child("Cubes")) return;
  if (terrain_of(*this).plateau.art() && tier() && !tier()->flat()) {
    add<IsoV2GridPlateauShade>(level_)->name("GridShade");
  }
  add<IsoV2CubesView>(level_)->name("Cubes");
}

void IsoV2PlateauView::on_draw(Canvas& canvas) {
  const IsoV2PlateauTier* tier = this->tier();
  if (!tier || tier->flat() || terrain_of(*this).look.art_hidden()) return;
  Triangles mesh;
  for (const TierRamp& ramp : tier->ramps()) {
    for (const Cell square : ramp.cells) {
      const std::array<Vec2, 4> corners = square_of(*tier, square);
      const auto floor = [&ramp](Vec2 point) { return PlateauCases::ramp_floor(ramp, point); };
      const auto raised = [&](size_t k) {
        return Vec3{corners[k].x, corners[k].y, floor(corners[k])};
      };
      const double slope = IsoV2Math::shade(raised(0), raised(1), raised(2));
      add_ground(mesh, corners, floor, [&](double level) {
        // Where it meets level ground it has that light.
        const bool at_end = nearly_equal(level, tier->top()) || nearly_equal(level, tier->base());
        return shade_color(at_end ? 1 : slope);
      });
    }
  }
  for (const TierTile& tile : tier->tiles()) {
    add_ground(
        mesh, tile.top, [tier](Vec2) { return tier->top(); },
        [](double) { return shade_color(1); });
  }
  if (!mesh.empty()) canvas.mesh(std::make_shared<Mesh>(std::move(mesh)));
}

std::vector<TerrainLine> IsoV2PlateauView::grid_lines() const {
  std::vector<TerrainLine> lines;
  const IsoV2PlateauTier* tier = this->tier();
  if (!tier || tier->flat()) return lines;
  const auto add = [&lines](std::span<const Vec2> outline, auto height) {
    for (const auto& [from, to, line] : IsoV2Math::grid_inside(outline)) {
      lines.push_back({from, height(from), to, height(to), line});
    }
  };
  for (const TierRamp& ramp : tier->ramps()) {
    for (const Cell square : ramp.cells) {
      add(square_of(*tier, square),
          [&ramp](Vec2 point) { return PlateauCases::ramp_floor(ramp, point); });
    }
  }
  for (const TierTile& tile : tier->tiles()) {
    if (tile.top.size() >= 3) add(tile.top, [tier](Vec2) { return tier->top(); });
  }
  return lines;
}

// ── Rim ─────────────────────────────────────────────────────────────────────────────────────────

namespace {

struct RimPoint {
  double cliff, height;  // of the cliff below, and of the rim; in levels
};

// Outlines turn on half cells.
uint64_t half_cell(Vec2 point) {
  return uint64_t(uint32_t(std::lround(point.x * 2))) << 32 | uint32_t(std::lround(point.y * 2));
}

std::unordered_map<uint64_t, RimPoint> rim_of(const IsoV2PlateauTier& tier) {
  std::unordered_map<uint64_t, RimPoint> rim;
  for (const TierTile& tile : tier.tiles()) {
    if (!tile.has_edge()) continue;
    const auto [from, middle, to] = tile.cliff;
    rim[half_cell(tile.a)] = {from, tile.rim[0]};
    rim[half_cell(tile.b)] = {to, tile.rim[1]};
    if (!PlateauCases::is_straight(tile.kind)) {
      rim[half_cell(tile.origin + Vec2{1, 1})] = {middle, (tile.rim[0] + tile.rim[1]) / 2};
    }
  }
  return rim;
}

// The outline moved inward by the width of the shade.
std::vector<Vec2> inner_line(const std::vector<Vec2>& loop) {
  constexpr double SHARPEST = 0.3;  // longer ways at sharp corners are cut
  const size_t count = loop.size();
  const auto inward = [&](size_t i) {  // outlines have the plateau to one hand, holes too
    const Vec2 along = (loop[(i + 1) % count] - loop[i]).normalized();
    return Vec2{-along.y, along.x};
  };
  std::vector<Vec2> inner;
  for (size_t i = 0; i < count; ++i) {
    const Vec2 before = inward((i + count - 1) % count);
    const Vec2 middle = (before + inward(i)).normalized();
    inner.push_back(
        loop[i] + middle * (IsoV2GridPlateauShade::WIDTH / std::max(SHARPEST, middle.dot(before))));
  }
  return inner;
}

}  // namespace

void IsoV2GridPlateauShade::on_draw(Canvas& canvas) {
  const IsoV2PlateauTier* tier = terrain_of(*this).plateau.tier(level_);
  if (!tier || terrain_of(*this).look.art_hidden()) return;
  const std::unordered_map<uint64_t, RimPoint> rim = rim_of(*tier);
  Triangles mesh;
  const auto add = [&mesh](Vec2 point, double height, double strength) {
    const Vec2 at = IsoV2Math::project(point, height);
    mesh.vertices.push_back({float(at.x), float(at.y), NO_PICTURE, 0,
                             EDGE.with_opacity(EDGE.a * float(clamp01(strength)))});
  };
  for (const std::vector<Vec2>& loop : tier->loops()) {
    const std::vector<Vec2> inner = inner_line(loop);
    const auto first = uint32_t(mesh.vertices.size()), count = uint32_t(loop.size());
    for (uint32_t i = 0; i < count; ++i) {
      const auto found = rim.find(half_cell(loop[i]));
      const RimPoint point =
          found == rim.end() ? RimPoint{PlateauCases::HEIGHT, tier->top()} : found->second;
      add(loop[i], point.height, point.cliff / PlateauCases::HEIGHT);
      add(inner[i], point.height, 0);
      const uint32_t here = first + 2 * i, next = first + 2 * ((i + 1) % count);
      for (const uint32_t index : {here, next, next + 1, here, next + 1, here + 1}) {
        mesh.indices.push_back(index);
      }
    }
  }
  if (!mesh.empty()) canvas.mesh(std::make_shared<Mesh>(std::move(mesh)));
}

}  // namespace kelbrin
