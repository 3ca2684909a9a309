// Handbook and content updates.
#include "game/catalogue/guide.h"

#include "content/build_info.h"
#include "page_test.h"

namespace kelbrin {
namespace {

class GuidePages : public PageTest {
 protected:
  static void write_history(const std::string& json) {
    EXPECT_FALSE(user_files().write(ContentPack::HISTORY_PATH, json));
  }
};

TEST_F(GuidePages, pictures) {
  save("guide", "screen.guide");
  save("guide_topic", "screen.guide", {{"topic", "troops"}});
  save("updates_none", "screen.updates");
  write_history(
      R"([{"time": "12-31 18:40", "sha": "9f86d081", "size": 734003, "note": "Modules: tanks/laser"},
          {"time": "12-31 18:32", "sha": "9f86d081", "size": 734003, "note": "Modules: tanks/laser"},
          {"time": "12-30 09:05", "sha": "60303ae2", "size": 5242880}])");
  save("updates", "screen.updates");
}

TEST_F(GuidePages, the_version_leads_to_its_updates_while_there_are_some) {
  const std::string version = "v. " + BuildInfo::version();
  open("screen.settings");
  EXPECT_TRUE(reads(version));
  EXPECT_FALSE(link(version + " · Updates"));
  write_history(R"([{"sha": "a"}])");
  save("settings_updates", "screen.settings");
  open("screen.settings");
  press(version + " · Updates");
  EXPECT_EQ(asked_page, "screen.updates");
  open("screen.updates");
  EXPECT_TRUE(window->page()->go_back());
  EXPECT_EQ(asked_page, "screen.settings");
}

TEST_F(GuidePages, topics_lead_to_each_other_and_back) {
  open("screen.guide", {{"topic", "no such"}});
  press_control(entry("Hospital and wounded"));
  EXPECT_TRUE(reads("Next topic"));
  press_control(entry("Next topic"));
  EXPECT_FALSE(reads("Hospital and wounded"));
  press("‹ All topics");
  EXPECT_TRUE(reads("Hospital and wounded"));
  EXPECT_FALSE(window->page()->go_back());

  open("screen.guide", {{"topic", "heroes"}});
  EXPECT_EQ(reads("not open yet"), !Features::on("heroes"));
  open("screen.guide", {{"topic", Guide::TOPICS.back().id}});
  EXPECT_FALSE(reads("not open yet"));
  EXPECT_FALSE(reads("Next topic"));
}

TEST_F(GuidePages, downloads_of_one_pack_share_a_row) {
  write_history(R"([{"sha": "a"}, {"sha": "a"}, {"sha": "b", "size": 1048576}, {"sha": "a"}, 7])");
  open("screen.updates");
  EXPECT_TRUE(reads(" · 0.0 MB · a · ×2"));
  EXPECT_TRUE(reads(" · 1.0 MB · b\n"));
  write_history("damaged");
  Client::get().content.notice("Up to date"_t);
  frames();
  EXPECT_TRUE(reads("Empty for now"));
}

}  // namespace
}  // namespace kelbrin
