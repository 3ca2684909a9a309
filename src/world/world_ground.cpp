#include "world/world_ground.h"

#include "core/projection.h"
#include "draw/canvas.h"
#include "game/rules/world_map.h"
#include "world/world_terrain.h"

namespace kelbrin {

namespace {

constexpr int SIZE = WorldMap::SIZE;
constexpr Rect MAP{0, 0, SIZE, SIZE};
constexpr double UNDER = 2;  // cells that the map and the table reach under each other's edge
constexpr const char* DETAIL = "world/art/ground.png";
constexpr const char* SHADERS[] = {"world/ground", "world/sites", "world/table"};

using Corners = std::array<Vec2, 4>;

Corners corners(const Rect& cells) {
  return {{cells.position(), {cells.right(), cells.y}, cells.end(), {cells.x, cells.bottom()}}};
}

// Picture coordinates count in steps of so many cells.
void add(Triangles& mesh, const Corners& corners, int step = 1) {
  const auto first = uint32_t(mesh.vertices.size());
  for (const Vec2 corner : corners) {
    const Vec2 screen = IsoV2Math::project(corner), uv = corner / step;
    mesh.vertices.push_back({float(screen.x), float(screen.y), float(uv.x), float(uv.y), {}});
  }
  for (const uint32_t i : {0, 1, 2, 0, 2, 3}) mesh.indices.push_back(first + i);
}

MeshRef whole_map(int step = 1) {
  Triangles mesh;
  add(mesh, corners(MAP.grown(UNDER)), step);
  return std::make_shared<Mesh>(std::move(mesh));
}

// Only the cells with something on them: it is painted over the meadow.
MeshRef mesh_of(const std::vector<Cell>& cells) {
  Triangles mesh;
  for (const Cell cell : cells) add(mesh, corners(CellRect{cell.x, cell.y, 1, 1}.real()));
  return std::make_shared<Mesh>(std::move(mesh));
}

MeshRef table() {
  const Corners inner = corners(MAP.grown(-UNDER)),
                outer = corners(MAP.grown(WorldTerrain::MARGIN));
  Triangles mesh;
  for (size_t i = 0; i < inner.size(); ++i) {
    const size_t next = (i + 1) % inner.size();
    add(mesh, {outer[i], outer[next], inner[next], inner[i]});
  }
  return std::make_shared<Mesh>(std::move(mesh));
}

}  // namespace

Resources WorldGround::resources() {
  Resources files{{DETAIL, PictureUse::SCALED_DATA}, {WorldTerrain::NOISE, PictureUse::DATA}};
  for (const std::string shader : SHADERS) files.emplace_back(shader + ".glsl");
  return files;
}

WorldGround::WorldGround() : meshes_{whole_map(), {}, table()}, overview_(whole_map(SIZE)) {
  for (size_t i = 0; i < materials_.size(); ++i) {
    const MaterialRef material = Material::load(SHADERS[i]);
    if (!material) continue;
    // Each takes what it declares.
    material->set("meadow_map", WorldTerrain::meadow_map());
    material->set("detail", Texture::load(DETAIL, PictureUse::SCALED_DATA));
    material->set("noise", Texture::load(WorldTerrain::NOISE, PictureUse::DATA));
    material->set("map_texels", Vec2{SIZE + 1.0, SIZE + 1.0});
    material->set("ore_gold", 1.0f);
    materials_[i] = material;
  }
}

bool WorldGround::pave(std::vector<Cell> homes) {
  if (homes == homes_) return false;
  homes_ = std::move(homes);
  const WorldTerrain::SiteGround ground = WorldTerrain::site_ground(homes_);
  meshes_[SITES] = mesh_of(ground.cells);
  for (const MaterialRef& material : materials_) {
    if (material) material->set("site_map", ground.map);
  }
  redraw();
  return true;
}

void WorldGround::set_far(bool on) {
  far_ = on;
  redraw();
}

void WorldGround::set_home(Vec2 cell) {
  if (materials_[SITES]) materials_[SITES]->set("home", cell);
}

void WorldGround::on_draw(Canvas& canvas) {
  if (far_) canvas.mesh(overview_, WorldTerrain::overview());
  for (size_t i = far_ ? TABLE : 0; i < meshes_.size(); ++i) {
    if (!materials_[i]) continue;
    canvas.set_material(materials_[i]);
    canvas.mesh(meshes_[i]);
  }
}

}  // namespace kelbrin
