#include "terrain/views/ground_view.h"

#include <array>
#include <limits>

#include "core/projection.h"
#include "draw/canvas.h"
#include "terrain/bake_cache.h"
#include "terrain/layout.h"
#include "terrain/terrain.h"
#include "terrain/views/shore.h"

namespace kelbrin {

namespace {

constexpr std::string_view SHADER = "iso_v2/ground", ART = "iso_v2/art/ground/";
constexpr int TEXELS = IsoV2Terrain::SIZE.x + 1;  // one for each corner of a cell

// One byte for a distance: the edge lies in the middle.
uint8_t encoded(double distance) {
  constexpr double RANGE = IsoV2GroundView::EDGE_RANGE;
  return uint8_t(clamp01((RANGE - distance) / (2 * RANGE)) * 255 + 0.5);
}

template <class Distances>
Pixels map_of(Distances distances) {
  Pixels map(TEXELS, TEXELS);
  for (int y = 0; y < TEXELS; ++y) {
    for (int x = 0; x < TEXELS; ++x) {
      const std::array<double, 4> d = distances(Vec2{double(x), double(y)});
      map.set(x, y, {encoded(d[0]), encoded(d[1]), encoded(d[2]), encoded(d[3])});
    }
  }
  return map;
}

constexpr double NONE = std::numeric_limits<double>::infinity();

Pixels lines_map() {
  return map_of([](Vec2 p) {
    return std::array{NONE, IsoV2Layout::road_distance(p), IsoV2Layout::paved_distance(p), NONE};
  });
}

Pixels sites_map(const std::vector<CellRect>& pads) {
  return map_of([&pads](Vec2 p) {
    return std::array{IsoV2Layout::ore_distance(p), IsoV2Layout::oil_distance(p),
                      IsoV2Layout::pad_distance(p, pads), NONE};
  });
}

Pixels zones_map() {
  return map_of([](Vec2 p) {
    using IsoV2Layout::Zone;
    return std::array{IsoV2Layout::zone_distance(p, Zone::GRAVEL),
                      IsoV2Layout::zone_distance(p, Zone::MEADOW),
                      IsoV2GroundView::forest_distance(p), NONE};
  });
}

// The two maps that stay as long as the terrain does.
struct LandMaps {
  Pixels lines, zones;
};
const LandMaps& land_maps() {
  static IsoV2Terrain::Made<LandMaps> known;
  return known.get([] {
    return LandMaps{IsoV2BakeCache::image({"ground1"}, lines_map),
                    IsoV2BakeCache::image({"ground3"}, zones_map)};
  });
}

TextureRef data_texture(const Pixels& map) {
  return Texture::from_data(TexelFormat::RGBA8, map.width(), map.height(), map.data());
}

}  // namespace

double IsoV2GroundView::forest_distance(Vec2 point) {
  if (IsoV2Layout::from_cells()) {
    const Cell corner = Cell::of(point);
    int wooded = 0;
    for (int y = -2; y < 2; ++y) {
      for (int x = -2; x < 2; ++x) wooded += IsoV2Layout::forest_cell(corner + Cell{x, y});
    }
    return (0.5 - wooded / 16.0) * 4;
  }
  constexpr double DENSE = 0.6, CORE = 0.75;  // of a grove's radius
  double nearest = NONE;
  for (const IsoV2Layout::Grove& grove : IsoV2Layout::groves()) {
    if (grove.density < DENSE) continue;
    nearest = std::min(nearest, point.distance(grove.centre) - CORE * grove.radius);
  }
  return nearest;
}

void IsoV2GroundView::warm_maps() {
  land_maps();
}

TextureRef IsoV2GroundView::material_map() {
  return data_texture(land_maps().lines);
}

// Pads come and go: only a map without any is worth keeping.
TextureRef IsoV2GroundView::material_map2() {
  const std::vector<CellRect> pads = IsoV2Layout::pad_rects();
  const auto build = [&pads] { return sites_map(pads); };
  return data_texture(pads.empty() ? IsoV2BakeCache::image({"ground2"}, build) : build());
}

TextureRef IsoV2GroundView::material_map3() {
  return data_texture(land_maps().zones);
}

Resources IsoV2GroundView::resources() {
  return {"iso_v2/ground.glsl",
          "iso_v2/cliff_water.glsl",
          "iso_v2/waterline.glsl",
          "iso_v2/shore.glsl",
          {"iso_v2/art/ground/layers.png", PictureUse::SCALED_DATA},
          {"iso_v2/art/ground/spots.png", PictureUse::SCALED_DATA},
          {"iso_v2/art/water_shore/tex/ripple.png", PictureUse::SCALED_DATA},
          {"iso_v2/art/water_shore/tex/mist.png", PictureUse::SCALED_DATA},
          "iso_v2/falls.glsl",
          "iso_v2/art/fall_v3/kit.png",
          {"iso_v2/base_map/art/ripple.png", PictureUse::DATA},
          {"iso_v2/base_map/art/mist.png", PictureUse::DATA}};
}

IsoV2GroundView::IsoV2GroundView() {
  Triangles square;
  constexpr double FROM = -SKIRT, TO = IsoV2Terrain::SIZE.x + SKIRT;
  for (const Vec2 corner : {Vec2{FROM, FROM}, Vec2{TO, FROM}, Vec2{TO, TO}, Vec2{FROM, TO}}) {
    const Vec2 at = IsoV2Math::project(corner);
    square.vertices.push_back(
        {float(at.x), float(at.y), float(corner.x), float(corner.y), shade_color(1)});
  }
  square.indices = {0, 1, 2, 0, 2, 3};
  mesh_ = std::make_shared<Mesh>(std::move(square));
  MaterialRef ground = Material::load(SHADER);
  if (!ground) return;
  for (const std::string name : {"layers", "spots"}) {
    ground->set(name, Texture::load(std::string(ART) + name + ".png", PictureUse::SCALED_DATA));
  }
  ground->set("map_texels", Vec2{double(TEXELS), double(TEXELS)});
  own_material(std::move(ground));
}

void IsoV2GroundView::on_enter() {
  refresh_terrain();
}

void IsoV2GroundView::refresh_terrain() {
  if (const MaterialRef& ground = own_material()) {
    ground->set("material_map", material_map());
    ground->set("material_map2", material_map2());
    ground->set("material_map3", material_map3());
  }
  IsoV2Shore::build(*this);
  redraw();
}

void IsoV2GroundView::refresh_pads() {
  if (const MaterialRef& ground = own_material()) ground->set("material_map2", material_map2());
}

std::vector<TerrainLine> IsoV2GroundView::grid_lines() const {
  std::vector<TerrainLine> lines;
  MapHost* host = above<MapHost>();
  if (!host) return lines;
  for (const Cell cell : host->surfaces()) {
    const Vec2 north{double(cell.x), double(cell.y)};
    lines.push_back({north, 0, north + Vec2{1, 0}, 0, cell.y});
    lines.push_back({north, 0, north + Vec2{0, 1}, 0, cell.x});
  }
  return lines;
}

void IsoV2GroundView::on_draw(Canvas& canvas) {
  canvas.mesh(mesh_);
}

}  // namespace kelbrin
