#include "terrain/views/cubes_view.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "core/hashes.h"
#include "core/projection.h"
#include "draw/canvas.h"
#include "terrain/cube_look.h"
#include "terrain/plateau_art.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

namespace {

constexpr Color TOP{0.53f, 0.64f, 0.37f}, SOUTH{0.64f, 0.57f, 0.48f}, EAST{0.5f, 0.44f, 0.38f};
constexpr Color LINE{0.24f, 0.21f, 0.17f, 0.6f}, TOP_LINE{0.3f, 0.4f, 0.2f, 0.55f};
constexpr Color SLOPE{1, 0.86f, 0.24f, 0.85f};
constexpr Color RAMP_FACE{1, 0.85f, 0.2f}, RAMP_LINE{1, 0.9f, 0.35f, 0.8f};
constexpr Color RAMP_TOP{0.62f, 0.66f, 0.42f}, EDGE_LINE{0.2f, 0.17f, 0.13f, 0.75f};
constexpr Color OVERLAY_LINE{1, 1, 1, 0.55f};
constexpr float OVERLAY_FACE = 0.22f;  // opacity of faces drawn over the pictures
constexpr int OVERLAY_ORDER = 50;
constexpr double WIDTH = 1.2, THIN = WIDTH * 0.8, THICK = WIDTH * 1.6;  // px
constexpr Vec3 LIGHT{-0.35, 0.6, 0.72};

// A see-through box over a cell.
struct Volume {
  enum Kind : uint8_t { NONE, LOW, RIM, STRIP, WATER, SURFACE, FALL, FOAM, DECOR };
  int8_t floor = 0, ceiling = 0;
  Kind kind = NONE;
  bool operator==(const Volume&) const = default;
};
struct VolumeLook {
  Color fill, edge;
};
constexpr VolumeLook VOLUME[] = {
    {},
    {{0.85f, 0.5f, 0.25f, 0.16f}, {1, 0.72f, 0.45f, 0.75f}},
    {{0.55f, 0.95f, 0.45f, 0.14f}, {0.8f, 1, 0.65f, 0.75f}},
    {{0.92f, 0.3f, 0.2f, 0.2f}, {1, 0.6f, 0.5f, 0.8f}},
    {{0.25f, 0.55f, 0.95f, 0.3f}, {0.6f, 0.85f, 1, 0.7f}},
    {{0.25f, 0.55f, 0.95f, 0.22f}, {0.6f, 0.85f, 1, 0.25f}},
    {{0.75f, 0.9f, 1, 0.35f}, {0.85f, 0.95f, 1, 0.8f}},
    {{1, 1, 1, 0.3f}, {1, 1, 1, 0.7f}},
    {{0.95f, 0.2f, 0.15f, 0.3f}, {1, 0.4f, 0.35f, 0.85f}},
};
using Volumes = CellGrid<Volume>;

Volume::Kind volume_of(CubeZone::Kind kind) {
  using enum CubeZone::Kind;
  return kind == TOP    ? Volume::RIM
         : kind == LOW  ? Volume::LOW
         : kind == FALL ? Volume::FALL
                        : Volume::FOAM;
}

Vec3 corner(Cell cell, int k, double height) {
  const Cell at = cell + IsoV2Cubes::CORNER[k];
  return {double(at.x), double(at.y), height};
}

// Lit by the plane through three points.
Color lit(const Color& color, Vec3 a, Vec3 b, Vec3 c) {
  Vec3 normal = (b - a).cross(c - a).normalized();
  if (normal.z < 0) normal = normal * -1;
  const Vec3 light = LIGHT.normalized();
  const auto k = float(std::clamp(normal.dot(light) / light.z, 0.45, 1.25));
  return {color.r * k, color.g * k, color.b * k, color.a};
}

// ── The tier's own surface ──────────────────────────────────────────────────────────────────────

class CubeMesh {
 public:
  CubeMesh(const IsoV2PlateauTier& tier, const Volumes& volumes, bool overlay)
      : cubes_(tier.cubes()), volumes_(volumes), ground_(int(tier.base())), overlay_(overlay) {}

  // Stairs and blocks.
  void add_columns() {
    back_to_front(Volumes::SIZE, [this](Cell cell) {
      const bool ramp = cubes_.ramps[cell] >= 0;
      if (ramp || cubes_.heights[cell] != CubeModel::NO_HEIGHT) column(cell, ramp);
      add_volume(cell);
    });
  }

  // One surface through the corners of the cells.
  void add_smooth() {
    back_to_front(Volumes::SIZE, [this](Cell cell) {
      const bool ramp = cubes_.ramps[cell] >= 0;
      if (ramp || cubes_.corners(cell)) smooth_cell(cell, ramp);
      add_volume(cell);
    });
  }

  void line(Vec3 a, Vec3 b, double width, const Color& color) { mesh_.line(a, b, width, color); }
  void draw(Canvas& canvas) { mesh_.draw(canvas); }

 private:
  int height(Cell cell) const {
    const int height = cubes_.heights[cell];
    return height == CubeModel::NO_HEIGHT ? ground_ : height;
  }
  CubeModel::Corners corners(Cell cell) const {
    const CubeModel::Corners* known = cubes_.corners(cell);
    const auto level = float(ground_);
    return known ? *known : CubeModel::Corners{level, level, level, level};
  }

  void outline(Cell cell, double height, const Color& color) {
    for (int k = 0; k < 4; ++k) {
      mesh_.line(corner(cell, k, height), corner(cell, (k + 1) % 4, height), THIN, color);
    }
  }

  // A wall between two corners of a cell, with a line at every level.
  void wall(Cell cell, int a, int b, int high, int low, const Color& color, const Color& line) {
    mesh_.face(
        {corner(cell, a, high), corner(cell, b, high), corner(cell, b, low), corner(cell, a, low)},
        see_through(color));
    for (int level = low; level <= high; ++level) {
      mesh_.line(corner(cell, a, level), corner(cell, b, level), WIDTH, line);
    }
    for (const int k : {a, b}) mesh_.line(corner(cell, k, high), corner(cell, k, low), WIDTH, line);
  }

  void column(Cell cell, bool ramp) {
    const bool marked = ramp && overlay_;
    const Color side_line = marked ? RAMP_LINE : overlay_ ? OVERLAY_LINE : LINE;
    const Color top_line = marked ? RAMP_LINE : overlay_ ? OVERLAY_LINE : TOP_LINE;
    const int high = height(cell), east = height(cell + Cell{1, 0}),
              south = height(cell + Cell{0, 1});
    if (high > east)
      wall(cell, 1, 2, high, east, marked ? RAMP_FACE.darken(0.25f) : EAST, side_line);
    if (high > south) wall(cell, 3, 2, high, south, marked ? RAMP_FACE : SOUTH, side_line);
    top(cell, {float(high), float(high), float(high), float(high)},
        marked ? RAMP_FACE.lighten(0.15f) : TOP);
    outline(cell, high, top_line);
  }

  void top(Cell cell, const CubeModel::Corners& heights, const Color& color) {
    mesh_.face({corner(cell, 0, heights[0]), corner(cell, 1, heights[1]),
                corner(cell, 2, heights[2]), corner(cell, 3, heights[3])},
               see_through(color));
  }

  void smooth_cell(Cell cell, bool ramp) {
    constexpr float STEP = 0.01f;
    const CubeModel::Corners z = corners(cell);
    const Color line = overlay_ ? OVERLAY_LINE : EDGE_LINE;
    // Walls toward the viewer: own corners a and b against c and d of the neighbour.
    struct Side {
      Cell step;
      size_t a, b, c, d;
      Color color;
    };
    for (const Side& side : {Side{{1, 0}, 1, 2, 0, 3, EAST}, {{0, 1}, 3, 2, 0, 1, SOUTH}}) {
      const CubeModel::Corners next = corners(cell + side.step);
      if (z[side.a] <= next[side.c] + STEP && z[side.b] <= next[side.d] + STEP) continue;
      const int a = int(side.a), b = int(side.b);
      const std::array<Vec3, 4> wall{corner(cell, a, z[side.a]), corner(cell, b, z[side.b]),
                                     corner(cell, b, next[side.d]), corner(cell, a, next[side.c])};
      mesh_.face(wall, see_through(side.color));
      mesh_.line(wall[0], wall[3], WIDTH, line);
      mesh_.line(wall[1], wall[2], WIDTH, line);
    }

    const std::array<Vec3, 4> p{corner(cell, 0, z[0]), corner(cell, 1, z[1]), corner(cell, 2, z[2]),
                                corner(cell, 3, z[3])};
    const Color base = ramp ? RAMP_TOP : TOP;
    const auto triangle = [&](size_t a, size_t b, size_t c) {
      mesh_.face({p[a], p[b], p[c], p[c]}, see_through(lit(base, p[a], p[b], p[c])));
    };
    if (std::abs(z[0] + z[2] - z[1] - z[3]) < 0.6f) {
      mesh_.face(p, see_through(lit(base, p[0], p[1], p[3])));
    } else if (std::abs(z[0] - z[2]) < std::abs(z[1] - z[3])) {
      triangle(1, 2, 3);
      triangle(1, 3, 0);
    } else {
      triangle(0, 1, 2);
      triangle(0, 2, 3);
    }

    // A line wherever the neighbour lies higher or lower: own corners against its own.
    constexpr struct {
      Cell step;
      size_t a, b, c, d;
    } EDGES[] = {
        {{0, -1}, 0, 1, 3, 2}, {{1, 0}, 1, 2, 0, 3}, {{0, 1}, 2, 3, 1, 0}, {{-1, 0}, 3, 0, 2, 1}};
    for (const auto& [step, a, b, c, d] : EDGES) {
      const CubeModel::Corners next = corners(cell + step);
      if (std::abs(z[a] - next[c]) > STEP || std::abs(z[b] - next[d]) > STEP) {
        mesh_.line(p[a], p[b], WIDTH, line);
      }
    }
  }

  // Neighbouring volumes of one kind and size show no walls between them.
  void add_volume(Cell cell) {
    const Volume volume = volumes_[cell];
    if (volume.kind == Volume::NONE) return;
    const auto& [fill, edge] = VOLUME[volume.kind];
    const double low = volume.floor, high = volume.ceiling;
    const bool east = volumes_[cell + Cell{1, 0}] != volume,
               south = volumes_[cell + Cell{0, 1}] != volume;
    const auto wall = [&](int a, int b, const Color& color) {
      mesh_.face({corner(cell, a, high), corner(cell, b, high), corner(cell, b, low),
                  corner(cell, a, low)},
                 color);
    };
    if (east) wall(1, 2, fill.darken(0.2f));
    if (south) wall(3, 2, fill);
    mesh_.face({corner(cell, 0, high), corner(cell, 1, high), corner(cell, 2, high),
                corner(cell, 3, high)},
               fill.lighten(0.15f));
    outline(cell, high, edge);
    const auto upright = [&](int k) {
      mesh_.line(corner(cell, k, high), corner(cell, k, low), THIN, edge);
    };
    if (east) {
      mesh_.line(corner(cell, 1, low), corner(cell, 2, low), THIN, edge);
      upright(1);
    }
    if (south) {
      mesh_.line(corner(cell, 2, low), corner(cell, 3, low), THIN, edge);
      upright(3);
    }
    if (east || south) upright(2);
  }

  Color see_through(const Color& color) const {
    return overlay_ ? color.with_opacity(color.a * OVERLAY_FACE) : color;
  }

  const CubeModel& cubes_;
  const Volumes& volumes_;
  const int ground_;
  const bool overlay_;  // over the painted land
  IsoV2Cubes::Mesh2D mesh_;
};

// ── Volumes ─────────────────────────────────────────────────────────────────────────────────────

// Things that stand on the tier. The first one also has those that stand beside all of them.
std::vector<Cell> decor_cells(const Scenery& scenery, const IsoV2PlateauTier& tier) {
  constexpr std::string_view KINDS[] = {"tree", "decor", "rock", "blocker"};
  std::vector<Cell> cells;
  for (const IsoObject& object : scenery.objects) {
    if (std::ranges::find(KINDS, object.kind) == std::end(KINDS)) continue;
    for (const Cell cell : object.cells) {
      int owner = 1;
      for (const IsoV2PlateauTier& other : scenery.terrain->plateau.tiers()) {
        if (other.cubes().heights[cell] != CubeModel::NO_HEIGHT) owner = other.level();
      }
      if (owner == tier.level()) cells.push_back(cell);
    }
  }
  return cells;
}

// Cells that a cliff closes and nothing else stands on.
std::vector<Cell> strip_cells(const MapHost& field, const IsoV2PlateauTier& tier) {
  CellGrid<bool> taken(false);
  for (const IsoObject& object : field.scenery()->objects) {
    if (object.is_edge()) continue;
    for (const Cell cell : object.cells) taken.set(cell, true);
  }
  for (const CellRect& pad : field.scenery()->terrain->layout.pad_rects(field.built_slots())) {
    pad.each([&taken](Cell cell) { taken.set(cell, true); });
  }
  std::vector<Cell> cells;
  tier.cubes().zones.each([&](Cell cell, const CubeZone& zone) {
    if (zone.closes() && !taken[cell]) cells.push_back(cell);
  });
  return cells;
}

Volumes volumes_of(const MapHost& field, const IsoV2PlateauTier& tier) {
  const IsoV2Terrain& terrain = *field.scenery()->terrain;
  const IsoV2Cubes::Look& look = terrain.look;
  const CubeModel& cubes = tier.cubes();
  const int ground = int(tier.base());
  Volumes volumes({});
  const auto add = [&volumes](Cell cell, int floor, int rise, Volume::Kind kind) {
    if (volumes[cell].kind != Volume::NONE) return;
    volumes.set(cell, {int8_t(floor), int8_t(floor + rise), kind});
  };
  cubes.zones.each([&](Cell cell, const CubeZone& zone) {
    using enum CubeZone::Kind;
    if (!look.shells && !look.overlay && (zone.kind == TOP || zone.kind == LOW)) return;
    add(cell, zone.floor, zone.ceiling - zone.floor, volume_of(zone.kind));
  });
  if (look.overlay) {
    for (const Cell cell : decor_cells(*field.scenery(), tier)) {
      const int height = cubes.heights[cell];
      add(cell, height == CubeModel::NO_HEIGHT ? ground : height, 1, Volume::DECOR);
    }
  }
  cubes.water.each([&](Cell cell, bool) { add(cell, cubes.heights[cell], 1, Volume::WATER); });
  if (tier.level() == 1) {
    back_to_front(Volumes::SIZE, [&](Cell cell) {
      const bool open = cubes.heights[cell] == CubeModel::NO_HEIGHT;
      if (open && terrain.is_water(cell)) add(cell, ground, 0, Volume::SURFACE);
    });
  }
  if (field.blocked_visible()) {
    for (const Cell cell : strip_cells(field, tier)) {
      add(cell, cubes.zones[cell].floor, 1, Volume::STRIP);
    }
  }
  return volumes;
}

}  // namespace

// ── Views ───────────────────────────────────────────────────────────────────────────────────────

// Drawn over the pictures, so it cannot be the view itself.
class IsoV2CubesView::Over : public Element {
 public:
  explicit Over(const IsoV2CubesView& view) : view_(view) { draw_order(OVERLAY_ORDER); }

 protected:
  void on_draw(Canvas& canvas) override {
    const IsoV2Cubes::Look& look = terrain_of(*this).look;
    if (!look.on || !look.sprites || !view_.tier()) return;
    if (look.overlay) view_.draw_cubes(canvas);
    if (look.frames) view_.draw_frames(canvas);
  }

 private:
  const IsoV2CubesView& view_;
};

const IsoV2PlateauTier* IsoV2CubesView::tier() const {
  return terrain_of(*this).plateau.tier(level_);
}

void IsoV2CubesView::on_enter() {
  join("iso_v2_redraw");
  if (!over_) (over_ = add<Over>(*this))->name("Over")->join("iso_v2_redraw");
}

void IsoV2CubesView::on_draw(Canvas& canvas) {
  if (terrain_of(*this).look.art_hidden() && tier()) draw_cubes(canvas);
}

void IsoV2CubesView::draw_cubes(Canvas& canvas) const {
  const IsoV2Cubes::Look& look = terrain_of(*this).look;
  const Volumes volumes = volumes_of(*above<MapHost>(), *tier());
  CubeMesh mesh(*tier(), volumes, look.overlay);
  look.smooth ? mesh.add_smooth() : mesh.add_columns();
  if (look.shells) {
    for (const auto& [a, b] : IsoV2Cubes::slope_lines(*tier())) mesh.line(a, b, THICK, SLOPE);
  }
  mesh.draw(canvas);
}

void IsoV2CubesView::draw_frames(Canvas& canvas) const {
  const PlateauArtSet* art = terrain_of(*this).plateau.art();
  for (const IsoObject& object : scenery_of(*this).objects) {
    if (!art || !object.is_edge() || object.level != level_ || !object.texture) continue;
    const EdgeArt* edge = art->edge(object.name);
    const Cell anchor = Cell::of(object.anchor_at);
    const Color color = Color::hsv(float(cell_mix(anchor.x, anchor.y) & 0xffff) / 0xffff, 0.85f, 1);

    if (edge && edge->footprint) {
      const CellRect& box = *edge->footprint;
      for (int y = box.y; y < box.bottom(); ++y) {
        for (int x = box.x; x < box.right(); ++x) {
          const Cell cell = anchor + Cell{x, y};
          const int height = tier()->cubes().heights[cell];
          const double level = height == CubeModel::NO_HEIGHT ? tier()->base() : height;
          std::array<Vec2, 5> outline;
          for (int k = 0; k < 5; ++k) {
            const Vec3 at = corner(cell, k % 4, level);
            outline[size_t(k)] = IsoV2Math::project({at.x, at.y}, at.z);
          }
          canvas.stroke(outline, color.with_opacity(0.6f), 1);
        }
      }
    }

    const Vec2 corner =
        IsoV2Math::project(object.anchor_at, object.lift) - object.anchor * object.scale;
    const Vec2 size = object.texture->size() * object.scale;
    canvas.rect_outline({corner.x, corner.y, size.x, size.y}, color, 1.5);
    std::string label = object.name;
    if (edge && edge->number >= 0) {
      char number[16];
      std::snprintf(number, sizeof(number), "%03d · ", edge->number);
      label = number + label;
    }
    const TextLayout text(label, {.size = 9});
    const Vec2 place = corner + Vec2{3, 3};
    canvas.rect({place.x, place.y, text.size().x + 4, text.size().y + 2}, {0, 0, 0, 0.65f});
    canvas.text(text, place + Vec2{2, 1}, color);
  }
}

}  // namespace kelbrin
