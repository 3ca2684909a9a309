// The base field with pictures, without a display.
#include <filesystem>
#include <fstream>

#include <gtest/gtest.h>

#include "base/base_map.h"
#include "core/files.h"
#include "engine/app.h"
#include "game/dev_states.h"
#include "shell/client.h"

namespace kelbrin {
namespace {

class Field : public testing::Test {
 protected:
  void SetUp() override {
    set_file_roots(TEST_ASSETS, "/tmp");
    add_base_scenes();
  }
  void open(int width, int height) {
    app = App::open({.title = "field", .width = width, .height = height, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
    std::filesystem::remove(SAVE);
    Client* client = app->tree().root().add<Client>(CommandLine({"--save=" + std::string(SAVE)}));
    client->game.load_state(DevStates::mid_game());
    field = app->tree().root().add(std::make_unique<IsoV2BaseMap>());
  }
  void frames(int count = 1) {
    while (count-- > 0) app->frame(1.0 / 60);
  }
  // Until every tile in view is there.
  void settle() {
    for (int i = 0; i < 2000 && (i < 2 || !field->picture()->complete()); ++i) frames();
    EXPECT_TRUE(field->picture()->complete());
    frames();
  }
  void save(const std::string& name) {
    std::filesystem::create_directories(TEST_PICTURES);
    const std::vector<uint8_t> png = app->picture().png();
    std::ofstream(std::string(TEST_PICTURES) + "/" + name + ".png", std::ios::binary)
        .write(reinterpret_cast<const char*>(png.data()), std::streamsize(png.size()));
  }

  static constexpr const char* SAVE = "/tmp/kelbrin_field_test.json";
  std::unique_ptr<App> app;
  IsoV2BaseMap* field = nullptr;
};

TEST_F(Field, pictures_at_several_zooms) {
  struct Shot {
    const char* name;
    int width, height;
    double zoom;
  };
  for (const Shot& shot :
       {Shot{"base_upright", 1080, 1920, 0.8}, Shot{"base_wide", 1920, 1080, 0.5},
        Shot{"base_near", 1080, 1920, 1.6}}) {
    open(shot.width, shot.height);
    field->restore_state({{"zoom", shot.zoom}});
    settle();
    save(shot.name);
    app = nullptr;
  }
}

}  // namespace
}  // namespace kelbrin
