// The look of the water: where its values live, how they reach the materials, and how they are
// kept.
#include "fields/water_look.h"

#include <filesystem>

#include <gtest/gtest.h>

#include "core/files.h"
#include "core/json.h"

namespace kelbrin {
namespace {

TEST(WaterLook, values_reach_the_water_that_is_shown) {
  IsoV2WaterLook& look = IsoV2WaterLook::current();
  EXPECT_EQ(IsoV2WaterLook::catalog().size(), 77u);
  for (const IsoV2WaterLook::Row& row : IsoV2WaterLook::catalog()) {
    // What the painted water offers to tune, its shader has.
    if (row.shader == "base") {
      EXPECT_NE(std::get<double>(look.default_of("base", row.parameter)), 0) << row.parameter;
    }
  }

  const MaterialRef water = Material::load("iso_v2/base_map/base_water");
  look.track(water, "base");
  {
    Owner painted;
    look.mark_v3(painted);
    look.set_value("shore", "reflect_strength", 0.25);
    EXPECT_FLOAT_EQ(water->number("reflect_shore"), 0.25f);
    EXPECT_EQ(look.changed_text(), R"({"base:reflect_shore":0.25})");
    look.set_value("shore", "deep_color", Color{0.2f, 0.4f, 0.6f});
    EXPECT_EQ(look.route("shore", "deep_color").first, "shore");
  }
  // Without the painted water the lakes are themselves again.
  EXPECT_EQ(look.route("shore", "reflect_strength").first, "shore");
  const MaterialRef later = Material::load("iso_v2/base_map/base_water");
  look.track(later, "base");
  EXPECT_FLOAT_EQ(later->number("reflect_shore"), 0.25f);

  EXPECT_FALSE(look.save_user());
  const auto kept = parse_json_dict(*user_files().read("water_look.json"));
  EXPECT_EQ(kept->list("shore:deep_color").size(), 4u);
  look.reset();
  EXPECT_FALSE(user_files().exists("water_look.json"));
  EXPECT_FLOAT_EQ(water->number("reflect_shore"), 0.5f);
  EXPECT_EQ(look.changed_text(), "{}");
}

}  // namespace
}  // namespace kelbrin
