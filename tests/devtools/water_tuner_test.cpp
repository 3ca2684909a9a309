// The panel for every number of the water's shaders, over the sample lake.
#include "devtools/water_tuner.h"

#include "core/json_file.h"
#include "core/projection.h"
#include "dev_app.h"
#include "devtools/probe_lake.h"
#include "draw/material.h"
#include "engine/device.h"

namespace kelbrin {
namespace {

TEST_F(DevApp, water_numbers_reach_their_water_at_once_and_are_kept_for_every_build) {
  open_sheet("water");
  press(*DevSheet::open()->find("waterPage")->all_below<DevSwitch>().back());
  press("Все ползунки воды");
  EXPECT_FALSE(DevSheet::open());
  auto* tuner = root().child<IsoV2WaterTuner>("WaterTuner");
  auto* lake = field->find("ProbeLake")->as<IsoV2ProbeLake>();
  ASSERT_TRUE(tuner && lake && lake->water());
  field->camera().nudge_to(IsoV2Math::project({58, 28}), 0);
  field->camera().set_zoom(0.9);
  save("water_tuner");
  const MaterialRef painted = field->find("Water")->children().front()->material();
  const auto sliders = tuner->all_below<KitSlider>();
  ASSERT_EQ(sliders.size(), WaterTuningValues::parameters().size());
  const float before = painted->number("ripple_speed");
  for (KitSlider* slider : sliders) {
    slider->set_value(slider->share() < 0.5 ? slider->greatest_value() : slider->least_value());
  }
  EXPECT_NE(painted->number("ripple_speed"), before);
  EXPECT_EQ(lake->water()->number("lake_foam"), 0);
  frames(60);
  EXPECT_EQ(read_json_dict(user_files(), WaterTuningValues::SAVE)->size(), sliders.size());
  press("Скопировать");
  EXPECT_TRUE(device().clipboard().find("\"lake_foam\":0") != std::string::npos);
  press("Сбросить");
  EXPECT_EQ(painted->number("ripple_speed"), before);
  frames(60);
  EXPECT_FALSE(user_files().exists(WaterTuningValues::SAVE));
  press("Закрыть");
  EXPECT_FALSE(root().child("WaterTuner"));
}

TEST(WaterTuner, steps_suit_their_range) {
  constexpr std::pair<double, double> STEPS[] = {{1, 0.001}, {3, 0.01}, {50, 0.1}, {400, 1}};
  for (const auto& [range, step] : STEPS) {
    EXPECT_DOUBLE_EQ(IsoV2WaterTuner::step_of(range), step) << range;
  }
}

}  // namespace
}  // namespace kelbrin
