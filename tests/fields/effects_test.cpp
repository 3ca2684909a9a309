// The small effects of the field: each is seen, lives as it should, and goes when it is done.

#include <gtest/gtest.h>

#include "core/files.h"
#include "engine/app.h"
#include "fields/base_fx.h"
#include "fields/field_signs.h"
#include "keep_picture.h"

namespace kelbrin {
namespace {

class Effects : public testing::Test {
 protected:
  static constexpr int SIDE = 200, MOMENTS = 8;

  void SetUp() override {
    app = App::open({.title = "effects", .width = 720, .height = 720, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
    app->background = Color::rgb(0x667E36);
  }
  void frames(int count) {
    while (count-- > 0) app->frame(1.0 / 60);
  }
  Pixels middle() const { return app->picture().crop(360 - SIDE / 2, 360 - SIDE / 2, SIDE, SIDE); }
  // Texels that are clearly not the same in two pictures.
  static int changed(const Pixels& a, const Pixels& b) {
    int count = 0;
    for (int y = 0; y < SIDE; ++y) {
      for (int x = 0; x < SIDE; ++x) {
        const Texel p = a.at(x, y), q = b.at(x, y);
        count += std::abs(p.r - q.r) + std::abs(p.g - q.g) + std::abs(p.b - q.b) > 24;
      }
    }
    return count;
  }

  std::unique_ptr<App> app;
};

TEST_F(Effects, are_seen_and_move) {
  struct Kind {
    const char *name, *color;
    bool moves;
  };
  const Kind kinds[] = {{"smoke", "", true},   {"steam", "", true}, {"dust", "", true},
                        {"flame", "", true},   {"spark", "", true}, {"spark", "amber", true},
                        {"glow", "", true},    {"lamp", "", false}, {"beacon", "", true},
                        {"glow", "blue", true}};
  frames(2);
  const Pixels empty = middle();
  Pixels sheet(SIDE * MOMENTS, SIDE * int(std::size(kinds)));
  int row = 0;
  for (const Kind& kind : kinds) {
    Element* effect = app->tree().root().add(BaseFx::make(kind.name, {360, 400}, kind.color));
    int seen = 0, moved = 0;
    Pixels before;
    // Looks often enough to meet every strike of a spark.
    for (int i = 0; i < 3 * MOMENTS; ++i) {
      frames(9);
      const Pixels now = middle();
      seen = std::max(seen, changed(now, empty));
      if (i > 0) moved = std::max(moved, changed(now, before));
      if (i % 3 == 0) sheet.copy(now, i / 3 * SIDE, row * SIDE);
      before = now;
    }
    EXPECT_GT(seen, 60) << kind.name << ' ' << kind.color;
    EXPECT_EQ(moved > 0, kind.moves) << kind.name << ' ' << kind.color;
    effect->free();
    frames(1);
    ++row;
  }
  EXPECT_FALSE(BaseFx::make("fog", {}));
  keep_picture(sheet, "effects");
}

TEST_F(Effects, signs_keep_their_size_and_take_themselves_away) {
  Element* field = app->tree().root().add<Element>();
  field->position({360, 360})->scale(0.5);
  Element* text = field->add<FloatText>("+120", nullptr, 0.5);
  field->add<LevelBurst>("Level 2", 0.5);
  EXPECT_EQ(text->scale(), Vec2(2, 2));
  frames(60);
  // 60 px of the screen a second, whatever the zoom.
  EXPECT_NEAR(text->position().y, -120, 1e-6);
  EXPECT_EQ(field->child_count(), 2u);
  frames(61);
  EXPECT_EQ(field->child_count(), 0u);
}

TEST_F(Effects, shaders_of_the_field_compile) {
  for (const char* name :
       {"base/building_rise", "iso_v2/base_map/base_water", "iso_v2/base_map/base_water_layers"}) {
    const ShaderRef shader = Shader::load(name);
    ASSERT_TRUE(shader) << name;
    EXPECT_TRUE(shader->compile()) << name;
  }
}

}  // namespace
}  // namespace kelbrin
