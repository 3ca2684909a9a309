// The low-poly land: where its water foams, and its run for pictures.
#include <filesystem>

#include "core/command_line.h"
#include "dev_app.h"
#include "devtools/lowpoly_demo.h"
#include "devtools/lowpoly_land.h"

namespace kelbrin {
namespace {

TEST(Lowpoly, only_the_water_below_the_falls_foams) {
  const Vec2 foot = LowpolyLand::falls_foot();
  int foaming = 0;
  for (const Vertex& vertex : LowpolyLand::triangles().vertices) {
    if (vertex.u < 0) continue;
    const Vec2 at{vertex.u, vertex.v};
    const bool below = LowpolyLand::edge(at) < -0.8 && at.distance(foot) < 3.49;
    EXPECT_EQ(vertex.color.b > 0, below) << at.x << ", " << at.y;
    foaming += below;
  }
  EXPECT_GT(foaming, 50);
}

TEST_F(DevApp, the_low_poly_land_saves_its_pictures_and_ends_the_program) {
  field->free();
  const CommandLine before = command_line();
  set_command_line(CommandLine({"--shot=" + user_files().full_path("land.v2.png"), "--frames=2"}));
  root().add<LowpolyDemo>();
  int passed = 0;
  while (passed < 100 && app->frame(0.05)) ++passed;
  set_command_line(before);
  EXPECT_LT(passed, 100) << "the program goes on";
  for (const char* name : {"land.v2.png", "land.v2_00.png", "land.v2_01.png"}) {
    EXPECT_TRUE(Pixels::load(name, user_files())) << name;
  }
  EXPECT_FALSE(std::filesystem::exists(user_files().full_path("land.v2_02.png")));
}

}  // namespace
}  // namespace kelbrin
