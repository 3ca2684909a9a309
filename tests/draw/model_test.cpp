// Reading models, also hostile ones, and what their pictures show.
#include "draw/glb_maker.h"
#include "draw/model_view.h"
#include "draw/with_screen.h"
#include "replaced.h"

namespace kelbrin {
namespace {

// Feeds models from GlbMaker to Model::from_glb and checks what comes back: parts and normals of a
// sound file, a reason for each faulty description, a limit on triangles, and calm behaviour on
// cut or scrambled bytes. The faulty cases keep the maker's bytes and change only the description.
// The last test needs a screen: it draws a flat tile through ModelView and compares its outline
// with a cell of the field.
TEST(Model, parts_are_joined_by_material_and_the_turret_stands_apart) {
  std::string error;
  const ModelRef model = Model::from_glb(tank_like().file(), &error);
  ASSERT_TRUE(model) << error;
  // Every box has a material entry of its own, so nothing merges here: four boxes in the hull,
  // three in the turret.
  EXPECT_EQ(model->body().size(), 4u);
  EXPECT_EQ(model->turret().size(), 3u);
  EXPECT_NEAR(model->turret_place().y, 0.55, 1e-6);
  // Triangles without normals get flat ones that point outward.
  for (const ModelVertex& vertex : model->turret()[0].vertices) {
    const float* n = vertex.normal;
    EXPECT_NEAR(n[0] * n[0] + n[1] * n[1] + n[2] * n[2], 1, 1e-4);
    // The first turret box has its middle near (-0.025, 0.165, 0) in its group's coordinates. A
    // positive product with the way from there to the vertex means that the normal points outward.
    EXPECT_GT(n[0] * (vertex.position[0] + 0.02f) + n[1] * (vertex.position[1] - 0.16f) +
                  n[2] * vertex.position[2],
              0);
  }
}

TEST(Model, faulty_descriptions_are_refused_with_a_reason) {
  GlbMaker tank = tank_like();
  struct Case {
    const char* path;
    Value value;
  };
  // Each case breaks one rule of an otherwise sound tank. A count of 37 needs 444 bytes where the
  // view has 432, and an offset of 8 overruns it by 8. Child 3 in the place of child 2 puts node 3
  // into the hull twice.
  const Case cases[] = {{"accessors.0.count", 37},
                        {"accessors.0.count", -1},
                        {"accessors.0.count", 1e300},
                        {"accessors.0.byteOffset", 8},
                        {"accessors.0.bufferView", 99},
                        {"accessors.0.componentType", 5120},
                        {"bufferViews.0.byteOffset", 1 << 30},
                        {"bufferViews.0.byteLength", 1e18},
                        {"bufferViews.0.buffer", 1},
                        {"buffers.0.uri", "../../secret.bin"},
                        {"nodes.0.children.0", 1000},
                        {"nodes.0.children.0", 3},
                        {"nodes.2.mesh", 1000},
                        {"meshes.0.primitives.0.attributes.POSITION", "x"},
                        {"meshes.0.primitives.0.indices", 0}};
  for (const Case& c : cases) {
    const View<> description = replaced(tank.description(), c.path, c.value);
    std::string error;
    EXPECT_FALSE(Model::from_glb(tank.file(description), &error)) << c.path;
    EXPECT_FALSE(error.empty()) << c.path;
  }
}

TEST(Model, a_small_file_does_not_become_a_huge_model) {
  GlbMaker maker = tank_like();
  maker.box({}, {}, {});  // all its bytes are zero, which are indices too
  Dict description = maker.description().deep_copy();
  List accessors = description.own_list("accessors");
  const View<> positions = accessors[int64_t(accessors.size()) - 1].dict();
  // The 432 zero bytes of the last box serve again as 432 one-byte indices, all naming vertex 0.
  // That gives 144 triangles a primitive.
  accessors.add(Dict{{"bufferView", positions["bufferView"]},
                     {"componentType", 5121},
                     {"count", 432},
                     {"type", "SCALAR"}});
  List parts;
  // 5000 primitives share the same two accessors, so a few bytes of JSON each ask for 720000
  // triangles in all.
  for (int i = 0; i < 5000; ++i) {
    parts.add(Dict{{"attributes", Dict{{"POSITION", accessors.size() - 2}}},
                   {"indices", accessors.size() - 1}});
  }
  description.own_list("meshes").add(Dict{{"primitives", parts}});
  std::string error;
  EXPECT_FALSE(Model::from_glb(maker.file(description), &error));
  EXPECT_EQ(error, "too many triangles");
}

TEST(Model, no_bytes_make_it_read_outside_the_file) {
  const std::vector<uint8_t> whole = tank_like().file();
  // The results are ignored, since a cut file may fail in many ways; what counts is that reading
  // ends without a crash.
  for (size_t size = 0; size < whole.size(); size += 13)
    Model::from_glb(std::span(whole).first(size));
  uint32_t random = 9;
  for (int i = 0; i < 2000; ++i) {
    std::vector<uint8_t> changed = whole;
    for (int k = 0; k < 3; ++k) {
      random = random * 1664525 + 1013904223;
      // The fixed seed repeats the same damage on every run. The place is taken from higher bits,
      // because the lowest bits of such a generator repeat quickly. The file has to be longer than
      // 4000 bytes.
      changed[(random >> 8) % 4000] = uint8_t(random >> 3);
    }
    Model::from_glb(changed);
  }
}

class ModelPictures : public WithScreen {};

TEST_F(ModelPictures, a_unit_is_as_long_as_a_cell_of_the_field) {
  GlbMaker maker;
  maker.group("hull_root", {});
  maker.box({0, 0, 0}, {1, 0.0001, 1}, {1, 1, 1, 1});
  // This is 64 divided by the square root of 2: the tile's diagonal then measures 64 px across,
  // and half of that in height when seen from 30 degrees above the ground.
  constexpr double PX_PER_UNIT = 45.2548;
  const double flat = std::cos(PI / 6) * std::sqrt(0.5);
  // The direction has length 1, as 0.375 + 0.25 + 0.375 = 1, so the eye is 20 units away. It looks
  // from +x and +z, which puts the tile's corner at the origin farthest away and uppermost.
  ModelView view(256, 256, {.from = Vec3{flat, 0.5, flat} * 20, .height = 256 / PX_PER_UNIT},
                 {.direction = {0, -1, 0}});
  view.model = Model::from_glb(maker.file());
  view.draw();
  const Pixels drawn = view.read();
  // The cell's diamond: 64 by 32 px with its upper corner in the middle of the picture.
  Rect seen;
  for (int y = 0; y < 256; ++y) {
    for (int x = 0; x < 256; ++x) {
      if (drawn.at(x, y).a > 127) seen = seen.united({double(x), double(y), 1, 1});
    }
  }
  EXPECT_NEAR(seen.x, 96, 1.5);
  EXPECT_NEAR(seen.right(), 160, 1.5);
  EXPECT_NEAR(seen.y, 128, 1.5);
  EXPECT_NEAR(seen.bottom(), 160, 1.5);

  view.model = nullptr;
  view.draw();
  // This point lies inside the diamond, so it would still be covered if the old model or its
  // picture remained.
  EXPECT_EQ(view.read().at(128, 140).a, 0);
}

}  // namespace
}  // namespace kelbrin
