// The generated base with pictures, without a display.
#include <filesystem>

#include <gtest/gtest.h>

#include "base/editor_preview.h"
#include "base/iso_warmup.h"
#include "base/iso_world.h"
#include "core/files.h"
#include "core/messages.h"
#include "core/projection.h"
#include "engine/app.h"
#include "game/catalogue/buildings.h"
#include "game/commands.h"
#include "keep_picture.h"
#include "kit/services.h"
#include "shell/client.h"
#include "terrain/cube_look.h"
#include "terrain/maps.h"

namespace kelbrin {
namespace {

class World : public testing::Test {
 protected:
  void open(int width, int height, const View<>& state = GameCommands::new_state(),
            TerrainRef terrain = nullptr) {
    app = App::open({.title = "world", .width = width, .height = height, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
    messages().load_packaged();
    ASSERT_TRUE(start_kit(app->tree()));
    Client* client = app->tree().root().add<Client>(
        CommandLine({"--save=" + user_files().full_path("save.json")}));
    client->game.load_state(state);
    if (!terrain) return add_field();
    field = app->tree().root().add<IsoWorld>(
        IsoWorld::PLAYED, IsoV2Warmup::Ready{std::make_shared<Scenery>(std::move(terrain))});
  }
  void add_field() {
    IsoV2Warmup warmup;
    warmup.start();
    field = app->tree().root().add<IsoWorld>(IsoWorld::PLAYED, warmup.take());
  }
  void look_at(Vec2 point, double zoom) {
    const Vec2 at = IsoV2Math::project(point);
    field->restore_state({{"camera", List{at.x, at.y}}, {"zoom", zoom}});
  }
  void frames(int count) {
    while (count-- > 0) app->frame(0.1);
  }
  void save(const std::string& name) { keep_picture(app->picture(), name); }

  std::unique_ptr<App> app;
  IsoWorld* field = nullptr;
};

Dict grown() {
  Dict state = GameCommands::new_state();
  Dict slots;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    slots.set(slot.id, Dict{{"level", 22}, {"since", state.num("clock") - 9000}});
  }
  state.set("slots", slots);
  return state;
}

TEST_F(World, pictures_from_near_and_far) {
  struct Shot {
    const char* name;
    int width, height;
    Vec2 at;
    double zoom;
  };
  for (const Shot& shot : {Shot{"world_rest", 1080, 1920, {72, 66}, 0.8},
                           Shot{"world_near", 1920, 1080, {86.8, 66.6}, 1.4},
                           Shot{"world_far", 1920, 1080, {79.3, 63.7}, 0.5}}) {
    open(240, 240, grown());
    frames(8);  // until the lake has its mirror
    app->resize(shot.width, shot.height);
    look_at(shot.at, shot.zoom);
    frames(2);
    save(shot.name);
    app = nullptr;
  }
}

// The first time everything is made and kept; then it is read; a damaged file is made anew.
TEST_F(World, looks_the_same_from_the_cache) {
  const std::string folder = user_files().root() + "/" + std::string(IsoV2BakeCache::LOCAL);
  const auto picture = [this] {
    open(480, 480);
    look_at({86, 92}, 0.8);
    frames(10);
    EXPECT_FALSE(field->scenery()->lake().baking);
    const Pixels seen = app->picture();
    app = nullptr;
    return seen;
  };
  const Pixels made = picture();
  EXPECT_GE(std::distance(std::filesystem::directory_iterator(folder), {}), 4);
  const auto same = [&made](const Pixels& other) {
    int different = 0;
    for (int y = 0; y < made.height(); ++y) {
      for (int x = 0; x < made.width(); ++x) {
        different += std::abs(made.at(x, y).g - other.at(x, y).g) > 8;
      }
    }
    return different < made.width();
  };
  EXPECT_TRUE(same(picture()));
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    std::filesystem::resize_file(entry.path(), entry.file_size() / 2);
  }
  EXPECT_TRUE(same(picture()));
}

// Draws what the ground answers: cells at their height, blue for water, red where nobody may drive,
// yellow for roads; and cliffs with their rims and feet.
class Answers : public Element {
 public:
  explicit Answers(const IsoWorld& field) : field_(field) {}

 protected:
  void on_draw(Canvas& canvas) override {
    const IsoV2Terrain& terrain = *field_.scenery()->terrain;
    constexpr Color WATER{0.1f, 0.3f, 1, 0.45f}, CLOSED{1, 0.1f, 0.1f, 0.4f},
        ROAD{1, 0.9f, 0.2f, 0.45f}, OPEN{1, 1, 1, 0.16f}, RIM{1, 1, 0, 1}, FOOT{1, 0.5f, 0, 1};
    IsoV2Cubes::Mesh2D mesh;
    for (int y = 0; y < IsoV2Terrain::SIZE.y; ++y) {
      for (int x = 0; x < IsoV2Terrain::SIZE.x; ++x) {
        const Cell cell{x, y};
        const Vec2 middle = cell.centre();
        if (hidden(terrain, middle)) continue;
        std::array<Vec3, 4> corners;
        for (size_t k = 0; k < 4; ++k) {
          const Vec2 corner = middle + (PlateauCases::CORNER_AT[k] - Vec2{1, 1}) * 0.42;
          corners[k] = {corner.x, corner.y, terrain.height_at(corner)};
        }
        const bool wet = terrain.in_water(middle) && !terrain.bridge.on(cell);
        mesh.face(corners, wet                                              ? WATER
                           : !field_.units()->driver().ways().is_open(cell) ? CLOSED
                           : terrain.layout.road_distance(middle) < 0       ? ROAD
                                                                            : OPEN);
      }
    }
    for (const IsoV2PlateauTier& tier : terrain.plateau.tiers()) {
      for (const CliffSegment& cliff : tier.cliff_segments()) {
        const auto line = [&](double ha, double hb, const Color& color) {
          mesh.line({cliff.a.x, cliff.a.y, ha}, {cliff.b.x, cliff.b.y, hb}, 3, color);
        };
        line(tier.top(), tier.top(), RIM);
        line(tier.top() - cliff.ha, tier.top() - cliff.hb, FOOT);
      }
    }
    mesh.draw(canvas);
  }

 public:
  static bool hidden(const IsoV2Terrain& terrain, Vec2 point) {
    const double height = terrain.height_at(point);
    return terrain.plateau.hides_level(IsoV2Math::project(point, height), height) > 0;
  }

 private:
  const IsoWorld& field_;
};

// Water is blue, land is not, tops are green and cliffs are grey, wherever the ground says so.
// Signs and things that stand there hide some of it.
TEST_F(World, shows_what_the_ground_answers) {
  open(1920, 1080);
  look_at({79.3, 63.7}, 0.5);
  frames(10);
  const Pixels seen = app->picture();
  const IsoV2Terrain& terrain = *field->scenery()->terrain;
  struct Count {
    int right = 0, all = 0;
    double share() const { return double(right) / std::max(all, 1); }
  };
  Count water, land, tops, cliffs;
  const auto look = [&](Count& count, Vec2 point, double height, auto is_right) {
    const Vec2 at = field->to_view(IsoV2Math::project(point, height));
    const Vec2 px = at * app->tree().pixels();
    if (!Rect{0, 0, double(seen.width()), double(seen.height())}.contains(px)) return;
    ++count.all;
    count.right += is_right(seen.at(int(px.x), int(px.y)));
  };
  const auto blue = [](Texel texel) { return texel.b > texel.r + 20; };
  const auto green = [](Texel texel) { return texel.g > texel.b + 20; };
  const auto grey = [](Texel texel) {
    return std::max({texel.r, texel.g, texel.b}) - std::min({texel.r, texel.g, texel.b}) < 40;
  };
  for (int y = 0; y < IsoV2Terrain::SIZE.y; ++y) {
    for (int x = 0; x < IsoV2Terrain::SIZE.x; ++x) {
      const Vec2 point = Cell{x, y}.centre();
      const double depth = terrain.water.water_depth(point), height = terrain.height_at(point);
      if (Answers::hidden(terrain, point) || terrain.bridge.on({x, y})) continue;
      if (depth > 1) look(water, point, height, blue);
      if (depth < -1.5) look(land, point, height, [&](Texel texel) { return !blue(texel); });
      if (depth < -1.5 && terrain.plateau.distance(point) < -1) look(tops, point, height, green);
    }
  }
  for (const IsoV2PlateauTier& tier : terrain.plateau.tiers()) {
    for (const TierTile& tile : tier.tiles()) {
      const Vec2 normal = PlateauCases::case_normal(tile.kind);
      const bool face =
          tile.part == TierTile::Part::FULL && (normal == Vec2{0, 1} || normal == Vec2{1, 0});
      if (face && !tier.falls_at(tile.tile)) {
        look(cliffs, tile.origin + Vec2{1, 1} + normal * 0.4, tier.base() + 1.2, grey);
      }
    }
  }
  EXPECT_GT(water.all, 150);
  EXPECT_GT(cliffs.all, 15);
  EXPECT_GT(water.share(), 0.9);
  EXPECT_GT(land.share(), 0.93);
  EXPECT_GT(tops.share(), 0.8);
  EXPECT_GT(cliffs.share(), 0.85);
  field->add<Answers>(*field);
  frames(1);
  save("world_answers");
}

TEST_F(World, taps_find_the_ground_that_is_seen) {
  open(480, 480);
  int tops = 0, faces = 0;
  const IsoV2Terrain& terrain = *field->scenery()->terrain;
  for (const IsoV2PlateauTier& tier : terrain.plateau.tiers()) {
    for (const TierTile& tile : tier.tiles()) {
      const Vec2 middle = tile.origin + Vec2{1, 1}, normal = PlateauCases::case_normal(tile.kind);
      if (tile.top.size() == 4 && tile.kind == 15) {
        const Vec2 found = field->surface_at(IsoV2Math::project(middle, tier.top()));
        const bool seen = found.distance(middle) < 0.1,
                   behind = found.x < 0 || terrain.plateau.height(found) > tier.top();
        EXPECT_TRUE(seen || behind) << middle.x << " " << middle.y;
        tops += seen;
      } else if (tile.part == TierTile::Part::FULL && normal == Vec2{0, 1}) {
        const Vec2 rock = IsoV2Math::project(middle, tier.base() + 1.5);
        faces += field->surface_at(rock).x < 0;
      }
    }
  }
  EXPECT_GT(tops, 50);
  EXPECT_GT(faces, 10);
  EXPECT_LT(field->surface_at({99999, 0}).x, 0);
}

TEST_F(World, rests_while_nothing_changes) {
  open(480, 480);
  look_at({86, 92}, 1);
  frames(12);
  const size_t layers = field->child_count();
  for (int i = 0; i < 5; ++i) {
    field->camera().pan_by({10, 3});
    frames(1);
    EXPECT_EQ(app->tree().counts().recorded, 0u);
  }
  field->show(field->scenery());
  frames(1);
  EXPECT_EQ(field->child_count(), layers);
}

TEST_F(World, another_look_of_the_land_keeps_its_streams) {
  open(480, 480);
  frames(2);
  const auto stream = [this] { return field->at("Plateau/ShoreTop"); };
  ASSERT_TRUE(stream());
  field->show(std::make_shared<Scenery>(field->scenery()->terrain));
  frames(2);
  EXPECT_TRUE(stream());
}

// Other fields need the room on the graphics card.
TEST_F(World, gives_back_what_it_took) {
  open(480, 480);
  const auto most = [&] {
    frames(12);
    const size_t bytes = Texture::bytes_on_card();
    field->free();
    frames(2);
    return bytes;
  };
  const size_t taken = most();
  size_t rest = Texture::bytes_on_card();
  // The engine keeps small pictures for a while.
  EXPECT_LT(rest, taken - 20'000'000);
  // Some of them may still have been on their way, but what is lost grows with every field.
  bool grows = true;
  for (int round = 0; round < 8 && grows; ++round) {
    add_field();
    most();
    const size_t before = std::exchange(rest, Texture::bytes_on_card());
    grows = rest > before + 1'000'000;
  }
  EXPECT_FALSE(grows) << rest;
}

TEST_F(World, shows_any_map) {
  const auto full = [](char letter, Cell origin, size_t side) {
    return layer(origin, std::vector<std::string>(side, std::string(side, letter)));
  };
  const View<> maps[] = {{},
                         {{"plateau", full('X', {0, 0}, 80)},
                          {"plateau2", full('n', {0, 0}, 80)},
                          {"water", full('W', {-1024, -1024}, 256)},
                          {"falls", full('F', {0, 0}, 80)},
                          {"bridge", full('B', {-7, 3}, 300)}},
                         {{"water", full('W', {40, 40}, 20)},
                          {"bridge", layer({40, 40}, {"B.B.B", "", ".BBBB"})},
                          {"plateau", layer({41, 39}, {"XsX", "nXe", "?X#"})},
                          {"falls", layer({41, 39}, {"FFF", "F"})},
                          {"trees", List{List{1e300, -4, "tree_pine_0"}, 5, List{}}},
                          {"rocks", List{List{3, 3, -77}, "x"}},
                          {"shore", List{List{60, 60, "nothing", 7}}}}};
  for (const View<>& map : maps) {
    open(200, 200, GameCommands::new_state(), ground_of(map));
    look_at({60, 60}, 0.6);
    frames(8);
    field->show(field->scenery());
    frames(2);
    EXPECT_FALSE(field->scenery()->lake().baking);
    app = nullptr;
  }
}

TEST_F(World, map_authors_see_it_without_a_game) {
  const std::string path = std::string(TEST_PICTURES) + "/map_preview.png";
  std::filesystem::remove(path);
  // A relative name counts from where the program was started.
  EXPECT_EQ(BaseEditorPreview::save_picture(std::filesystem::relative(path).string()), 0);
  EXPECT_TRUE(std::filesystem::exists(path));
}

}  // namespace
}  // namespace kelbrin
