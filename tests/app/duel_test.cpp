// A duel from the search for an opponent to the way back, on a real server.
#include <chrono>
#include <thread>

#include "battle/duel_screen.h"
#include "player.h"

namespace kelbrin {
namespace {

class Duel : public Player {
 protected:
  DuelScreen* duel() { return scene() ? scene()->as<DuelScreen>() : nullptr; }
  // The server's clock is the real one, and both sides of a fight must agree about time.
  bool live(const std::function<bool()>& condition, double limit = 30) {
    const Clock& clock = system_clock();
    const double end = clock.steady() + limit;
    for (double last = clock.steady(); !condition();) {
      std::this_thread::sleep_for(std::chrono::milliseconds(8));
      const double now = clock.steady();
      if (now > end) return false;
      server->frame();
      tree().frame(now - std::exchange(last, now));
      tree().frame_drawn();
    }
    return true;
  }
};

TEST_F(Duel, an_arena_fight_is_fought_on_screen) {
  start_server();
  open(1560, 720);
  sign_up("Anna");
  ASSERT_TRUE(until([this] { return net().connected() && scene()->as<GameShell>(); }));
  net().duels.arena_find();
  ASSERT_TRUE(live([this] { return duel() != nullptr; }));
  EXPECT_FALSE(duel()->is_demo());
  EXPECT_EQ(net().duels.duel.whole("grid"), int64_t{duel()->sim().grid().sign()});
  ASSERT_TRUE(live([this] { return !duel()->sim().frozen(); })) << "the host lets them begin";

  const Vec2 start = duel()->own().pos;
  double largest_jump = 0;
  Vec2 last = start;
  duel()->controls()->probe_drive({0, -1});
  ASSERT_TRUE(live([&] {
    const Vec2 at = duel()->own().pos;
    // Beyond what the tank drives in a frame, which is long on a busy machine.
    constexpr double FASTEST = 4;  // cells a second
    const double driven = FASTEST * tree().time().real;
    largest_jump = std::max(largest_jump, at.distance(std::exchange(last, at)) - driven);
    return at.distance(start) > 3;
  }));
  EXPECT_LT(largest_jump, 0.5) << "the own tank is not corrected";
  duel()->controls()->probe_drive({});
  save("duel_online");

  duel()->hud().surrendered.raise();
  ASSERT_TRUE(live([this] { return scene()->as<GameShell>() != nullptr; }));
  EXPECT_TRUE(live([] { return !net().duels.duel_live(); }));
}

}  // namespace
}  // namespace kelbrin
