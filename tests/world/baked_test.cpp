// The ground of the world map, worked out and from a packaged record.
#include <filesystem>

#include <gtest/gtest.h>

#include "core/files.h"
#include "engine/app.h"
#include "kit/services.h"
#include "relief_world.h"
#include "world/baked_pictures.h"
#include "world/world_ground.h"

namespace kelbrin {
namespace {

namespace fs = std::filesystem;

// The packaged tree with one file more.
class PackageWith {
 public:
  PackageWith(const fs::path& file, const std::string& bytes) {
    const fs::path own = fs::path(user_files().root()) / "package";
    link_all(packaged_, own, file.parent_path());
    set_file_roots(own.string(), user_files().root());
    EXPECT_FALSE(packaged_files().write(file.string(), bytes));
  }
  ~PackageWith() { set_file_roots(packaged_, user_files().root()); }

 private:
  // But the folders on the way.
  static void link_all(const fs::path& from, const fs::path& to, const fs::path& way) {
    fs::create_directories(to);
    if (!fs::exists(from)) return;
    for (const auto& entry : fs::directory_iterator(from)) {
      const fs::path name = entry.path().filename();
      if (!way.empty() && name == *way.begin()) {
        link_all(entry.path(), to / name, way.lexically_relative(name));
      } else {
        fs::create_symlink(fs::canonical(entry.path()), to / name);
      }
    }
  }
  const std::string packaged_ = packaged_files().root();
};

class BakedGround : public InBothWorlds, public testing::Test {
 protected:
  // From near and from afar.
  static std::vector<std::vector<uint8_t>> pictures() {
    const auto app = App::open({.title = "", .width = 1200, .height = 800, .offscreen = true});
    EXPECT_TRUE(app && start_kit(app->tree()));
    auto* ground = app->tree().root().add<WorldGround>();
    ground->pave({WorldMap::HOME}, {});
    ground->position({600, 0})->scale(0.3);
    std::vector<std::vector<uint8_t>> taken;
    for (const WorldLevel level : {WorldLevel::NEAR, WorldLevel::FAR}) {
      ground->set_level(level);
      app->frame(0);
      taken.push_back(app->picture().png());
    }
    return taken;
  }
};
INSTANTIATE_TEST_SUITE_P(InBothWorlds, BakedGround, testing::Bool());

TEST_P(BakedGround, looks_the_same_from_a_record) {
  const std::string record = WorldBake::to_file(bake_world());
  const auto worked_out = pictures();
  WorldMap::reset_cache();
  const PackageWith baked(WorldBake::FILE, record);
  ASSERT_NE(WorldMap::baked_picture("meadow"), "");
  const auto taken_over = pictures();
  WorldMap::reset_cache();
  EXPECT_TRUE(taken_over == worked_out);
  EXPECT_NE(worked_out[0], worked_out[1]);
}

}  // namespace
}  // namespace kelbrin
