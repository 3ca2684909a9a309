// Pictures and models of content modules.
#include "kit/module_art.h"

#include <filesystem>

#include <gtest/gtest.h>

#include "core/files.h"

namespace kelbrin {
namespace {

// Checks how pictures and models of modules are loaded: a texture is kept until Modules::rescan()
// and read anew after it. The test writes files among the user's files, rescans, then overwrites
// the same path to tell a kept picture from a fresh one.
TEST(ModuleArt_, downloaded_files_are_read_once_until_the_modules_change) {
  const auto write = [](std::string_view path, const Pixels& pixels) {
    const std::vector<uint8_t> png = pixels.png();
    EXPECT_FALSE(user_files().write(path, {reinterpret_cast<const char*>(png.data()), png.size()}));
  };
  const ModuleFile icon{"modules/tanks/new/icon.png", false};
  const char* const dense = "modules/tanks/new/icon@2x.png";
  EXPECT_FALSE(user_files().write("modules/tanks/new/model.glb", "no model"));
  write(dense, Pixels(8, 4, {255, 0, 0, 255}));
  Modules::rescan();

  const TextureRef first = ModuleArt::texture(icon);
  ASSERT_TRUE(first);
  // The @2x file stands in for the plain name, and its 8 by 4 pixels count as 4 by 2.
  EXPECT_EQ(first->size(), (Vec2{4, 2}));
  write(dense, Pixels(16, 16, {255, 0, 0, 255}));
  EXPECT_EQ(ModuleArt::texture(icon), first);
  Modules::rescan();
  EXPECT_EQ(ModuleArt::texture(icon)->size(), (Vec2{8, 8}));
  EXPECT_EQ(first->size(), (Vec2{4, 2})) << "what is held stays";

  // The file exists but its bytes are no model, so nothing comes back.
  EXPECT_FALSE(ModuleArt::model({"modules/tanks/new/model.glb", false}));
  EXPECT_FALSE(ModuleArt::texture({}));
  const ModuleRecord* heavy = Modules::find("tanks", "heavy");
  EXPECT_TRUE(ModuleArt::model(Modules::file(heavy, Tanks::find("heavy")->model)));
}

}  // namespace
}  // namespace kelbrin
