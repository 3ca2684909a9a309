// Pictures of all looks of the theme, to be looked at: pictures/look_*.png.
#include "engine/theme.h"
#include "kit/ui_kit.h"
#include "kit_app.h"

namespace kelbrin {
namespace {

using namespace UiKit;

// Looks up the theme's looks by name and draws them on two sheets to be judged by eye. One test
// checks the lists against the theme; the others lay out the looks on a page, run frames and save
// the picture. SIZES is only looked up and not drawn.
constexpr std::string_view BUTTONS[] = {
    "ButtonPrimary", "ButtonAccent",  "ButtonSwitch",    "ButtonGo",          "ButtonDark",
    "ButtonNavy",    "ButtonOutline", "ButtonCta",       "ButtonSelected",    "ButtonSwitchPic",
    "ButtonNavyPic", "ButtonField",   "HeaderAction",    "SquareAction",      "LinkGold",
    "AvatarButton",  "ListRow",       "ListRowLast",     "TabCell",           "QuestTabOn",
    "QuestTabOff",   "SectionTabOn",  "SectionTabOnRed", "SectionTabOnSteel", "SectionTabOnGold",
    "SectionTabOff", "SegmentOff"};
constexpr std::string_view PLATES[] = {
    "CardPanel",   "Card",         "CardOn",         "CardRed",        "ChatFeed",
    "DropPanel",   "HudCell",      "QuestRow",       "QuestTile",      "SegmentTrack",
    "NoticeDot",   "AlertHint",    "ChatBubble",     "ChatBubbleMine", "ChatBubbleMention",
    "ChatTime",    "QuestHeading", "HeadingRule",    "HeadingAltA",    "HeadingAltB",
    "OverlayPage", "ModalPanel",   "ModalPanelGold", "Badge"};
constexpr std::string_view TEXTS[] = {"SectionTitle", "PageNote"};
constexpr std::string_view RULES[] = {"SectionRule", "RowRule", "RowRuleV"};
constexpr std::string_view BARS[] = {"TaskProgress", "ExpProgress", "LoadingProgress"};
constexpr std::string_view SIZES[] = {"UiColumn",  "UiBlocks",      "UiField", "UiRow",
                                      "UiList",    "UiGrid",        "UiFlow",  "UiGridList",
                                      "CoverFace", "PageScrollEdge"};

class LookSheet : public KitApp {
 protected:
  // The size is in view units and is doubled for pixels, so page(720, 1920) gives a picture of
  // 1440 by 3840.
  Column* page(int width, int height) {
    app->background = Chrome::PAGE.mix(Color::rgb(0x2A4A3A), 0.25f);
    app->resize(width * 2, height * 2);
    return root().add<Column>()->gap(10)->fill({16, 16, 16, 16});
  }
};

TEST_F(LookSheet, the_theme_has_all_looks) {
  size_t count = 0;
  // The first span is spelled out because the list's type is deduced from it; the bare braces
  // after it are converted.
  for (const auto& group :
       {std::span<const std::string_view>(BUTTONS), {PLATES}, {TEXTS}, {RULES}, {BARS}, {SIZES}}) {
    for (std::string_view name : group) {
      ++count;
      EXPECT_TRUE(theme().find(name)) << name;
    }
  }
  // 27 + 24 + 2 + 3 + 3 + 10 = 69; a name added to a list or taken out needs this sum changed too.
  EXPECT_EQ(count, 69u);
}

// A box and a caption as the control would draw them in that state.
void add_state(Row* row, std::string_view look, const char* state, Text text) {
  const LookItems& items = theme().items(look);
  // The normal state has no suffix: it asks for font_color, while hover asks for font_hover_color.
  // A state without a colour of its own takes font_color, and TEXT if that is missing too.
  const std::string suffix = std::string_view(state) == "normal" ? "" : std::string("_") + state;
  const BoxRef* box = items.find<BoxRef>(state);
  const Color* color = items.find<Color>(ItemName("font" + suffix + "_color"));
  if (!color) color = items.find<Color>("font_color");
  Plate* plate = row->add<Plate>()->expand_x()->least({0, 58});
  // A state without a box gets a plain Box, so that no other panel stands in for it.
  plate->own("panel", box ? *box : std::make_shared<Box>());
  plate->add<Label>(std::move(text))
      ->look(look)
      ->own("font_color", color ? *color : TEXT)
      ->align(TextAlign::CENTRE)
      ->fill();
}

TEST_F(LookSheet, buttons_in_their_states) {
  Column* column = page(720, 1920);
  for (std::string_view look : BUTTONS) {
    Row* row = column->add<Row>()->gap(12);
    row->add(label(std::string(look), 17, DIM))->least({150, 0});
    // The states are drawn side by side as plates, since no pointer is there to bring a real
    // button into them.
    for (const char* state : {"normal", "hover", "pressed", "disabled"}) {
      add_state(row, look, state, state);
    }
  }
  frames();
  save("look_buttons");
}

TEST_F(LookSheet, plates_texts_and_bars) {
  Column* column = page(720, 1500);
  Grid* grid = column->add<Grid>(3)->gaps(20, 20);
  for (std::string_view look : PLATES) {
    Column* cell = grid->add<Column>()->gap(6)->expand_x();
    cell->add(label(std::string(look), 17, DIM));
    // These two hold a single digit. Centred, they keep to their own width instead of being
    // stretched to the cell.
    const bool small = look == "NoticeDot" || look == "Badge";
    Plate* plate = cell->add<Plate>()->look(look)->least({small ? 38.0 : 0, small ? 32.0 : 84});
    if (small) plate->fit_x(Fit::CENTRE);
    plate->add(label(small ? "7" : "Text 1 234", small ? 18 : 22))
        ->align(TextAlign::CENTRE)
        ->fill();
  }
  for (std::string_view look : TEXTS) column->add<Label>(std::string(look))->look(look);
  for (std::string_view look : RULES) {
    Row* row = column->add<Row>();
    row->add(label(std::string(look), 17, DIM))->least({150, 24});
    // The upright rule takes its height from the row, at least 24 by the caption, and does not
    // grow in width; the others run across.
    const bool upright = look == "RowRuleV";
    row->add<Plate>()
        ->look(look)
        ->expand_x(upright ? 0 : 1)
        ->fit_y(upright ? Fit::FILL : Fit::CENTRE);
  }
  for (std::string_view look : BARS) {
    column->add(progress(64, 100, std::string(look)))->look(look);
  }
  frames();
  save("look_plates");
}

}  // namespace
}  // namespace kelbrin
