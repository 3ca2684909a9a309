// How the tanks and the bots stand against each other: many whole fights between bots, shown as
// tables. KELBRIN_FIGHTS=200 fights more of them for each pair.
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "duel_fixture.h"

namespace kelbrin {
namespace {

constexpr double LONGEST = 400;  // seconds

struct Result {
  int winner = -1;
  double seconds = 0;
};

class BalanceTest : public DuelTest {
 protected:
  BalanceTest() {
    const char* wish = std::getenv("KELBRIN_FIGHTS");
    fights = wish ? std::max(2, std::atoi(wish)) : 64;
  }
  Result run(const std::string& first, const std::string& second, double rating_a, double rating_b,
             uint64_t seed) {
    DuelSim sim = fight(first, second, seed);
    DuelBot a(*tables, rating_a, 2 * seed + 1), b(*tables, rating_b, 2 * seed + 2);
    while (sim.winner < 0 && sim.time < LONGEST) {
      const DuelInput first_input = a.think(sim, 0, STEP), second_input = b.think(sim, 1, STEP);
      sim.step(STEP, {first_input, second_input});
    }
    return {sim.winner, sim.time};
  }
  int fights;
};

TEST_F(BalanceTest, NoTankIsBestOrWorst) {
  const auto& kinds = tables->tanks;
  const size_t count = kinds.size();
  // Share of fights that the row's tank wins, and how long the middle one takes.
  int endless = 0;
  std::vector<std::vector<double>> won(count, std::vector<double>(count)), length = won;
  for (size_t row = 0; row < count; ++row) {
    for (size_t column = row; column < count; ++column) {
      int wins = 0;
      std::vector<double> lengths;
      for (int i = 0; i < fights; ++i) {
        const bool swapped = i % 2;  // both sides of the map in turn
        const std::string &first = kinds[swapped ? column : row].id,
                          &second = kinds[swapped ? row : column].id;
        const Result result = run(first, second, -1, -1, 100 + i);
        endless += result.winner < 0;
        wins += result.winner == (swapped ? 1 : 0);
        lengths.push_back(result.seconds);
      }
      std::ranges::nth_element(lengths, lengths.begin() + fights / 2);
      won[row][column] = 100.0 * wins / fights;
      won[column][row] = 100 - won[row][column];
      length[row][column] = length[column][row] = lengths[fights / 2];
    }
  }

  EXPECT_EQ(endless, 0);

  std::printf("\nWins of the row's tank in %d fights (length of the middle one, s)\n%8s", fights,
              "");
  for (const DuelTank& kind : kinds) std::printf("%14s", kind.id.c_str());
  std::printf("%10s\n", "others");
  for (size_t row = 0; row < count; ++row) {
    double others = 0, best = 0, worst = 100;
    std::printf("%8s", kinds[row].id.c_str());
    for (size_t column = 0; column < count; ++column) {
      std::printf("%7.0f%% (%3.0f)", won[row][column], length[row][column]);
      if (row == column) continue;
      others += won[row][column] / static_cast<double>(count - 1);
      best = std::max(best, won[row][column]);
      worst = std::min(worst, won[row][column]);
    }
    std::printf("%9.0f%%\n", others);
    EXPECT_GE(length[row][row], 60) << kinds[row].id;
    EXPECT_LE(length[row][row], 180) << kinds[row].id;
    // With few fights chance alone moves a share by ten points.
    EXPECT_NEAR(others, 50, 12) << kinds[row].id;
    EXPECT_GE(best, 40) << kinds[row].id << " beats nobody";
    EXPECT_LE(worst, 60) << kinds[row].id << " loses to nobody";
  }
}

TEST_F(BalanceTest, BetterBotsWinClearlyMoreOften) {
  constexpr double RATINGS[] = {0, 300, 600, 1000};
  std::printf("\nWins of the better bot in %d fights\n", 2 * fights);
  for (size_t i = 0; i + 1 < std::size(RATINGS); ++i) {
    int won = 0;
    for (int n = 0; n < 2 * fights; ++n) {
      const std::string& kind = tables->tanks[n / 2 % tables->tanks.size()].id;
      const bool swapped = n % 2;
      const Result result = swapped ? run(kind, kind, RATINGS[i + 1], RATINGS[i], 500 + n)
                                    : run(kind, kind, RATINGS[i], RATINGS[i + 1], 500 + n);
      won += result.winner == (swapped ? 0 : 1);
    }
    std::printf("%5.0f against %4.0f: %3.0f%%\n", RATINGS[i + 1], RATINGS[i],
                100.0 * won / (2 * fights));
    EXPECT_GE(won * 100, 2 * fights * 65);
  }
}

}  // namespace
}  // namespace kelbrin
