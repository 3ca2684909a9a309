// How tanks, stars and bots stand against each other, in whole fights between bots. Their seeds are
// fixed, but processors round differently and so play other fights: there are enough of them that
// chance has no say. `duel_fights` tells the shares exactly.
#include <algorithm>

#include "duel/bot_fight.h"
#include "duel_fixture.h"

namespace kelbrin {
namespace {

class BalanceTest : public DuelTest {
 protected:
  // Does the first side win this fight? They begin from both ends of the map in turn.
  bool wins(const BotSide& first, const BotSide& second, int n) {
    const bool swapped = n % 2;
    const BotFight fight =
        fight_bots(map, tables, {swapped ? second : first, swapped ? first : second}, 100 + n);
    EXPECT_GE(fight.winner, 0) << "no end: " << first.kind << " " << second.kind << " " << n;
    lengths.push_back(fight.seconds);
    return fight.winner == (swapped ? 1 : 0);
  }
  // Are more than this share of the fights won? Fights on until that is clear.
  static bool more_than(double share, const std::function<bool(int)>& wins) {
    constexpr int LEAST = 20, MOST = 2000;
    constexpr double CLEAR = 3;  // standard deviations
    double lead = 0;
    for (int n = 0; n < MOST; ++n) {
      lead += wins(n) - share;
      if (n >= LEAST && std::abs(lead) > CLEAR * std::sqrt(n * share * (1 - share)))
        return lead > 0;
    }
    return false;
  }
  std::vector<double> lengths;
};

TEST_F(BalanceTest, no_tank_is_best_or_worst) {
  constexpr int FIGHTS = 160;
  const int count = static_cast<int>(tables->tanks.size());
  for (const int star : {1, 5}) {
    std::vector<double> others(count);
    for (int row = 0; row < count; ++row) {
      for (int column = row + 1; column < count; ++column) {
        double share = 0;
        for (int n = 0; n < FIGHTS; ++n)
          share += wins({row, star}, {column, star}, n) * 100.0 / FIGHTS;
        others[row] += share / (count - 1);
        others[column] += (100 - share) / (count - 1);
      }
    }
    // Chance alone moves a share by seven points.
    for (int kind = 0; kind < count; ++kind)
      EXPECT_NEAR(others[kind], 50, 14) << tables->tanks[kind].id << " with " << star << " stars";
    if (star > 1) continue;
    std::ranges::sort(lengths);
    EXPECT_GE(lengths[lengths.size() / 2], 60);
    EXPECT_LE(lengths[lengths.size() / 2], 120);
  }
}

// Both find more stars on the way, so the lead has to count before the other has caught up.
TEST_F(BalanceTest, every_star_makes_a_tank_better) {
  for (int kind = 0; kind < static_cast<int>(tables->tanks.size()); ++kind) {
    for (int star = 1; star < DuelSim::STARS; ++star) {
      const auto better = [&](int n) { return wins({kind, star + 1}, {kind, star}, n); };
      EXPECT_TRUE(more_than(0.6, better))
          << tables->tanks[kind].id << " with " << star + 1 << " stars";
    }
  }
}

TEST_F(BalanceTest, better_bots_win_clearly_more_often) {
  constexpr double RATINGS[] = {0, 300, 600, 1000};
  const int count = static_cast<int>(tables->tanks.size());
  for (size_t i = 0; i + 1 < std::size(RATINGS); ++i) {
    const auto better = [&](int n) {
      const int kind = n / 2 % count;
      return wins({kind, 1, RATINGS[i + 1]}, {kind, 1, RATINGS[i]}, n);
    };
    EXPECT_TRUE(more_than(0.6, better)) << RATINGS[i + 1];
  }
}

}  // namespace
}  // namespace kelbrin
