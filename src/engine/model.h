// 3D models of tanks, read from single .glb files. Files may come from outside: every index, offset
// and size is checked, and nothing outside the file is followed.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/pixels.h"
#include "engine/texture.h"

namespace kelbrin {

class Model;
using ModelRef = std::shared_ptr<const Model>;

struct ModelMaterial {
  std::string name;
  Color color;
  float metallic = 1, roughness = 1;
  Color emission{0, 0, 0, 1};
  TextureRef texture;
  bool two_sided = false;
};

struct ModelVertex {
  float position[3];
  float normal[3];
  float uv[2];
};

// Triangles of one material.
struct ModelSurface {
  int material = -1;
  std::vector<ModelVertex> vertices;
  std::vector<uint32_t> indices;
};

// Row major, three rows of four.
struct Matrix3D {
  float m[12] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0};
  Matrix3D operator*(const Matrix3D& inner) const;
  static Matrix3D turn_y(double angle);
};

class Model {
 public:
  static constexpr size_t MOST_NODES = 1000, MOST_VERTICES = 200000, MOST_TEXTURE_SIDE = 2048;

  // Loaded once and shared. Any fault gives null, is logged once and remembered.
  static ModelRef load(std::string_view path);
  static ModelRef from_glb(std::span<const uint8_t> file, std::string* error = nullptr);

  struct Group {
    Vec3 origin;                         // in the model
    std::vector<ModelSurface> surfaces;  // one for each material, in the group's own space
  };
  // Everything below the node of that name, joined by material and kept. Null when there is no such
  // node.
  // "" is the whole model.
  const Group* group(std::string_view name) const;
  const std::vector<ModelMaterial>& materials() const { return materials_; }

 private:
  friend class GlbReader;
  struct Node {
    std::string name;
    Matrix3D place;  // in its parent
    int mesh = -1;
    std::vector<int> children;
  };
  void collect(int node, const Matrix3D& place, Group& group) const;
  int find(std::string_view name) const;

  std::vector<Node> nodes_;
  std::vector<int> roots_;
  std::vector<std::vector<ModelSurface>> meshes_;
  std::vector<ModelMaterial> materials_;
  mutable std::vector<std::pair<std::string, std::unique_ptr<Group>>> groups_;
};

}  // namespace kelbrin
