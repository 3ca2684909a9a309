// A duel with mouse and keys.
#include <numeric>

#include "battle_screen.h"
#include "engine/audio.h"
#include "engine/frame_pace.h"
#include "kit/popups.h"
#include "shell/sound_service.h"

namespace kelbrin {
namespace {

class AtTheDesk : public Battle {
 protected:
  Input& input() { return app->tree().input(); }
  // The live state in the simulation: whatever a test writes here moves or heals the tank at once.
  DuelTankState& tank(int side) { return duel->sim().tanks[side]; }
  DuelTankView& view(int side) {
    return *duel->field().units().children()[side]->as<DuelTankView>();
  }
  Vec2 foe_on_screen() { return view(1).to_view(view(1).foot()); }

  // Where something comes that heals or shields, a hit cannot be told by hit points.
  bool is_picking(Vec2 at) {
    const double reach = duel->sim().tables().item_rules.pick;
    return std::ranges::any_of(duel->sim().map().item_spots,
                               [=](Vec2 spot) { return spot.distance(at) <= reach; });
  }

  // Puts the tanks so far apart that way, with open ground between them.
  bool place(double angle, double distance) {
    // Tries the middle of each cell, row by row, and takes the first that fits. Neither end may
    // touch an item spot, the own tank must fit at every quarter cell on the way (16 checks for a
    // distance of 4), and a beam must reach the foe unhindered. If nothing fits, the tanks stay
    // where they were.
    DuelSim& sim = duel->sim();
    const Vec2 way = Vec2::from_angle(angle);
    const double size = sim.map().size;
    for (double y = 0.5; y < size; ++y) {
      for (double x = 0.5; x < size; ++x) {
        const Vec2 at{x, y}, foe = at + way * distance;
        bool fits = !is_picking(at) && !is_picking(foe) && sim.fits_tank(tank(1), foe, 0);
        for (double gone = 0; fits && gone < distance; gone += 0.25) {
          fits = sim.fits_tank(tank(0), at + way * gone, angle);
        }
        if (!fits || sim.beam_path(at, way, distance, false).to.distance(foe) > 0.01) continue;
        tank(0).pos = at;
        tank(1).pos = foe;
        tank(0).heading = tank(1).heading = tank(0).turret = 0;
        return true;
      }
    }
    return false;
  }
};

TEST_F(AtTheDesk, a_shot_hits_what_the_pointer_is_on) {
  open(390, 180);
  for (const double distance : {4, 7, 10}) {
    for (int eighth = 0; eighth < 8; ++eighth) {
      SCOPED_TRACE(std::to_string(eighth) + " eighths of a turn, " + std::to_string(distance));
      ASSERT_TRUE(place(TAU * eighth / 8, distance));
      // Hit points are set back for each of the 24 trials, so earlier hits neither add up nor kill
      // the foe.
      const int before = tank(1).hp = 100;
      for (double t = 0; t < 2; t += 1.0 / 60) {  // the gun turns there
        // The foe's place on the screen is worked out anew for each frame, since the view can
        // shift while the gun turns. pass(0.01) runs one frame of 1/60 s, which keeps step with
        // the loop.
        input().motion(foe_on_screen());
        pass(0.01);
      }
      input().button(foe_on_screen(), true);
      input().button(foe_on_screen(), false);
      pass(1.5);
      EXPECT_LT(tank(1).hp, before);
    }
  }
}

TEST_F(AtTheDesk, keys_drive_and_shoot_however_short_they_are_pressed) {
  open(390, 180);
  const double turret = tank(0).turret;
  pass(0.5);
  EXPECT_EQ(tank(0).turret, turret) << "nobody has moved the mouse yet";
  // Pressed and released with no frame between, so the shot comes only if the press is remembered
  // until the next frame.
  input().key(Key::SPACE, true);
  input().key(Key::SPACE, false);
  pass(0.1);
  EXPECT_EQ(duel->sim().stats[0].shots, 1);
  const Vec2 start = tank(0).pos;
  input().key(Key::W);
  pass(0.5);
  EXPECT_GT(tank(0).pos.distance(start), 0.5);
}

TEST_F(AtTheDesk, a_steady_drive_is_seen_as_one_on_every_display) {
  constexpr double NOISE = 0.002;  // seconds by which frames are noticed too early or too late
  open(390, 180);
  for (const double rate : {60, 90, 144}) {
    SCOPED_TRACE(rate);
    ASSERT_TRUE(place(0, 12));
    // Off the map, where the foe cannot stand in the way of the drive.
    tank(1).pos = {-9, -9};
    FramePace pace;
    Random random{7};
    double last = 0;
    std::vector<double> ways;
    input().key(Key::W);
    for (int frame = 1; frame < 2 * rate; ++frame) {
      // At 144 frames a second a frame lasts 6.9 ms, but with 2 ms of noise at either end the
      // measured step can be anything from 2.9 to 10.9 ms. FramePace has to even that out before
      // the tree sees it.
      const double now = frame / rate + random.between(-NOISE, NOISE);
      const Vec2 before = view(0).at();
      app->tree().frame(pace.even(now - std::exchange(last, now)));
      // The first half second is left out, as the tank is still gathering speed.
      if (frame > rate / 2) ways.push_back(view(0).at().distance(before));
    }
    input().key(Key::W, false);
    pass(0.1);
    const auto [least, most] = std::ranges::minmax(ways);
    const double mean = std::accumulate(ways.begin(), ways.end(), 0.0) / double(ways.size());
    EXPECT_NEAR(mean * rate, duel->sim().speed_of(tank(0)), 0.05);
    EXPECT_GT(least, 0.9 * mean);
    EXPECT_LT(most, 1.1 * mean);
  }
}

TEST_F(AtTheDesk, the_engine_is_heard_to_work_on_every_display) {
  open(390, 180);
  app->tree().root().add<SoundService>();
  const auto heard = [this](double rate, bool drives) {
    // EXPECT and not ASSERT, because ASSERT returns without a value and this lambda has to return
    // one.
    EXPECT_TRUE(place(0, 12));
    tank(1).pos = {60, 60};
    input().key(Key::W, drives);
    for (double time = 0; time < 1.5; time += 1 / rate) app->tree().frame(1 / rate);
    std::vector<float> sound(22050);
    Audio::mix(sound);
    input().key(Key::W, false);
    // The root of the summed squares, not divided by the count. That is enough to compare two
    // buffers of equal length.
    return std::sqrt(std::inner_product(sound.begin(), sound.end(), sound.begin(), 0.0));
  };
  for (const double rate : {60, 240})
    EXPECT_GT(heard(rate, true), 1.4 * heard(rate, false)) << rate;
}

TEST_F(AtTheDesk, back_asks_before_it_ends_a_fight) {
  open(390, 180);
  bool surrendered = false;
  duel->hud().surrendered.connect(*duel, [&] { surrendered = true; });
  const auto is_asked = [this] { return duel->find("ModalCard") || UiBack::depth() > 0; };
  for (const bool by_key : {false, true}) {
    // The first request opens the question and the second closes it again, so the round with the
    // key starts with nothing open.
    for (const bool asked : {true, false}) {
      by_key ? input().key(Key::ESCAPE) : app->tree().back_requested();
      pass(0.5);
      EXPECT_EQ(is_asked(), asked);
    }
  }
  EXPECT_FALSE(surrendered);
}

}  // namespace
}  // namespace kelbrin
