#include "world/world_ground.h"

#include "core/projection.h"
#include "draw/canvas.h"
#include "game/rules/world_map.h"
#include "world/world_terrain.h"

namespace kelbrin {

namespace {

constexpr int SIZE = WorldMap::SIZE;
constexpr Color LIGHT{0.8f, 0.8f, 0.8f};  // of level ground
constexpr const char *DETAIL = "world/art/ground.png", *NOISE = "world/art/noise.png";

// A flat rectangle of cells; its picture coordinates count cells, or run from 0 to 1.
MeshRef flat(const CellRect& cells, bool whole_picture = false) {
  Triangles quad;
  for (const Cell corner : {Cell{cells.x, cells.y}, Cell{cells.right(), cells.y},
                            Cell{cells.right(), cells.bottom()}, Cell{cells.x, cells.bottom()}}) {
    const Vec2 place{double(corner.x), double(corner.y)}, screen = IsoV2Math::project(place);
    const Vec2 uv = whole_picture ? place / SIZE : place;
    quad.vertices.push_back({float(screen.x), float(screen.y), float(uv.x), float(uv.y),
                             whole_picture ? Color{} : LIGHT});
  }
  quad.indices = {0, 1, 2, 0, 2, 3};
  return std::make_shared<Mesh>(std::move(quad));
}

// One small picture over the whole map.
class MapPicture : public Element {
 protected:
  void on_draw(Canvas& canvas) override { canvas.mesh(map_, WorldTerrain::overview()); }

 private:
  MeshRef map_ = flat({0, 0, SIZE, SIZE}, true);
};

}  // namespace

Resources WorldGround::resources() {
  return {
      std::string(SHADER) + ".glsl", {DETAIL, PictureUse::SCALED_DATA}, {NOISE, PictureUse::DATA}};
}

WorldGround::WorldGround() {
  constexpr int MARGIN = WorldTerrain::MARGIN;
  rectangle_ = flat({-MARGIN, -MARGIN, SIZE + 2 * MARGIN, SIZE + 2 * MARGIN});
  whole_ = add<MapPicture>()->visible(false);
  MaterialRef ground = Material::load(SHADER);
  if (!ground) return;
  constexpr const char* MAPS[] = {"material_map", "material_map2", "material_map3"};
  for (size_t i = 0; i < std::size(MAPS); ++i) {
    ground->set(MAPS[i], WorldTerrain::material_maps()[i]);
  }
  ground->set("detail", Texture::load(DETAIL, PictureUse::SCALED_DATA));
  ground->set("noise", Texture::load(NOISE, PictureUse::DATA));
  ground->set("map_texels", Vec2{SIZE + 1.0, SIZE + 1.0});
  ground->set("ore_gold", 1.0f);
  own_material(std::move(ground));
}

void WorldGround::on_draw(Canvas& canvas) {
  canvas.mesh(rectangle_);
}

}  // namespace kelbrin
