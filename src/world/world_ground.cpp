#include "world/world_ground.h"

#include "draw/canvas.h"
#include "game/rules/world_map.h"
#include "world/ground_mesh.h"
#include "world/world_terrain.h"

namespace kelbrin {

namespace {

constexpr const char* DETAIL = "world/art/ground.png";
constexpr std::string_view SITES = "world/sites";

}  // namespace

Resources WorldGround::resources() {
  Resources files = WorldLook::prepare();
  files.emplace_back(DETAIL, PictureUse::SCALED_DATA);
  files.emplace_back(WorldTerrain::NOISE, PictureUse::DATA);
  files.emplace_back(std::string(SITES) + ".glsl");
  return files;
}

WorldGround::WorldGround() : sites_(make_part({SITES, nullptr})) {
  const GroundLook& look = WorldLook::now().ground();
  for (const GroundLook::Part& part : look.below) below_.push_back(make_part(part));
  afar_ = make_part(look.afar);
  for (const GroundLook::Part& part : look.above) above_.push_back(make_part(part));
}

WorldGround::Part WorldGround::make_part(const GroundLook::Part& look) const {
  const MaterialRef material = look.shader.empty() ? nullptr : Material::load(look.shader);
  if (material) {
    // Each takes what it declares.
    material->set("meadow_map", WorldTerrain::meadow_map());
    material->set("detail", Texture::load(DETAIL, PictureUse::SCALED_DATA));
    material->set("noise", Texture::load(WorldTerrain::NOISE, PictureUse::DATA));
    material->set("map_texels", Vec2{WorldMap::SIZE + 1.0, WorldMap::SIZE + 1.0});
    material->set("ore_gold", 1.0f);
    for (const auto& [name, map] : WorldLook::now().ground().maps) material->set(name, map);
  }
  return {material, look.mesh, look.distant, look.picture};
}

bool WorldGround::pave(std::vector<Cell> homes) {
  if (homes == homes_) return false;
  homes_ = std::move(homes);
  const WorldTerrain::SiteGround ground = WorldTerrain::site_ground(homes_);
  sites_.mesh = ground_mesh(ground.cells);
  if (sites_.material) sites_.material->set("site_map", ground.map);
  redraw();
  return true;
}

void WorldGround::set_level(WorldLevel level) {
  level_ = level;
  redraw();
}

void WorldGround::set_home(Vec2 cell) {
  if (sites_.material) sites_.material->set("home", cell);
}

void WorldGround::draw(Canvas& canvas, const Part& part) const {
  if (!part.mesh) return;
  canvas.set_material(part.material);
  canvas.mesh(level_ == WorldLevel::MID && part.distant ? part.distant : part.mesh, part.picture);
}

void WorldGround::on_draw(Canvas& canvas) {
  if (level_ == WorldLevel::FAR) {
    draw(canvas, afar_);
    draw(canvas, above_.back());  // the table
    return;
  }
  for (const Part& part : below_) draw(canvas, part);
  draw(canvas, sites_);
  for (const Part& part : above_) draw(canvas, part);
}

}  // namespace kelbrin
