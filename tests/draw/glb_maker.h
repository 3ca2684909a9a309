// Builds small .glb models for tests: boxes of one colour each, below named groups.
#pragma once

#include <cstring>
#include <string>
#include <vector>

#include "core/geometry.h"
#include "core/json.h"

namespace kelbrin {

// Collects boxes into one growing byte string and into parallel lists, and writes them out as a
// binary glTF model. Each box() appends its triangles together with a view, accessor, material,
// mesh and part, which name each other by their place in the lists, and notes the last group as
// its owner; so group() has to come before the first box(). description() builds the JSON tree
// from the lists, and file() packs a description with the bytes. Because the two steps are
// separate, a test can pair an altered description with unaltered bytes.
class GlbMaker {
 public:
  // A group's place in the model; the node before the first group is the model itself.
  void group(const char* name, Vec3 place) {
    groups_.add(Dict{
        {"name", name}, {"translation", List{place.x, place.y, place.z}}, {"children", List{}}});
  }

  // An upright box in the last group, narrower at its top by a factor.
  void box(Vec3 least, Vec3 most, const Color& color, double top = 1) {
    const Vec3 middle = (least + most) * 0.5;
    // The bits of i choose the side: 1 for x, 2 for y, 4 for z. Only upper corners are drawn
    // towards the middle: in a box from -1 to 1 in x with a top of 0.88, corner 3 gets x = 0.88.
    auto corner = [&](int i) {
      const double k = i & 2 ? top : 1;
      return Vec3{middle.x + ((i & 1 ? most.x : least.x) - middle.x) * k, i & 2 ? most.y : least.y,
                  middle.z + ((i & 4 ? most.z : least.z) - middle.z) * k};
    };
    // Each side runs counter-clockwise seen from outside, glTF's order for front faces. Another
    // order would turn the normals computed from the triangles inward.
    constexpr int SIDES[6][4] = {{0, 4, 6, 2}, {1, 3, 7, 5}, {0, 1, 5, 4},
                                 {2, 6, 7, 3}, {0, 2, 3, 1}, {4, 5, 7, 6}};
    const size_t start = bytes_.size();
    for (const auto& side : SIDES) {
      for (const int i : {0, 1, 2, 0, 2, 3}) {
        const Vec3 p = corner(side[i]);
        for (const double part : {p.x, p.y, p.z}) put(float(part));
      }
    }
    // A box takes 36 corners of 12 bytes, so 432 bytes, and the second one starts at 432.
    views_.add(Dict{{"buffer", 0}, {"byteOffset", start}, {"byteLength", bytes_.size() - start}});
    accessors_.add(Dict{{"bufferView", views_.size() - 1},
                        {"componentType", 5126},
                        {"count", 36},
                        {"type", "VEC3"}});
    materials_.add(
        Dict{{"pbrMetallicRoughness", Dict{{"baseColorFactor", List{color.r, color.g, color.b, 1}},
                                           {"metallicFactor", 0.1},
                                           {"roughnessFactor", 0.6}}}});
    meshes_.add(
        Dict{{"primitives", List{Dict{{"attributes", Dict{{"POSITION", accessors_.size() - 1}}},
                                      {"material", materials_.size() - 1}}}}});
    parts_.add(Dict{{"mesh", meshes_.size() - 1}});
    owners_.push_back(groups_.size() - 1);
  }

  // The description can be changed before the file is put together.
  Dict description() {
    // The children are added to a copy, so groups_ keeps its empty lists and a second call does
    // not list the parts twice.
    List nodes = groups_.deep_copy();
    for (size_t i = 0; i < parts_.size(); ++i) {
      // Parts follow all groups, so the size before adding is the part's node number: after two
      // groups the first box is node 2.
      nodes.own_dict(size_t(owners_[i])).own_list("children").add(nodes.size());
      nodes.add(parts_[int64_t(i)]);
    }
    return {{"asset", Dict{{"version", "2.0"}}},
            {"nodes", nodes},
            {"meshes", meshes_},
            {"materials", materials_},
            {"accessors", accessors_},
            {"bufferViews", views_},
            {"buffers", List{Dict{{"byteLength", bytes_.size()}}}}};
  }

  std::vector<uint8_t> file(const View<>& description) const {
    std::string json = to_json(description);
    while (json.size() % 4) json += ' ';
    std::string file = "glTF";
    auto word = [&file](size_t value) {
      for (int i = 0; i < 4; ++i) file += char(value >> (8 * i));
    };
    word(2);
    // 28 is the file header of 12 bytes and two chunk heads of 8.
    word(28 + json.size() + bytes_.size());
    word(json.size());
    file += "JSON" + json;
    word(bytes_.size());
    // The length 4 keeps the zero byte that belongs to the chunk's name. The bytes need no
    // padding, as they are whole floats.
    file += std::string("BIN\0", 4) + bytes_;
    return {file.begin(), file.end()};
  }
  std::vector<uint8_t> file() { return file(description()); }

 private:
  void put(float number) { bytes_.append(reinterpret_cast<const char*>(&number), 4); }

  std::string bytes_;
  List groups_, parts_, meshes_, materials_, accessors_, views_;
  std::vector<size_t> owners_;
};

// Forward +x, up +y, one unit a map cell.
inline GlbMaker tank_like() {
  constexpr Color PAINT{0.30f, 0.10f, 0.03f}, DARK{0.035f, 0.04f, 0.045f},
      STEEL{0.12f, 0.13f, 0.14f};
  GlbMaker tank;
  tank.group("hull_root", {0, 0, 0});
  tank.box({-1.1, 0, -0.65}, {1.1, 0.38, -0.36}, DARK, 0.94);
  tank.box({-1.1, 0, 0.36}, {1.1, 0.38, 0.65}, DARK, 0.94);
  tank.box({-1.0, 0.2, -0.4}, {1.0, 0.55, 0.4}, PAINT, 0.88);
  tank.box({-0.95, 0.38, -0.64}, {0.95, 0.43, 0.64}, PAINT);
  tank.group("turret_root", {-0.1, 0.55, 0});
  tank.box({-0.5, 0, -0.38}, {0.45, 0.33, 0.38}, PAINT, 0.78);
  tank.box({0.35, 0.12, -0.05}, {1.4, 0.22, 0.05}, STEEL);
  tank.box({-0.3, 0.33, -0.15}, {0, 0.4, 0.15}, STEEL, 0.8);
  return tank;
}

}  // namespace kelbrin
