// Every weapon at every star, in the moment after the shot.
#include "battle_screen.h"

namespace kelbrin {
namespace {

// Fires the weapon of every tank and star at a heavy foe, checks that something was drawn and that
// the foe lost health, and pastes the picture into one sheet with a row for each tank and a column
// for each star.
TEST_F(Battle, every_weapon_shows_what_it_does) {
  constexpr int WIDTH = 780, HEIGHT = 360;
  open(WIDTH, HEIGHT);
  const DuelTables& tables = duel->sim().tables();
  Pixels sheet(WIDTH * DuelSim::STARS, HEIGHT * int(tables.tanks.size()));
  for (size_t row = 0; row < tables.tanks.size(); ++row) {
    for (int star = 1; star <= DuelSim::STARS; ++star) {
      const std::string id = Tanks::kinds()[row].id;
      const DuelWeapon& weapon = tables.weapon(tables.tank_index(id), star);
      show({"--duel-tank=" + id, "--duel-star=" + std::to_string(star), "--duel-at=29,27.6",
            "--duel-foe-at=23,28.6", "--duel-foe-tank=heavy"});
      DuelTankState& own = duel->sim().tanks[0];
      // The turret is put on the bearing of the foe by hand, so the shot does not wait for it to
      // turn.
      own.turret = positive_angle((duel->sim().tanks[1].pos - own.pos).angle());
      app->tree().frame(1.0 / 60);
      duel->ask_shot();
      bool seen = false;
      // Fire needs a while to cross the way, a blast a moment to open.
      const double until = weapon.jet ? 1.1 : weapon.beam ? 0.9 : 0.8;
      double hit = -1;
      // A jet runs for 1.1 seconds. For the others a hit noticed at 0.5 ends the loop near 0.62,
      // and without a hit it goes on to 3 seconds.
      for (double t = 0; t < 3 && (hit < 0 ? t < until || !weapon.jet : t - hit < 0.12);
           t += 1.0 / 60) {
        app->tree().frame(1.0 / 60);
        seen |= !duel->fx().shells.all().empty() || duel->fx().beams.any() ||
                duel->fx().jets.balls() > 0;
        if (hit < 0 && !weapon.jet && duel->foe().hp < duel->sim().max_hp(duel->foe())) hit = t;
      }
      EXPECT_TRUE(seen) << weapon.id;
      EXPECT_LT(duel->foe().hp, duel->sim().max_hp(duel->foe())) << weapon.id << " hits";
      play(0.01);
      sheet.copy(app->picture(), WIDTH * (star - 1), HEIGHT * int(row));
    }
  }
  keep_picture(sheet, "duel_weapons");
}

}  // namespace
}  // namespace kelbrin
