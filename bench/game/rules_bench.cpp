// What single rules cost: a battle, the world, a look of a bot.
#include <benchmark/benchmark.h>

#include "game/catalogue/troops.h"
#include "game/commands.h"
#include "game/dev_states.h"
#include "game/rules/battle.h"
#include "game/rules/bot_brain.h"
#include "game/rules/world_map.h"

namespace kelbrin {
namespace {

GameCore mid_game() {
  GameCore core;
  core.state = DevStates::mid_game();
  GameCommands::tick(core);
  return core;
}

void full_battle(benchmark::State& state) {
  Dict troops;
  for (const std::string_view id : Troops::all_ids()) troops.set(id, 200);
  GameCore core = mid_game();
  const Views<> heroes{"shkval", "sokol", "orudin"};
  const View<BattleSide> side = Battle::player_side(core, troops, heroes);
  for (auto _ : state) benchmark::DoNotOptimize(Battle::fight(side, side));
}
BENCHMARK(full_battle);

void player_side(benchmark::State& state) {
  GameCore core = mid_game();
  const Views<> heroes{"shkval", "sokol", "orudin"};
  for (auto _ : state) {
    benchmark::DoNotOptimize(Battle::player_side(core, core.map("troops"), heroes));
  }
}
BENCHMARK(player_side);

// The flat world, and the one with hills.
void make_world(benchmark::State& state) {
  WorldMap::set_flat(state.range(0) != 0);
  for (auto _ : state) {
    WorldMap::reset_cache();
    benchmark::DoNotOptimize(WorldMap::sites());
  }
  WorldMap::set_flat(true);
}
BENCHMARK(make_world)->Arg(1)->Arg(0);

void bot_look(benchmark::State& state) {
  GameCore core = mid_game();
  BotBrain::make(core, 1, 0);
  for (auto _ : state) {
    core.advance(600);
    GameCommands::tick(core);
    BotBrain::play(core);
    core.notices.clear(), core.rewards.clear(), core.news.clear();
  }
}
BENCHMARK(bot_look);

}  // namespace
}  // namespace kelbrin
