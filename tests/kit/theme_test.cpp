// Tokens in the theme, the theme file's language, and the palette's helpers.
#include "core/hashes.h"
#include "draw/with_screen.h"
#include "engine/containers.h"
#include "engine/headless.h"
#include "kit/chrome.h"
#include "kit/raised_box.h"
#include "kit/theme_file.h"
#include "kit/tokens.h"

namespace kelbrin {
namespace {

TEST(ThemeTokens, the_packaged_theme_takes_every_token_and_notices_drift) {
  ASSERT_TRUE(load_theme());
  theme().look("OverlayPage").box("panel")->margin.top = 31;
  UiKit::apply_tokens(theme());
  EXPECT_EQ(UiKit::token_slots().size(), 27u);
  EXPECT_EQ(UiKit::token_drift(theme()), std::vector<std::string>());
  EXPECT_EQ(theme().look("OverlayPage").box("panel")->margin, (Edges{44, 31, 44, 44}));
  EXPECT_EQ(theme().look("ScrollBar").box("grabber")->margin_size().x, 10);

  theme().look("UiRow").constant("separation", 30);
  theme().look("ModalPanel").box("panel")->margin.top = 12;
  EXPECT_EQ(UiKit::token_drift(theme()),
            (std::vector<std::string>{"UiRow.separation: в теме 30, токен 24",
                                      "ModalPanel.top: в теме 12, токен 44"}));
  UiKit::apply_tokens(theme());
}

TEST(ThemeTokens, a_theme_without_the_boxes_still_gets_the_other_rows) {
  Theme bare;
  LogCatcher log;
  UiKit::apply_tokens(bare);
  EXPECT_EQ(log.lines.size(), 3u + 4 + 4 + 4);
  EXPECT_NE(log.lines[0].find("UiKit: в теме нет стиля OverlayPage/panel"), std::string::npos);
  EXPECT_EQ(*bare.look("PageScrollEdge").constant("margin_right"), -44);
  EXPECT_EQ(UiKit::token_drift(bare).front(), "OverlayPage.left: в теме -9999, токен 44");
}

TEST(ThemeFile, the_packaged_file_has_no_fault) {
  Theme fresh;
  EXPECT_EQ(read_theme(*packaged_files().read(THEME_PATH), fresh), std::vector<std::string>());
}

TEST(ThemeFile, boxes_build_on_each_other_and_faults_name_their_line) {
  Theme fresh;
  const auto faults = read_theme(R"(
box base = fill #204060 edge GOLD@0.5 radius 8 pad 10 4
Plain : Other  # a note
  panel = base pad 1 2 3 4 step PAGE 3
  separation = 12
  font_color = RED
  panel2 = base sparkle
orphan words here
  font_color = MAUVE
)",
                                 fresh);
  EXPECT_EQ(faults.size(), 3u);
  EXPECT_EQ(faults[0], "line 7: unknown word \"sparkle\"");
  EXPECT_EQ(fresh.look("Plain").base(), "Other");
  EXPECT_EQ(*fresh.look("Plain").constant("separation"), 12);
  const auto box = std::dynamic_pointer_cast<RaisedBox>(fresh.look("Plain").box("panel"));
  ASSERT_TRUE(box);
  EXPECT_EQ(box->margin, (Edges{1, 2, 3, 4}));
  EXPECT_EQ(box->look.border_color, Chrome::GOLD.with_opacity(0.5f));
  EXPECT_EQ(box->look.border.left, 2);
  EXPECT_EQ(box->step, 3);
}

TEST(Palette, letters_of_tiles) {
  constexpr std::pair<const char*, const char*> CASES[] = {
      {"iron ore", "IO"}, {"  Steel  ", "S"}, {"7 days", "D"},     {"123 456", "◆"},
      {"", "◆"},          {"a b c", "AB"},    {"ёлка и мох", "ЁИ"}};
  for (const auto& [title, letters] : CASES) {
    EXPECT_EQ(Chrome::tile_letters(title), letters) << title;
  }
}

TEST(Palette, grouped_numbers) {
  constexpr std::pair<int64_t, const char*> CASES[] = {{0, "0"},
                                                       {999, "999"},
                                                       {1000, "1 000"},
                                                       {1234567, "1 234 567"},
                                                       {-12345, "-12 345"},
                                                       {-100, "-100"},
                                                       {INT64_MIN, "-9 223 372 036 854 775 808"}};
  for (const auto& [number, text] : CASES) EXPECT_EQ(Chrome::grouped_number(number), text);
}

TEST(Palette, faces_and_tints_follow_the_name) {
  EXPECT_EQ(Chrome::avatar_index("Anna", 7), 6);
  for (int64_t none : {0, 8, -1}) {
    EXPECT_EQ(Chrome::avatar_index("Anna", none), Chrome::avatar_index("Anna"));
  }
  EXPECT_EQ(Chrome::tile_tint(""), Chrome::TILE_TINTS[5]);
  // Other clients must see the same: these two may never change.
  EXPECT_EQ(Chrome::avatar_index("General"), int(text_hash("General") % 7));
  EXPECT_EQ(Chrome::tile_tint("speed_5m"), Chrome::TILE_TINTS[text_hash("speed_5m") % 6]);
}

class Slides : public Headless {};

TEST_F(Slides, a_panel_slides_in_and_only_a_finished_way_out_is_reported) {
  Plate* panel = root.add<Plate>()->place({0, 0, 100, 50})->visible(false);
  Chrome::slide_fade_in(&root, panel, 0, 50, true);
  EXPECT_EQ(panel->offsets().top, 24);
  EXPECT_EQ(panel->opacity(), 0);
  frames(20);
  EXPECT_EQ(panel->offsets(), (Edges{0, 0, 100, 50}));
  EXPECT_EQ(panel->opacity(), 1);

  int done = 0;
  Animation out = Chrome::slide_fade_out(&root, panel, 0, 50, false, [&] { ++done; });
  frames(5);
  out.stop();
  frames(20);
  EXPECT_EQ(done, 0);
  Chrome::slide_fade_out(&root, panel, 0, 50, false, [&] { ++done; });
  frames(20);
  EXPECT_EQ(done, 1);
  EXPECT_EQ(panel->offsets().top, -24);
  EXPECT_TRUE(panel->visible());
}

}  // namespace
}  // namespace kelbrin
