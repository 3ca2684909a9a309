// How the tanks stand against each other: many whole fights between bots, as tables. Run it after
// changing a weapon, a tank or the map.
//
//   duel_fights [--fights=100] [--threads=3] [--stars=135] [--ratings] [--changes=FILE]
//
// The file holds a change set as `duel_balance.h` describes it, to try numbers before they are
// written into the modules.
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <thread>

#include "core/command_line.h"
#include "core/files.h"
#include "core/json.h"
#include "core/log.h"
#include "core/text.h"
#include "duel/bot_fight.h"
#include "duel/duel_balance.h"
#include "duel/duel_sim.h"

using namespace kelbrin;

namespace {

constexpr KnownSwitch SWITCHES[] = {
    {"fights", "--fights=100      of each pair"},
    {"threads", "--threads=3"},
    {"stars", "--stars=135       only these, and only pairs"},
    {"ratings", "--ratings         also how much better good bots are"},
    {"changes", "--changes=FILE    with these numbers"},
};
constexpr double LONGEST = 400;  // seconds

struct Tally {
  int fights = 0, won = 0, endless = 0;  // won by the first side
  std::vector<double> lengths;
  double share() const { return 100.0 * won / std::max(fights, 1); }
  double middle() {
    std::ranges::sort(lengths);
    return lengths.empty() ? 0 : lengths[lengths.size() / 2];
  }
};

struct Arena {
  std::shared_ptr<const DuelMap> map = DuelMap::named(DuelMap::DEFAULT);
  std::shared_ptr<const DuelTables> tables = DuelBalance::tables();
  int fights = 100, threads = 3;

  // Every other fight changes the ends of the map.
  Tally run(const BotSide& first, const BotSide& second) const {
    std::vector<int> winners(fights);
    std::vector<double> lengths(fights);
    std::atomic<int> next = 0;
    const auto work = [&] {
      for (int n = next++; n < fights; n = next++) {
        const bool swapped = n % 2;
        const BotFight fight = fight_bots(
            map, tables, {swapped ? second : first, swapped ? first : second}, 100 + n, LONGEST);
        winners[n] = fight.winner < 0 ? -1 : fight.winner ^ swapped;
        lengths[n] = fight.seconds;
      }
    };
    std::vector<std::jthread> pool;
    for (int i = 0; i < threads; ++i) pool.emplace_back(work);
    pool.clear();
    return {fights, static_cast<int>(std::ranges::count(winners, 0)),
            static_cast<int>(std::ranges::count(winners, -1)), lengths};
  }
};

// Wins of the row's tank and the length of the middle fight.
void pairs(const Arena& arena, int star) {
  const auto& kinds = arena.tables->tanks;
  const int count = static_cast<int>(kinds.size());
  std::vector<std::vector<std::string>> cells(count, std::vector<std::string>(count));
  std::vector<double> others(count);
  int endless = 0;
  for (int row = 0; row < count; ++row) {
    for (int column = row; column < count; ++column) {
      Tally tally = arena.run({row, star}, {column, star});
      endless += tally.endless;
      const auto cell = [&](double share) {
        char text[32];
        std::snprintf(text, sizeof(text), "%6.0f%% (%3.0f)", share, tally.middle());
        return std::string(text);
      };
      cells[row][column] = cell(tally.share());
      if (row == column) continue;
      const double lost = 100 - tally.share() - 100.0 * tally.endless / tally.fights;
      cells[column][row] = cell(lost);
      others[row] += tally.share() / (count - 1);
      others[column] += lost / (count - 1);
    }
  }
  std::printf("\nBoth with %d stars%*s", star, 4, "");
  for (const DuelTank& kind : kinds) std::printf("%13s", kind.id.c_str());
  std::printf("%9s\n", "others");
  for (int row = 0; row < count; ++row) {
    std::printf("%22s", kinds[row].id.c_str());
    for (const std::string& cell : cells[row]) std::printf("%s", cell.c_str());
    std::printf("%8.0f%%\n", others[row]);
  }
  if (endless > 0) std::printf("  %d fights had no end\n", endless);
}

// Wins of a tank against the same one with fewer stars.
void stars(const Arena& arena) {
  static constexpr int STEPS[][2] = {{2, 1}, {3, 2}, {4, 3}, {5, 4}, {3, 1}, {4, 1}, {5, 1}};
  std::printf("\nMore stars%12s", "");
  for (const auto& step : STEPS) std::printf("  %d : %d", step[0], step[1]);
  std::printf("\n");
  for (size_t kind = 0; kind < arena.tables->tanks.size(); ++kind) {
    std::printf("%22s", arena.tables->tanks[kind].id.c_str());
    const int id = static_cast<int>(kind);
    for (const auto& step : STEPS)
      std::printf("%6.0f%%", arena.run({id, step[0]}, {id, step[1]}).share());
    std::printf("\n");
  }
}

void ratings(const Arena& arena) {
  static constexpr double RATINGS[] = {0, 300, 600, 1000};
  std::printf("\nBetter bots\n");
  for (size_t i = 0; i + 1 < std::size(RATINGS); ++i) {
    double share = 0;
    const int count = static_cast<int>(arena.tables->tanks.size());
    for (int kind = 0; kind < count; ++kind)
      share += arena.run({kind, 1, RATINGS[i + 1]}, {kind, 1, RATINGS[i]}).share() / count;
    std::printf("%10.0f against %4.0f:%5.0f%%\n", RATINGS[i + 1], RATINGS[i], share);
  }
}

}  // namespace

int main(int count, char** words) {
  const CommandLine options(count, words);
  if (const auto code = answer_help(options, SWITCHES)) return *code;
  const auto number = [&](std::string_view name, int64_t otherwise) {
    return static_cast<int>(read_whole(options.value(name), otherwise));
  };
  set_file_roots(BENCH_ASSETS, "/tmp/kelbrin-bench");
  replace_log_sink([](LogLevel, std::string_view) {});
  if (const std::string path = options.value("changes"); !path.empty()) {
    const auto text = Folder(".").read(path);
    const Result<Dict> changes = text ? parse_json_dict(*text) : Failure("cannot be read");
    const std::string problem = changes ? DuelBalance::problem(*changes) : "cannot be read";
    if (!problem.empty()) {
      std::fprintf(stderr, "%s: %s\n", path.c_str(), problem.c_str());
      return 1;
    }
    DuelBalance::apply(*changes);
  }

  Arena arena;
  arena.fights = std::max(2, number("fights", 100));
  arena.threads = std::max(1, number("threads", 3));
  std::printf("%d fights each: wins of the row's tank, length of the middle fight (s)\n",
              arena.fights);
  const std::string wanted = options.has("stars") ? options.value("stars") : "135";
  for (const char star : wanted) pairs(arena, std::clamp(star - '0', 1, DuelSim::STARS));
  if (!options.has("stars")) stars(arena);
  if (options.has("ratings")) ratings(arena);
  return 0;
}
