// What the page in browsers makes smaller, and what it must leave as it is.
#include <algorithm>
#include <regex>

#include <fnmatch.h>
#include <gtest/gtest.h>

#include "base/base_map.h"
#include "base/iso_world.h"
#include "battle/duel_screen.h"
#include "core/command_line.h"
#include "core/files.h"
#include "engine/tree.h"
#include "kit/services.h"
#include "shell/client.h"
#include "world/relief_look.h"
#include "world/world_view.h"

extern const char* const TEST_SOURCES;

namespace kelbrin {
namespace {

// Pictures that a shader reads as numbers are wrong after the smallest loss.
TEST(Packing, numbers_for_shaders_stay_exact) {
  const std::string script = Folder(TEST_SOURCES).read("web/pack.py").value_or("");
  std::smatch list;
  ASSERT_TRUE(std::regex_search(script, list, std::regex(R"(\nNUMBERS = \[([^\]]+)\])")));
  const std::string rows = list[1];
  const std::regex quoted("'([^']+)'");
  std::vector<std::string> exact;
  for (std::sregex_iterator row(rows.begin(), rows.end(), quoted), end; row != end; ++row)
    exact.push_back((*row)[1]);

  // Some lists follow the player's buildings.
  Tree tree;
  ASSERT_TRUE(start_kit(tree));
  tree.root().add<Client>(CommandLine({"--save=" + user_files().full_path("save.json")}));
  size_t numbers = 0;
  for (const Resources& files :
       {IsoV2BaseMap::resources(), IsoWorld::resources(), WorldView::resources(),
        ReliefLook::resources(), DuelScreen::resources()}) {
    for (const Resource& file : files) {
      if (file.use < PictureUse::DATA) continue;
      ++numbers;
      EXPECT_TRUE(std::ranges::any_of(exact,
                                      [&](const std::string& pattern) {
                                        return fnmatch(pattern.c_str(), file.path.c_str(), 0) == 0;
                                      }))
          << file.path << " is missing in NUMBERS of web/pack.py";
    }
  }
  EXPECT_GT(numbers, 10u);
}

}  // namespace
}  // namespace kelbrin
