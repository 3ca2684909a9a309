/*
 * Plays a whole duel between two bots in one call, stepping a simulation by a fixed time until
 * somebody wins or the time is up.
 */
#include "duel/bot_fight.h"

#include "duel/duel_bot.h"
#include "duel/duel_host.h"
#include "duel/duel_sim.h"

namespace kelbrin {

BotFight fight_bots(const std::shared_ptr<const DuelMap>& map,
                    const std::shared_ptr<const DuelTables>& tables,
                    const std::array<BotSide, 2>& sides, uint64_t seed, double longest) {
  constexpr double STEP = 1 / DuelHost::TICK;
  DuelSim sim(map, tables, {tables->tanks[sides[0].kind].id, tables->tanks[sides[1].kind].id},
              seed);
  for (int side = 0; side < 2; ++side) {
    DuelTankState& tank = sim.tanks[side];
    tank.star = sides[side].star;
    tank.hp = sim.max_hp(tank);
  }
  // Each bot gets its own seed: 5 gives 11 and 12.
  DuelBot first(*tables, sides[0].rating, 2 * seed + 1),
      second(*tables, sides[1].rating, 2 * seed + 2);
  while (sim.winner < 0 && sim.time < longest) {
    // Both think before the step, so neither sees the other's new input.
    const DuelInput a = first.think(sim, 0, STEP), b = second.think(sim, 1, STEP);
    sim.step(STEP, {a, b});
  }
  return {sim.winner, sim.time};
}

}  // namespace kelbrin
