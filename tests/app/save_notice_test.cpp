// What the player hears about his saved game.
#include "player.h"

namespace kelbrin {
namespace {

using SaveNotices = Player;

TEST_F(SaveNotices, an_unreadable_game_is_told_with_its_place) {
  ASSERT_FALSE(user_files().write("save.json", "{"));
  open(180, 320);
  ASSERT_TRUE(until([this] { return shows("A new game begins"); }));
  EXPECT_EQ(seen("CardNote")->as<Label>()->text().shown(), home + "/save.json.bad");
  frames(30);
  tap("CardAction");
  EXPECT_FALSE(seen("CardAction"));
}

TEST_F(SaveNotices, a_game_that_cannot_be_saved_is_told_until_it_can) {
  ASSERT_FALSE(user_files().make_folder("save.json"));
  open(180, 320);
  ASSERT_TRUE(until([this] { return shows("The game cannot be saved"); }));
  std::vector<std::string> notices;
  game().notice.connect(root(), [&](const std::string& text) { notices.push_back(text); });
  ASSERT_FALSE(user_files().remove_tree("save.json"));
  EXPECT_TRUE(until([&] { return !notices.empty(); }));
  EXPECT_EQ(notices, std::vector<std::string>{"The game is saved again"});
  EXPECT_FALSE(seen("CardAction"));
}

}  // namespace
}  // namespace kelbrin
