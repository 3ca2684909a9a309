// How tanks, stars and bots stand against each other, in a few whole fights between bots. Their
// seeds are fixed, so the shares move only when something changes; `duel_fights` fights enough to
// tell by how much.
#include <algorithm>

#include "duel/bot_fight.h"
#include "duel_fixture.h"

namespace kelbrin {
namespace {

class BalanceTest : public DuelTest {
 protected:
  // Share of fights that the first side wins, from both ends of the map in turn.
  double wins(const BotSide& first, const BotSide& second, int fights) {
    int won = 0;
    for (int n = 0; n < fights; ++n) {
      const bool swapped = n % 2;
      const BotFight fight =
          fight_bots(map, tables, {swapped ? second : first, swapped ? first : second}, 100 + n);
      EXPECT_GE(fight.winner, 0) << "no end: " << first.kind << " " << second.kind << " " << n;
      won += fight.winner == (swapped ? 1 : 0);
      lengths.push_back(fight.seconds);
    }
    return 100.0 * won / fights;
  }
  std::vector<double> lengths;
};

TEST_F(BalanceTest, no_tank_is_best_or_worst) {
  const int count = static_cast<int>(tables->tanks.size());
  for (const int star : {1, 5}) {
    std::vector<double> others(count);
    for (int row = 0; row < count; ++row) {
      for (int column = row + 1; column < count; ++column) {
        const double share = wins({row, star}, {column, star}, 40);
        others[row] += share / (count - 1);
        others[column] += (100 - share) / (count - 1);
      }
    }
    // Chance alone moves a share by ten points.
    for (int kind = 0; kind < count; ++kind)
      EXPECT_NEAR(others[kind], 50, 14) << tables->tanks[kind].id << " with " << star << " stars";
    if (star > 1) continue;
    std::ranges::sort(lengths);
    EXPECT_GE(lengths[lengths.size() / 2], 60);
    EXPECT_LE(lengths[lengths.size() / 2], 120);
  }
}

// Both find more stars on the way, so the lead has to count before the other has caught up. The
// true shares are above 70; chance alone moves these by six points.
TEST_F(BalanceTest, every_star_makes_a_tank_better) {
  for (int kind = 0; kind < static_cast<int>(tables->tanks.size()); ++kind) {
    for (int star = 1; star < DuelSim::STARS; ++star)
      EXPECT_GE(wins({kind, star + 1}, {kind, star}, 60), 60)
          << tables->tanks[kind].id << " with " << star + 1 << " stars";
  }
}

TEST_F(BalanceTest, better_bots_win_clearly_more_often) {
  constexpr double RATINGS[] = {0, 300, 600, 1000};
  const int count = static_cast<int>(tables->tanks.size());
  for (size_t i = 0; i + 1 < std::size(RATINGS); ++i) {
    double share = 0;
    for (int kind = 0; kind < count; ++kind)
      share += wins({kind, 1, RATINGS[i + 1]}, {kind, 1, RATINGS[i]}, 16) / count;
    EXPECT_GE(share, 60) << RATINGS[i + 1];
  }
}

}  // namespace
}  // namespace kelbrin
