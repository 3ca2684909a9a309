#include "terrain/views/ground_view.h"

#include "core/projection.h"
#include "draw/canvas.h"
#include "terrain/views/shore.h"

namespace kelbrin {

namespace {

constexpr std::string_view SHADER = "iso_v2/ground", ART = "iso_v2/art/ground/";

}  // namespace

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
  ground->set("map_texels", Vec2{LandMaps::TEXELS, LandMaps::TEXELS});
  own_material(std::move(ground));
}

void IsoV2GroundView::on_enter() {
  refresh_terrain();
}

void IsoV2GroundView::refresh_terrain() {
  if (const MaterialRef& ground = own_material()) {
    const LandMaps& maps = scenery_of(*this).land_maps();
    ground->set("material_map", Texture::from_data(maps.lines));
    ground->set("material_map3", Texture::from_data(maps.zones));
  }
  refresh_pads();
  IsoV2Shore::build(*this);
  redraw();
}

void IsoV2GroundView::refresh_pads() {
  const MaterialRef& ground = own_material();
  if (!ground) return;
  const MapHost& field = *above<MapHost>();
  const Scenery& scenery = *field.scenery();
  const Pixels sites = LandMaps::sites(*scenery.terrain, scenery.bakes, field.built_slots());
  ground->set("material_map2", Texture::from_data(sites));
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
