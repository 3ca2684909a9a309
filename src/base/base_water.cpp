#include "base/base_water.h"

#include <array>
#include <map>

#include "core/files.h"
#include "core/json_file.h"
#include "core/log.h"
#include "draw/canvas.h"
#include "draw/material.h"
#include "fields/water_look.h"
#include "kit/dev_mode.h"

namespace kelbrin {

namespace {

struct Map {
  const char* name;
  PictureUse use;
};
constexpr Map MAPS[] = {{"water_map", PictureUse::DATA},      {"water_clean", PictureUse::UNSCALED},
                        {"reflection", PictureUse::UNSCALED}, {"ripple", PictureUse::DATA},
                        {"mist", PictureUse::DATA},           {"fall_map", PictureUse::DATA}};
constexpr std::string_view WATER = WaterTuningValues::SHADER,
                           CURRENT = WaterTuningValues::CURRENT_SHADER;

std::string path_of(const std::string& folder, const Map& map) {
  return folder + map.name + ".png";
}

// The shaders find their place by the vertex colour: px of the painted picture.
void add_rect(Triangles& mesh, const Rect& rect) {
  const auto first = uint32_t(mesh.vertices.size());
  for (const Vec2 corner :
       {rect.position(), Vec2{rect.right(), rect.y}, rect.end(), Vec2{rect.x, rect.bottom()}}) {
    const auto x = float(corner.x), y = float(corner.y);
    mesh.vertices.push_back({x, y, 0, 0, {x, y, 0, 1}});
  }
  for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) mesh.indices.push_back(first + corner);
}

// A piece of one tile, so that water beyond the view costs nothing.
class WaterMesh : public Element {
 public:
  explicit WaterMesh(Triangles triangles) : mesh_(std::make_shared<Mesh>(std::move(triangles))) {}

 protected:
  void on_draw(Canvas& canvas) override { canvas.mesh(mesh_); }

 private:
  MeshRef mesh_;
};

// By layer (rivers are drawn a second time, for their current), then row and column of the tile.
std::map<std::array<int64_t, 3>, Triangles> read_meshes(const std::string& folder) {
  std::map<std::array<int64_t, 3>, Triangles> meshes;
  const View<> from = read_json_dict(packaged_files(), folder + "water.json").value_or(Dict());
  for (const Value& value : from.list("rects")) {
    const Views<> n = value.list();
    const Rect rect{n[2].num(), n[3].num(), n[4].num(), n[5].num()};
    if (rect.empty()) continue;
    add_rect(meshes[{n[6].whole() == 1, n[0].whole(), n[1].whole()}], rect);
  }
  return meshes;
}

}  // namespace

IsoV2BaseWater::IsoV2BaseWater(Vec2 picture_size, const std::string& folder) {
  name("Water")->join(WaterTuningValues::GROUP);
  water_ = Material::load(WATER);
  current_ = Material::load(CURRENT);
  if (!water_ || !current_) return;
  for (const Map& map : MAPS) {
    const std::string path = path_of(folder, map);
    const TextureRef texture = Texture::exists(path) ? Texture::load(path, map.use) : nullptr;
    for (const MaterialRef& material : {water_, current_}) material->set(map.name, texture);
  }
  if (!water_->texture("water_map") || !water_->texture("water_clean") ||
      !water_->texture("ripple")) {
    log_warning("base", "maps of the water are missing; it stands still");
    return;
  }
  if (!water_->texture("reflection")) water_->set("reflect_shore", 0.0f);
  for (const auto& [name, value] : WaterTuningValues::load_saved()) set_param(name, value.num());
  IsoV2WaterLook& look = IsoV2WaterLook::current();
  look.mark_v3(*this);
  for (const MaterialRef& material : {water_, current_}) {
    material->set("picture_size", picture_size);
    look.track(material, "base");
  }
  for (auto& [place, triangles] : read_meshes(folder)) {
    add<WaterMesh>(std::move(triangles))->material(place[0] ? current_ : water_);
  }
}

Resources IsoV2BaseWater::resources(const std::string& folder) {
  Resources files = {std::string(WATER) + ".glsl", std::string(CURRENT) + ".glsl"};
  for (const Map& map : MAPS) {
    const std::string path = path_of(folder, map);
    if (Texture::exists(path)) files.push_back({path, map.use});
  }
  return files;
}

void IsoV2BaseWater::set_param(std::string_view name, double value) {
  if (name.starts_with(WaterTuningValues::LAKE)) return;
  for (const MaterialRef& material : {water_, current_}) {
    if (material) material->set(name, float(value));
  }
}

void IsoV2BaseWater::on_enter() {
  if (DevMode* switches = DevMode::find()) {
    switches->display_changed.connect(this, &IsoV2BaseWater::follow_switch);
  }
  follow_switch();
}

void IsoV2BaseWater::on_leave() {
  if (DevMode* switches = DevMode::find()) switches->display_changed.disconnect(*this);
}

void IsoV2BaseWater::follow_switch() {
  const DevMode* switches = DevMode::find();
  visible(!switches || switches->show_water());
}

}  // namespace kelbrin
