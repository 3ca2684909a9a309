// The battlefield: what it is made of, and how it looks.
#include "battle/world3d_ground.h"
#include "battle/world3d_shore.h"
#include "battle_screen.h"
#include "core/projection.h"
#include "duel/world3d_layer.h"
#include "game/lang.h"

namespace kelbrin {
namespace {

// A square lake with neither land nor plateaus, so a test adds just what it wants to see the
// effect of. Each call makes a new map, and changes in one test do not reach another.
std::shared_ptr<DuelMap> small_map() {
  auto map = std::make_shared<DuelMap>();
  map->size = 40;
  map->margin = 4;
  map->level = 2;
  map->lake = Rect{0, 0, 40, 40};
  return map;
}

TEST(Shore, corners_are_rounded_and_leave_room_for_plateaus) {
  const auto map = small_map();
  const auto lake_only = World3dShore::fillets(*map);
  ASSERT_EQ(lake_only.size(), 4u);
  for (const auto& fillet : lake_only) {
    EXPECT_FALSE(fillet.water);
    EXPECT_EQ(fillet.radius, World3dShore::BAY);
    EXPECT_EQ(World3dShore::ring(fillet).size(), 11u);
  }
  // The plateau leaves one cell of ground at its north corner.
  map->land = {{10, 10, 20, 20}};
  // The top starts at 11, one cell in from the land's 10, which holds the radius of that corner
  // down to 1 while the other three get 2.
  map->tops = {{11, 11, 20, 20}};
  std::vector<double> radii;
  for (const auto& fillet : World3dShore::fillets(*map)) {
    // The lake alone gave only fillets without water, so this flag picks out those that the land
    // brought. Their order counts too, as whole vectors are compared.
    if (fillet.water) radii.push_back(fillet.radius);
  }
  EXPECT_EQ(radii, (std::vector<double>{1, 2, 2, 2}));
}

TEST(Shore, depth_grows_from_the_shore) {
  const auto map = small_map();
  // At 2 px a cell the 40 cells give 80 px. Depth rises over 32 px and is scaled to a byte: 255 *
  // 0.5 / 32 is 3.98, stored as 4, and 255 * 31.5 / 32 gives 251.
  const auto depths = World3dShore::depth_image(*map, 2, 16);
  ASSERT_EQ(depths.width, 80);
  const auto at = [&](int x, int y) { return int(depths.bytes[size_t(y) * 80 + x]); };
  EXPECT_EQ(at(0, 40), 4);  // half a px of 32
  EXPECT_EQ(at(0, 0), 0) << "the bay's corner is land";
  EXPECT_EQ(at(40, 40), 251);  // half a px less than the greatest depth
  // A square lake is its own mirror image across the diagonal, so swapping x and y must change
  // nothing.
  EXPECT_EQ(at(9, 40), at(40, 9));
}

TEST_F(Battle, what_is_not_built_leaves_no_hole_in_the_ground) {
  open(180, 80);
  const DuelMap& map = duel->field().map();
  std::vector<Vec2> plateaus, bridges;  // where they are seen
  for (const Rect& top : map.tops) {
    plateaus.push_back(IsoV2Math::project(top.centre(), map.level));
  }
  for (const PlacedObject& row : map.placed) {
    const AtlasFrame* frame = World3dLayer::atlas().find(row.id);
    if (!frame || !frame->surface) continue;
    // The frame's width and height serve as cells here, so half of them added to the object's cell
    // gives the middle of the bridge.
    const Vec2 size{double(frame->width()), double(frame->height())};
    bridges.push_back(IsoV2Math::project(Vec2{double(row.x), double(row.y)} + size / 2, map.level));
  }
  // With no places to look at, the counts of holes below would be 0 and prove nothing.
  ASSERT_FALSE(plateaus.empty() || bridges.empty());
  const auto holes = [&map](const std::vector<Vec2>& places, GroundStage stage) {
    const auto parts = ground_parts(map, World3dLayer::atlas(), {1, 1}, stage);
    // Indices come in threes, one triangle each. Vertices are compared with the places as they
    // are, which is why the places were projected first.
    const auto covers = [](const Triangles& mesh, Vec2 place) {
      for (size_t i = 0; i < mesh.indices.size(); i += 3) {
        std::vector<Vec2> corners;
        for (size_t k = i; k < i + 3; ++k) {
          const Vertex& vertex = mesh.vertices[mesh.indices[k]];
          corners.emplace_back(vertex.x, vertex.y);
        }
        if (point_in_polygon(place, corners)) return true;
      }
      return false;
    };
    // A place is a hole when no triangle of any part covers it; a single part that does is enough.
    return std::ranges::count_if(places, [&](Vec2 place) {
      return std::ranges::none_of(parts,
                                  [&](const GroundPart& part) { return covers(part.mesh, place); });
    });
  };
  EXPECT_EQ(holes(plateaus, GroundStage::SHORES), 0);
  EXPECT_EQ(holes(bridges, GroundStage::SHORES), 0);
  EXPECT_EQ(holes(bridges, GroundStage::PLATEAUS), 0);
}

TEST_F(Battle, a_demo_fight_is_driven_and_looked_at) {
  open(1560, 720, {"--duel-at=29,27.6", "--duel-foe-at=21.8,28", "--duel-foe-tank=flame"});
  play(0.03);
  save("duel_wide");
  double screens = 0;
  // Layers painted over each other add up, so the sum is the painted area in whole screens and may
  // well exceed 1.
  for (const auto& call : app->screen().renderer().painted()) screens += call.screens;
  EXPECT_LT(screens, 2.4) << "phones grow hot: something paints what nobody sees";
  app->resize(390, 180);  // the rest is not looked at
  const Vec2 start = duel->own().pos;
  ASSERT_TRUE(duel->controls());
  duel->controls()->probe_drive({0, -1});
  play(1);
  EXPECT_GT(duel->own().pos.distance(start), 1);
  // The own tank stays in sight, below the middle.
  const DuelTankView* own = duel->field().units().children()[0]->as<DuelTankView>();
  // View units do not shrink with the window: at 390 by 180 the view still counts as 1560 by 720.
  // So 780 is the middle across, and 400 to 660 lies below the middle height of 360.
  const Vec2 seen = own->to_view(own->foot());
  EXPECT_NEAR(seen.x, 780, 120);
  EXPECT_GT(seen.y, 400);
  EXPECT_LT(seen.y, 660);
}

TEST_F(Battle, a_shot_asked_for_a_moment_too_early_waits_for_the_gun) {
  open(180, 80);
  // A reference, so each check below reads the simulation's present count.
  const int64_t& shots = duel->sim().stats[0].shots;
  duel->ask_shot();
  pass(0.05);
  EXPECT_EQ(shots, 1);
  // This request must lapse during the reload and not be kept. The count stays at 1 until a new
  // request is made close to the end of the reload.
  duel->ask_shot();  // much too early
  while (duel->own().reload > 0.2) pass(0.01);
  EXPECT_EQ(shots, 1);
  duel->ask_shot();
  // About 0.2 s of reload are left. 0.1 s is too short for them, while 0.25 s in all lets the
  // waiting request fire. It is used up by that, so the next reload ends without a shot.
  pass(0.1);
  EXPECT_EQ(shots, 1);
  pass(0.15);
  EXPECT_EQ(shots, 2);
  while (duel->own().reload > 0) pass(0.01);
  pass(0.1);
  EXPECT_EQ(shots, 2);
}

TEST_F(Battle, buildings_show_their_damage) {
  open(1560, 720, {"--duel-at=29,27.6"});
  World3dField& field = duel->field();
  int houses = 0;
  for (size_t n = 0; n < field.map().placed.size(); ++n) {
    const Sprite* sprite = field.sprite(int(n));
    if (!sprite) continue;
    ++houses;
    EXPECT_TRUE(sprite->visible()) << field.map().placed[n].id;
    duel->sim().set_stage(int(n), 1);
  }
  EXPECT_GT(houses, 10);
  play(0.03);
  save("duel_damaged");
  for (size_t n = 0; n < field.map().placed.size(); ++n) duel->sim().set_stage(int(n), 2);
  play(0.03);
  save("duel_ruins");
  int ruins = 0;
  for (size_t n = 0; n < field.map().placed.size(); ++n) {
    const Sprite* sprite = field.sprite(int(n));
    // At stage 2 a building's sprite hangs below another parent, so the sprite is asked for again
    // after the frames have run.
    ruins += sprite && sprite->parent()->is_named("Ruins");
  }
  EXPECT_GT(ruins, 10) << "tanks drive over what is left";
}

// One moment of a fight with everything in it.
TEST_F(Battle, the_thick_of_a_fight) {
  open(390, 180, {"--duel-at=29,27.6", "--duel-foe-at=21.8,28", "--duel-foe-tank=flame"});
  DuelFx& fx = duel->fx();
  const DuelTables& tables = duel->sim().tables();
  const int heavy = tables.tank_index("heavy"), fire = tables.element_slot("fire");
  fx.burn.paint({25.6, 30.4}, {26.9, 30.2}, 0.7, fire, 2, 0);
  fx.burn.paint({32.4, 25.2}, {34.0, 24.6}, 0.9, fire, 2, 0);
  fx.crater({35, 28.5}, 2.2);
  duel->sim().set_stage(10, 1);
  duel->sim().set_stage(26, 2);
  duel->sim().burning = {10};
  duel->sim().buildings[10].fire_end = 60;
  DuelTankState& foe = duel->sim().tanks[1];
  foe.burn = 5;
  // The vector from the foe to the own tank gives the angle at which the foe's gun points at the
  // player.
  foe.turret = (duel->own().pos - foe.pos).angle();
  play(0.5);
  EXPECT_GT(fx.jets.balls(), 5u);
  EXPECT_GT(fx.burn.flames(), 1u);
  EXPECT_EQ(fx.marks().craters(), 2u) << "one of them is left by a ruin";
  duel->field().collapse(27);
  duel->sim().set_stage(27, 2);
  fx.burst("hit", {15.6, 24.8}, 2, heavy);
  // The bursts are set off at intervals so that the picture shows them at different ages: the
  // first is about 0.28 s old by then, those after the second wait about 0.13 s.
  play(0.15);
  fx.burst("hit", {20.2, 26.2}, 2, heavy);
  fx.burst("frag", {36, 24}, 4, heavy);
  fx.dust({38, 30}, 3, "wood", true);
  fx.beams.take({0, {30, 27}, {40, 22}, tables.weapon_id(tables.tank_index("laser"), 4), 0}, false);
  play(0.1);
  // The fight ran in a small window because drawing is slow; only the last frames are drawn at
  // full size.
  app->resize(1560, 720);
  play(0.03);
  save("duel_fight");
}

TEST_F(Battle, developers_see_cells_hulls_and_ways_of_shots) {
  open(1560, 720,
       {"--duel-at=29,27.6", "--duel-foe-at=23,28.6", "--duel-tank=laser", "--duel-grid",
        "--duel-lines", "--duel-ping=42,168"});
  pass(0.4);
  // A picture needs a drawn frame, and pass() draws none. As 0.01 s is less than one frame, play()
  // runs exactly one.
  play(0.01);
  save("duel_dev_aids");
}

TEST_F(Battle, the_end_is_told_with_numbers) {
  open(180, 390);
  for (const std::string language : {"ru", "en"}) {
    lang().set_locale(language);
    show({"--duel-tank=heavy", "--duel-effect=burn,boost"});
    // show() has freed the previous screen, so the simulation must be fetched anew for each
    // language.
    DuelSim& sim = duel->sim();
    sim.stats[0] = {
        .shots = 14, .shells = 17, .hits = 11, .dmg = 100, .taken = 58, .picked = {3, 0, 1, 0}};
    sim.stats[0].by[0] = {6, 6, 4, 24};
    sim.stats[1] = {.shots = 11, .shells = 11, .hits = 5, .dmg = 58, .taken = 100};
    sim.stats[1].by[0] = {7, 7, 3, 18};
    pass(0.3);
    app->resize(720, 1560);
    play(0.01);
    save("duel_upright_" + language);
    sim.tanks[1].hp = 0;
    sim.winner = 0;
    // At tenfold speed 0.3 s are 3 s of the fight, when the panel is still hidden, and 0.6 s more
    // make 9 s, when it must be there. The scale goes back to 1 before anything else is timed.
    app->tree().time_scale(10);
    pass(0.3);
    EXPECT_TRUE(duel->over());
    EXPECT_FALSE(duel->hud().end()->visible()) << "first one looks at the burning tank";
    pass(0.6);
    app->tree().time_scale(1);
    EXPECT_TRUE(duel->hud().end()->visible());
    play(0.01);
    save("duel_end_" + language);
    app->resize(1560, 720);
    play(0.01);
    save("duel_end_wide_" + language);
    // The shorter side is 720 in each of these, so a view unit equals a pixel and the window's
    // size can serve as the bounds for the panel.
    for (const Vec2 view : {Vec2{720, 720}, {720, 960}, {960, 720}, {1280, 720}}) {
      app->resize(int(view.x), int(view.y));
      pass(0.05);
      const DuelEndPanel& end = *duel->hud().end();
      const Rect screen = Rect::between({}, view);
      EXPECT_TRUE(screen.encloses(end.all_below<Panel>()[0]->view_rect())) << view.x;
    }
  }
}

}  // namespace
}  // namespace kelbrin
