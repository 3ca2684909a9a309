#include "world/world_ground.h"

#include <algorithm>
#include <iterator>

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
  for (const GroundLook::Part& part : look.above) above_.push_back(make_part(part));
  for (const GroundLook::Part& part : look.around) around_.push_back(make_part(part));
  afar_ = make_part(look.afar);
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

bool WorldGround::pave(std::vector<Cell> homes, const std::vector<Cell>& hidden) {
  const bool moved = homes != homes_;
  if (!moved && hidden == hidden_) return false;
  homes_ = std::move(homes);
  hidden_ = hidden;
  const WorldTerrain::SiteGround ground = WorldTerrain::site_ground(homes_);
  if (sites_.material) sites_.material->set("site_map", ground.map);
  std::vector<bool> unseen(size_t(WorldMap::SIZE) * WorldMap::SIZE);
  const auto place = [](Cell cell) { return size_t(cell.y) * WorldMap::SIZE + size_t(cell.x); };
  for (const Cell cell : hidden_) unseen[place(cell)] = true;
  std::vector<Cell> seen;
  std::ranges::copy_if(ground.cells, std::back_inserter(seen),
                       [&](Cell cell) { return !unseen[place(cell)]; });
  sites_.mesh = ground_mesh(seen);

  const GroundLook& look = WorldLook::now().ground();
  if (look.level) {
    constexpr int SIDE = 4;
    constexpr CellRect MAP{0, 0, WorldMap::SIZE, WorldMap::SIZE};
    for (const Cell cell : ground.solid) unseen[place(cell)] = true;
    const auto any_seen = [&](Cell square) {
      for (int i = 0; i < SIDE * SIDE; ++i) {
        const Cell cell{square.x + i % SIDE, square.y + i / SIDE};
        if (!MAP.contains(cell) || !unseen[place(cell)]) return true;
      }
      return false;
    };
    below_.front().mesh = ground_mesh(cells_where(BOARD_UNDER, any_seen, SIDE), SIDE);
  }
  redraw();
  return moved;
}

void WorldGround::set_level(WorldLevel level) {
  level_ = level;
  redraw();
}

void WorldGround::set_home(Vec2 cell) {
  if (sites_.material) sites_.material->set("home", cell);
}

void WorldGround::set_rafts(std::vector<Pontoon> rafts) {
  if (rafts.empty() && rafts_.empty()) return;
  rafts_ = std::move(rafts);
  redraw();
}

void WorldGround::draw(Canvas& canvas, const Part& part) const {
  if (!part.mesh) return;
  canvas.set_material(part.material);
  canvas.mesh(level_ == WorldLevel::MID && part.distant ? part.distant : part.mesh, part.picture);
}

void WorldGround::on_draw(Canvas& canvas) {
  if (level_ == WorldLevel::FAR) {
    draw(canvas, afar_);
  } else {
    for (const Part& part : below_) draw(canvas, part);
    draw(canvas, sites_);
    if (!rafts_.empty()) canvas.set_material(nullptr);
    for (const Pontoon& raft : rafts_) raft.draw(canvas);
    for (const Part& part : above_) draw(canvas, part);
  }
  for (const Part& part : around_) draw(canvas, part);
}

}  // namespace kelbrin
