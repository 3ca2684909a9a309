// Changing looks while they are shown.
#include "devtools/theme_tune.h"

#include <gtest/gtest.h>

#include "engine/theme.h"

namespace kelbrin {
namespace {

using namespace DevThemeTune;
using enum Knob;

class ThemeTuneTest : public testing::Test {
 protected:
  void SetUp() override {
    auto flat = std::make_shared<FlatBox>(BoxLook{.fill = {0.5f, 0.5f, 0.5f},
                                                  .fill_below = Color{0.25f, 0.25f, 0.25f},
                                                  .radius = {12, 12, 0, 12}});
    theme().look("TuneFlat").from("TuneBase").box("normal", flat);
    theme().look("TuneTwin").box("panel", flat);
    theme().look("TuneBase").font_size(20);
    theme().look("TunePicture").box("normal", std::make_shared<ImageBox>(nullptr, Edges()));
  }
  void TearDown() override { reset(); }
  static const BoxLook& flat() {
    return static_cast<const FlatBox&>(*theme().look("TuneFlat").box("normal")).look;
  }
};

TEST_F(ThemeTuneTest, boxes_change_in_place_and_come_back) {
  set_value("TuneFlat", RADIUS, 20.0);
  EXPECT_EQ(flat().radius, (std::array<float, 4>{20, 20, 0, 20}));
  EXPECT_EQ(value("TuneFlat", RADIUS), Setting(20.0));
  EXPECT_EQ(base("TuneFlat", RADIUS), Setting(12.0));
  set_value("TuneFlat", BORDER_W, 2.6);
  EXPECT_EQ(flat().border, Edges::all(3));
  set_value("TuneTwin", TINT, Color{0.75f, 0.5f, 0.5f});
  EXPECT_EQ(flat().fill_below, (Color{0.5f, 0.25f, 0.25f}));
  EXPECT_EQ(count(), 3);
  EXPECT_EQ(diff_lines(), (std::vector<std::string>{"[TuneFlat.normal] edge = #000000@0 3 3 3 3",
                                                    "[TuneFlat.normal] fill = #BF8080 #804040",
                                                    "[TuneFlat.normal] radius = 20 20 0 20"}));
  set_value("TuneFlat", RADIUS, 12.0);
  EXPECT_EQ(count(), 2);
  reset();
  EXPECT_EQ(count(), 0);
  EXPECT_EQ(flat().border, Edges());
  EXPECT_EQ(text(), "Тема как в ui/kelbrin_theme — правок нет.");
}

TEST_F(ThemeTuneTest, every_state_goes_back_to_its_own_colour) {
  Look& look = theme().look("TuneStates");
  constexpr Color OWN[] = {{1, 1, 1}, {1.2f, 1.2f, 1.2f}};
  ImageBox* boxes[2];
  for (const int i : {0, 1}) {
    auto box = std::make_shared<ImageBox>(nullptr, Edges());
    box->tint = OWN[i];
    boxes[i] = box.get();
    look.box(i == 0 ? "normal" : "hover", box);
  }
  set_value("TuneStates", TINT, Color{0.5f, 1, 1});
  EXPECT_EQ(boxes[1]->tint, (Color{0.5f, 1, 1}));
  set_value("TuneStates", TINT, *base("TuneStates", TINT));
  for (const int i : {0, 1}) EXPECT_EQ(boxes[i]->tint, OWN[i]);
  EXPECT_EQ(diff_lines(), std::vector<std::string>());
}

TEST_F(ThemeTuneTest, pictures_have_a_tint_and_margins_only) {
  EXPECT_FALSE(is_flat("TunePicture"));
  for (const Knob knob : {BORDER, BORDER_W, RADIUS}) EXPECT_FALSE(value("TunePicture", knob));
  set_value("TunePicture", RADIUS, 3.0);
  set_value("nobody", TINT, Color());
  EXPECT_EQ(count(), 0);
  set_value("TunePicture", TINT, Color{1.5f, 1, 1});
  EXPECT_EQ(static_cast<ImageBox&>(*theme().look("TunePicture").box("normal")).tint.r, 1.5f);
}

TEST_F(ThemeTuneTest, a_font_of_the_inherited_size_is_no_change) {
  EXPECT_EQ(font("TuneFlat"), 20);
  set_font("TuneFlat", 31);
  EXPECT_EQ(diff_lines(), std::vector<std::string>{"TuneFlat/font_sizes/font_size = 31"});
  set_font("TuneFlat", 20);
  EXPECT_EQ(count(), 0);
  EXPECT_EQ(theme().look("TuneFlat").constant("font_size"), nullptr);
}

}  // namespace
}  // namespace kelbrin
