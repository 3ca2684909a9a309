// Vehicles on the plateaus of the generated world: they tip over on ramps, and plateaus hide them.
#include "base/on_ground.h"
#include "core/projection.h"
#include "engine/headless.h"
#include "terrain/maps.h"

namespace kelbrin {
namespace {

class OnGround : public Headless {
 protected:
  // A plateau from (20, 20) to (40, 40) with a ramp of six cells down to the right.
  const TerrainRef terrain = ground_of(Dict{
      {"plateau",
       layer({20, 20}, {"XXXXXXXXXX", "XXXXXXXXXX", "XXXXXXXXXX", "XXXXXXXeee", "XXXXXXXeee",
                        "XXXXXXXeee", "XXXXXXXeee", "XXXXXXXXXX", "XXXXXXXXXX", "XXXXXXXXXX"})},
      {"water", layer({0, 0}, {})}});
};

TEST_F(OnGround, vehicles_tip_over_on_ramps) {
  struct Place {
    Vec2 point;
    double height;
    bool tilted;
  };
  for (const auto& [point, height, tilted] :
       {Place{{25, 30}, 3, false}, Place{{37, 30}, 1.5, true}, Place{{39, 30}, 0.5, true},
        Place{{45, 30}, 0, false}, Place{{19.5, 30}, 0, false}}) {
    SCOPED_TRACE(std::to_string(point.x));
    const GroundPose pose = pose_at(*terrain, point);
    EXPECT_NEAR(pose.height, height, 1e-9);
    EXPECT_EQ(pose.tilt > 0.05, tilted) << "falls to the right, so it turns clockwise";
    EXPECT_GE(pose.tilt, 0);
  }
}

TEST_F(OnGround, vehicles_change_to_the_layer_that_hides_them) {
  ASSERT_TRUE(terrain->plateau.art());
  Element* field = root.add<Element>();
  for (const char* name : {"Behind", "Objects"}) field->add<Element>()->name(name);
  Element* truck = field->child("Objects")->add<Element>();
  for (const auto& [point, layer] : {std::pair{Vec2{50, 50}, "Objects"},
                                     {Vec2{18.5, 18.5}, "Behind"},
                                     {Vec2{30, 30}, "Objects"}}) {
    follow_ground(*terrain, *truck, point);
    EXPECT_TRUE(truck->parent()->is_named(layer)) << point.x;
    EXPECT_EQ(truck->position(), IsoV2Math::project(point))
        << "sorted by its place on level ground";
  }
}

}  // namespace
}  // namespace kelbrin
