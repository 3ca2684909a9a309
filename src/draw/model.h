// 3D models of tanks, read from single .glb files. Files may come from outside: every index, offset
// and size is checked, and nothing outside the file is followed.
//
// Forward is +x, up is +y. What lies below the node "turret_root" turns about its own upright axis;
// all the rest is the body.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "draw/texture.h"

namespace kelbrin {

struct ModelMaterial {
  Color color;  // as in the file: light, not screen values
  float metallic = 1, roughness = 1;
  Color emission{0, 0, 0, 1};
  TextureRef texture;
  bool two_sided = false;
  // A dark shell round the model: it only glows.
  bool is_outline() const { return color.r + color.g + color.b == 0; }
};

struct ModelVertex {
  float position[3];
  float normal[3];
  float uv[2];
  float open = 1;  // share of the sky that it sees: crevices are darker
};

// All triangles of one material.
struct ModelSurface {
  size_t material = 0;
  std::vector<ModelVertex> vertices;
  std::vector<uint32_t> indices;
};

class Model;
using ModelRef = std::shared_ptr<const Model>;

class Model {
 public:
  static constexpr size_t MOST_NODES = 1000, MOST_VERTICES = 200000;
  static constexpr int MOST_TEXTURE_SIDE = 2048;

  // Loaded once and shared. Any fault gives null, is logged once and remembered.
  static ModelRef load(std::string_view path);
  static ModelRef from_glb(std::span<const uint8_t> file, std::string* error = nullptr);
  ~Model();

  const std::vector<ModelMaterial>& materials() const { return materials_; }
  const std::vector<ModelSurface>& body() const { return body_; }
  // Measured from its axis, which stands at `turret_place` in the model.
  const std::vector<ModelSurface>& turret() const { return turret_; }
  Vec3 turret_place() const { return turret_place_; }

  // Brings it to the graphics card step by step, instead of all at the first drawing; false when
  // nothing is left to do.
  bool upload_part() const;

 private:
  friend class GlbReader;
  friend class ModelView;
  Model() = default;

  std::vector<ModelMaterial> materials_;
  std::vector<ModelSurface> body_, turret_;
  Vec3 turret_place_;
  struct Buffers;
  mutable std::unique_ptr<Buffers> buffers_;  // on the graphics card
};

}  // namespace kelbrin
