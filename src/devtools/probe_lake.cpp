#include "devtools/probe_lake.h"

#include <array>

#include "core/projection.h"
#include "draw/canvas.h"
#include "draw/material.h"
#include "engine/sprite.h"
#include "fields/prop_art.h"

namespace kelbrin {

namespace {

constexpr Vec2 ORIGIN{52, 20.5}, SIZE{12, 9};  // on the map, in cells
constexpr double RANGE = 3;                    // cells from the bank that the shape tells
constexpr double WATERLINE = 0.8;              // share of a rock's height that is above water
constexpr const char* FOLDER = "iso_v2/base_map/art/";

struct Rock {
  Vec2 at;
  size_t picture;  // among all rocks
  double scale;
};
constexpr Rock ROCKS[] = {
    {{55, 23.4}, 0, 1}, {{59.6, 25.6}, 4, 0.8}, {{54.2, 27.2}, 2, 0.9}, {{61.5, 23.8}, 3, 0.8}};

// How far the bank is, from black (on land) to white: an uneven oval.
TextureRef shape() {
  constexpr int PX = 16;  // of a cell
  constexpr int WIDTH = int(SIZE.x) * PX, HEIGHT = int(SIZE.y) * PX;
  std::vector<uint8_t> texels;
  for (int y = 0; y < HEIGHT; ++y) {
    for (int x = 0; x < WIDTH; ++x) {
      const Vec2 away = Vec2{x + 0.5, y + 0.5} / PX - SIZE / 2;
      const double angle = away.angle();
      const double bends = 0.5 * std::sin(3 * angle + 1) + 0.3 * std::sin(5 * angle);
      const double radius = (away * Vec2{1, SIZE.x / SIZE.y}).length();
      const double inside = SIZE.x / 2 - 1.3 + bends - radius;
      texels.push_back(uint8_t(std::lround(clamp01(0.5 + inside / (2 * RANGE)) * 255)));
    }
  }
  return Texture::from_data(TexelFormat::R8, WIDTH, HEIGHT, texels.data());
}

class Water : public Element {
 protected:
  void on_draw(Canvas& canvas) override {
    Triangles mesh;
    for (const Vec2 corner : {Vec2{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
      const Vec2 at = IsoV2Math::project(ORIGIN + corner * SIZE);
      mesh.vertices.push_back({float(at.x), float(at.y), float(corner.x), float(corner.y), {}});
    }
    mesh.indices = {0, 1, 2, 0, 2, 3};
    canvas.triangles(mesh);
  }
};

}  // namespace

IsoV2ProbeLake::IsoV2ProbeLake() : water_(Material::load(WaterTuningValues::LAKE_SHADER)) {
  name("ProbeLake")->join(WaterTuningValues::GROUP);
  if (!water_) return;
  water_->set("shape", shape());
  for (const char* name : {"ripple", "mist"}) {
    water_->set(name, Texture::load(FOLDER + std::string(name) + ".png", PictureUse::DATA));
  }
  water_->set("size_cells", SIZE);
  water_->set("shape_range", float(RANGE));
  add<Water>()->name("Lake")->material(water_);
  add_rocks();
  for (const auto& [name, value] : WaterTuningValues::load_saved()) set_param(name, value.num());
}

// Each rock's waterline lies on its point of the map, and its mirror image hangs below.
void IsoV2ProbeLake::add_rocks() {
  const std::vector<std::string_view> pictures = IsoV2Art::names("rocks");
  std::vector<float> places;
  for (const Rock& rock : ROCKS) {
    if (pictures.empty()) return;
    const TextureRef texture = IsoV2Art::texture(pictures[rock.picture % pictures.size()]);
    if (!texture) continue;
    const Vec2 base = IsoV2Math::project(rock.at), size = texture->size() * rock.scale;
    for (const bool mirror : {true, false}) {
      const MaterialRef material = Material::load("iso_v2/base_map/rock_in_water");
      if (!material) return;
      material->set("waterline", float(WATERLINE));
      material->set("mirror", mirror ? 1.0f : 0.0f);
      const double side = mirror ? -1 : 1;
      add<Sprite>(texture)
          ->centred(false)
          ->material(material)
          ->position(base - Vec2{size.x / 2, side * WATERLINE * size.y})
          ->scale(Vec2{rock.scale, side * rock.scale});
    }
    for (const double part : {base.x, base.y, 0.42 * size.x, 0.0}) places.push_back(float(part));
  }
  water_->set("rocks", std::span<const float>(places));
}

void IsoV2ProbeLake::set_param(std::string_view name, double value) {
  if (water_ && name.starts_with(WaterTuningValues::LAKE)) water_->set(name, float(value));
}

}  // namespace kelbrin
