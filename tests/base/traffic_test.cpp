// Ways through the base, and vehicles that share them for hours.
#include "base/harvester.h"
#include "base/nav.h"
#include "base/tank_view.h"
#include "core/random.h"
#include "engine/headless.h"
#include "game/catalogue/buildings.h"
#include "terrain/views/scenery.h"

namespace kelbrin {
namespace {

// A field of open cells; '#' is closed.
IsoV2Nav drawn(const std::vector<std::string>& rows) {
  return {{int(rows[0].size()), int(rows.size())},
          [&rows](Cell cell) { return rows[size_t(cell.y)][size_t(cell.x)] != '#'; }};
}

TEST(Nav, vehicles_need_two_cells_and_drive_straight) {
  const std::vector<std::string> rows = {"........", "........", "####..##", "..##..#.",
                                         "..##..#.", "........", "........"};
  const IsoV2Nav nav = drawn(rows);
  EXPECT_FALSE(nav.seat_open({0, 1}));  // half of it would lie outside
  EXPECT_TRUE(nav.seat_open({5, 3}));
  EXPECT_FALSE(nav.fits({5.1, 3}));
  // One straight line where there is room, else round the corners.
  EXPECT_EQ(nav.route({1, 1}, {7, 1}), (std::vector<Vec2>{{7, 1}}));
  const std::vector<Vec2> way = nav.route({1, 1}, {1, 6});
  ASSERT_FALSE(way.empty());
  EXPECT_EQ(way.back(), Vec2(1, 6));
  Vec2 here{1, 1};
  for (const Vec2 point : way) {
    EXPECT_TRUE(nav.clear_line(here, point));
    here = point;
  }
  EXPECT_TRUE(nav.route({1, 1}, {2, 3}).empty());
  EXPECT_FALSE(nav.route({1, 1}, {2, 3}, true).empty());
  EXPECT_EQ(nav.nearest_open_point({2.9, 2.4}), std::optional(Vec2(3, 1)));
  EXPECT_FALSE(nav.nearest_open_point({-50, 3}));
}

TEST(Nav, ways_round_others_leave_no_trace) {
  const std::vector<std::string> rows(9, std::string(12, '.'));
  IsoV2Nav nav = drawn(rows);
  const Vec2 other{6, 4};
  const std::vector<Vec2> way = nav.route_avoiding({2, 4}, {10, 4}, std::span(&other, 1));
  ASSERT_GT(way.size(), 1u);
  Vec2 here{2, 4};
  for (const Vec2 point : way) {
    EXPECT_GT(segment_distance(other, here, point), 1.4);
    here = point;
  }
  EXPECT_EQ(nav.route({2, 4}, {10, 4}).size(), 1u);
}

// Do their bodies stand in each other? Corners may graze where they turn on the spot.
bool collide(const TrafficUnit& a, const TrafficUnit& b) {
  constexpr Vec2 HALF{0.75, 0.4};
  const TurnedRect own{a.traffic_at(), HALF, a.traffic_heading()};
  const TurnedRect other{b.traffic_at(), HALF, b.traffic_heading()};
  const auto corners = own.corners();
  for (size_t i = 0; i < corners.size(); ++i) {
    if (other.segment_distance(corners[i], corners[(i + 1) % 4]) <= 0) return true;
  }
  return false;
}

class Traffic : public Headless {
 protected:
  const Scenery base{IsoV2Terrain::painted()};
  std::shared_ptr<IsoV2Traffic> traffic = std::make_shared<IsoV2Traffic>(IsoV2Nav(base, {}));
};

TEST_F(Traffic, tank_leaves_a_plot_that_is_built_on) {
  traffic->ways().refresh_slots({{"hq"}});
  const Vec2 plot = base.terrain->layout.slot_rect("factory").real().centre();
  auto* tank = root.add<IsoV2TankView>(traffic, plot);
  EXPECT_TRUE(traffic->ways().fits(plot));
  traffic->ways().refresh_slots({{"hq", "factory"}});
  tank->nav_changed();
  frames(300);
  EXPECT_TRUE(traffic->ways().fits(tank->driver().position()));
  EXPECT_FALSE(tank->driver().moving());
  // Into a building means beside it; outside the map means nothing.
  EXPECT_TRUE(tank->tap(plot));
  EXPECT_FALSE(tank->tap({-1, -1}));
  EXPECT_TRUE(tank->driver().moving());
}

TEST_F(Traffic, sees_who_is_in_the_way) {
  constexpr Gait GAIT{1, 1, 1, 0.1};
  const IsoV2Driver own(traffic, GAIT, 1, {10, 10}, 0);
  struct Case {
    Vec2 at;
    bool blocks;
  };
  for (const Case& c : {Case{{12, 11}, true},
                        {{12.01, 10}, false},
                        {{10, 11}, false},
                        {{11, 11.1}, false},
                        {{9, 10}, false}}) {
    const IsoV2Driver other(traffic, GAIT, 2, c.at, 0);
    EXPECT_EQ(traffic->blocker(own, {10, 10}, {20, 10}) != nullptr, c.blocks) << c.at.x;
  }
  EXPECT_EQ(traffic->units().size(), 1u);
}

// Four trucks and a tank that is sent about, often right into their way. Where it is sent is
// chance: only several runs together tell how the vehicles get on.
TEST_F(Traffic, nobody_stands_for_ever_or_drives_through_anything) {
  constexpr double STEP = 1.0 / 20, TIME = 1800;
  constexpr int RUNS = 8;
  double colliding = 0, longest = 0;
  int trips = 0;
  for (int run = 1; run <= RUNS; ++run) {
    root.clear();
    traffic = std::make_shared<IsoV2Traffic>(IsoV2Nav(base, {}));
    std::vector<BaseHarvester*> trucks;
    for (const char* home : {"refinery_1", "steel_1", "hospital", "tesla_2"}) {
      trucks.push_back(root.add<BaseHarvester>(traffic, home, int(trucks.size())));
      trucks.back()->unloaded.connect(root, [&trips] { ++trips; });
    }
    auto* tank = root.add<IsoV2TankView>(traffic, IsoV2CellMap::base().tank_start());

    std::vector<double> still(trucks.size());
    std::vector<Vec2> last(trucks.size());
    double next_order = 0;
    Random random{uint64_t(run)};
    for (double time = 0; time < TIME; time += STEP) {
      if (time >= next_order) {
        next_order = time + random.between(1, 40);
        const Vec2 places[] = {BaseHarvester::dock_of(traffic->ways(), "refinery_1"),
                               base.terrain->layout.ore()[0].centre,
                               trucks[0]->driver().traffic_next(),
                               {random.between(5, 65), random.between(5, 65)}};
        tank->tap(places[random.below(4)]);
      }
      frame(STEP);
      const auto units = traffic->units();
      for (size_t i = 0; i < units.size(); ++i) {
        const Vec2 at = units[i]->traffic_at();
        ASSERT_TRUE(traffic->ways().is_open(Cell::of(at))) << at.x << ", " << at.y;
        for (size_t j = 0; j < i; ++j) colliding += collide(*units[i], *units[j]) ? STEP : 0;
      }
      for (size_t i = 0; i < trucks.size(); ++i) {
        const Vec2 at = trucks[i]->driver().position();
        still[i] = trucks[i]->driver().moving() && at == last[i] ? still[i] + STEP : 0;
        last[i] = at;
        longest = std::max(longest, still[i]);
      }
    }
  }
  EXPECT_LT(colliding, RUNS * TIME / 120);  // about half of it is usual
  EXPECT_LT(longest, 45);
  EXPECT_GT(trips, 800);
}

}  // namespace
}  // namespace kelbrin
