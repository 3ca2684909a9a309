// Plateaus with all that stands on the map, drawn: each way in which a border can run, on two
// tiers, with ramps to all sides.

#include <gtest/gtest.h>

#include "core/projection.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "keep_picture.h"
#include "kit/dev_mode.h"
#include "terrain/cube_look.h"
#include "terrain/maps.h"
#include "terrain/views/cube_frames_view.h"
#include "terrain/views/ground_view.h"
#include "terrain/views/objects_view.h"
#include "terrain/views/overlays.h"
#include "terrain/views/plateau_view.h"
#include "terrain/views/view_mode.h"

namespace kelbrin {
namespace {

using IsoV2ViewMode::Mode;

// As the base field puts its layers together, without buildings, lake tops and bridges.
class Land : public Element, public MapHost {
 public:
  explicit Land(TerrainRef terrain) : scenery_(std::make_shared<Scenery>(std::move(terrain))) {
    auto* ground = add<IsoV2GroundView>();
    ground->name("Ground");
    ground->add<IsoV2GridView>();
    for (int level = 1; level <= 3; ++level) {
      add<IsoV2ObjectsView>(level);
      auto* plateau = add<IsoV2PlateauView>(level);
      plateau->name(level == 1 ? "Plateau" : "Plateau" + std::to_string(level));
      plateau->own_material(ground->own_material())->add<IsoV2GridView>();
    }
    add<IsoV2ObjectsView>(IsoV2Objects::UNDER_DECK);
    add<IsoV2ObjectsView>();
    add<IsoV2CubeFramesView>();
    camera = add<Camera>();
  }
  const SceneryRef& scenery() const override { return scenery_; }
  bool blocked_visible() const override { return blocked; }

  Camera* camera;
  bool blocked = false;

 private:
  SceneryRef scenery_;
};

class TerrainPictures : public testing::Test {
 protected:
  void SetUp() override {
    app = App::open({.title = "terrain", .width = 1600, .height = 1000, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
  }
  Land* show(Vec2 middle, double zoom, TerrainRef terrain = nullptr) {
    if (!terrain) terrain = IsoV2Terrain::generated(IsoV2Cubes::chosen_look());
    Land* land = app->tree().root().add<Land>(std::move(terrain));
    land->camera->position(IsoV2Math::project(middle));
    land->camera->set_zoom(zoom);
    for (int i = 0; i < 3; ++i) app->frame(1.0 / 60);
    return land;
  }
  Pixels save(const std::string& name) {
    const Pixels picture = app->picture();
    keep_picture(picture, name);
    return picture;
  }

  std::unique_ptr<App> app;
};

TEST_F(TerrainPictures, every_way_a_border_runs) {
  const TerrainRef terrain =
      ground_of(Dict{{"plateau", layer({60, 60}, {"..XXXnnnnXXXX..",  //
                                                  ".XXXXnnnnXXXXX.",  //
                                                  "XXXXXXXXXXXXXXX",  //
                                                  "wwwXXXXXXXXXeee",  //
                                                  "wwwXXXXXXXXXeee",  //
                                                  "wwwXXXXXXXXXeee",  //
                                                  "XXXXXXXXXXXXXXX",  //
                                                  "XXX.XXXXXX.XXXX",  //
                                                  ".XXXXssssXXXXX.",  //
                                                  "..XXXssssXXX..."})},
                     {"plateau2", layer({60, 60}, {"", "", "...XX.XXX", "...XXXXXX", "....XXX"})},
                     {"water", layer({0, 0}, {})},
                     {"trees", List{List{72, 66, "pine_0"}, List{70, 74, "leaf_1"}}}});
  show({75, 71}, 1.0, terrain);
  save("terrain_cliffs");
}

TEST_F(TerrainPictures, looks_and_overlays_of_the_base_world) {
  app->tree().root().add<DevMode>()->name("DevMode");
  Land* land = show({76, 64}, 0.55);
  save("terrain_graphics");
  for (const auto& [mode, name] : {std::pair{Mode::PRIMITIVE, "plain"}, {Mode::CUBES, "cubes"}}) {
    IsoV2ViewMode::apply(mode);
    land->free();
    land = show({76, 64}, 0.55);
    save(std::string("terrain_") + name);
  }
  EXPECT_EQ(IsoV2ViewMode::label(), "Кубики");
  EXPECT_EQ(IsoV2ViewMode::next(), Mode::GRAPHICS);
  land->free();
  land = show({76, 64}, 0.55);
  land->blocked = true;
  for (Element* view : app->tree().group("iso_v2_redraw")) view->redraw();
  app->frame(1.0 / 60);
  save("terrain_boxes");
}

TEST_F(TerrainPictures, a_pan_records_nothing) {
  Land* land = show({76, 64}, 1);
  for (int i = 0; i < 20; ++i) {
    land->camera->position(land->camera->position() + Vec2{60, 25});
    app->frame(1.0 / 60);
    ASSERT_EQ(app->tree().counts().recorded, 0u);
  }
}

}  // namespace
}  // namespace kelbrin
