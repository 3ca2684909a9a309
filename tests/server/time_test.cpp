// Clocks that are set wrong, and passwords that are guessed.
#include <algorithm>

#include "core/clock.h"
#include "server/online_play.h"
#include "server/password_checks.h"
#include "server/server_clock.h"

namespace kelbrin {
namespace {

// A machine whose clock can be set.
class SetClock : public Clock {
 public:
  double unix_time() const override { return 1'760'000'000 + passed + set_by; }
  double steady() const override { return passed; }
  double awake() const override { return passed; }
  int zone_offset(double) const override { return 0; }
  double passed = 0, set_by = 0;
};

TEST(ServerClock, a_clock_that_is_set_wrong_and_right_again_changes_nothing) {
  SetClock machine;
  const ClockInUse in_use(machine);
  ServerClock games;
  games.start(0);
  const double start = games.time();
  double last = start;
  const auto run = [&](double seconds) {
    for (const double end = machine.passed + seconds; machine.passed < end;) {
      machine.passed += 1;
      const double now = games.time();
      EXPECT_NEAR(now - last, 1, 0.11) << "neither a jump nor a standstill";
      last = now;
    }
  };
  run(60);
  machine.set_by = 86400;
  run(60);
  machine.set_by = 0;
  run(600);
  EXPECT_NEAR(last, machine.unix_time(), 0.01) << "and soon it is right again";
  // Over a restart it does not go back either.
  games.start(last + 500);
  EXPECT_GE(games.time(), last + 500);
}

TEST(PasswordChecks, guessing_gets_slow_and_holds_up_nobody_else) {
  SetClock machine;
  const ClockInUse in_use(machine);
  PasswordChecks checks;
  checks.workers = 1;  // who comes first?
  const auto answered = [&checks](const Answer<std::string>& answer) {
    return wait_until([&answer] { return answer.given(); },
                      [&checks] {
                        checks.frame();
                        std::this_thread::sleep_for(std::chrono::milliseconds(1));
                      });
  };
  const PasswordChecks::Asker guesser{"203.0.113.7", 1, "anna"};
  const auto guess = [&] { return checks.hash(guesser, "guessed", "salt", 16); };
  constexpr auto NAME = PasswordChecks::WITH_NAME;
  for (int i = 0; i <= NAME.free_guesses; ++i) checks.note_wrong(guesser);
  const auto slow = guess(), later = guess();
  // The owner of the name comes from elsewhere, and somebody else wants another name.
  const auto other = checks.hash({"203.0.113.9", 2, "boris"}, "secret1", "salt", 16);
  ASSERT_TRUE(answered(other));
  EXPECT_EQ(other.peek()->size(), 64u);
  // Whoever may be served now has had his turn before the next one who asks.
  ASSERT_TRUE(answered(checks.hash({"203.0.113.9", 2, "clara"}, "secret1", "salt", 16)));
  EXPECT_FALSE(slow.given());
  const auto owner = checks.hash({"203.0.113.8", 3, "anna"}, "secret1", "salt", 16);
  machine.passed += 2 * NAME.first_pause;
  ASSERT_TRUE(answered(owner));
  EXPECT_FALSE(slow.given()) << "who has guessed less comes first";

  // The pause never grows without end.
  for (int i = 0; i < 50; ++i) checks.note_wrong(guesser);
  machine.passed += NAME.longest_pause;
  EXPECT_TRUE(answered(slow));

  // Who signs up behind the same address has guessed nothing, nor has who signs in there with
  // another name; he waits a few seconds at most.
  ASSERT_TRUE(answered(checks.hash({"203.0.113.7", 4}, "secret1", "salt", 16)));
  EXPECT_LE(checks.pause({"203.0.113.7", 5, "boris"}), PasswordChecks::WITH_ADDRESS.longest_pause);

  // However many guesses wait there, others get their turn; only whoever tries ever new names is
  // not told from somebody who signs in.
  const auto waits = [](const Answer<std::string>& answer) { return !answer.given(); };
  for (const bool new_names : {false, true}) {
    std::vector<Answer<std::string>> crowd;
    for (size_t i = 0; i < 2 * PasswordChecks::MOST_WAITING; ++i) {
      crowd.push_back(new_names ? checks.hash({guesser.address, 1, "name" + std::to_string(i)},
                                              "guessed", "salt", 16)
                                : guess());
    }
    EXPECT_EQ(std::ranges::count_if(crowd, waits), int64_t(PasswordChecks::MOST_WAITING));
    const auto signs_up = checks.hash({guesser.address, 6}, "secret1", "salt", 16),
               signs_in = checks.hash({guesser.address, 7, "boris"}, "secret1", "salt", 16);
    ASSERT_TRUE(answered(signs_up));
    EXPECT_EQ(signs_up.peek()->size(), 64u);
    if (!new_names) {
      machine.passed += PasswordChecks::WITH_ADDRESS.longest_pause;
      ASSERT_TRUE(answered(signs_in));
      EXPECT_EQ(signs_in.peek()->size(), 64u);
    }
    // What nobody waits for any more is not checked.
    checks.forget(guesser.link);
    EXPECT_EQ(std::ranges::count_if(crowd, waits), 0);
    EXPECT_EQ(*crowd.front().peek(), "");
  }
  const auto begun = checks.hash({"203.0.113.9", 6}, "secret1", "salt", 16);
  checks.frame();
  checks.forget(6);
  ASSERT_TRUE(begun.given());
  EXPECT_EQ(*begun.peek(), "") << "nor has it an answer that comes late";
}

}  // namespace
}  // namespace kelbrin
