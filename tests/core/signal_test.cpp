// Signals and waiting tasks: either end may die at any moment.
#include "core/signal.h"

#include <memory>
#include <string>

#include <gtest/gtest.h>

namespace kelbrin {
namespace {

struct Listener : Owner {
  int heard = 0;
  void hear(int value) { heard += value; }
};

TEST(Signal, same_method_is_connected_once) {
  Signal<int> signal;
  Listener listener;
  signal.connect(&listener, &Listener::hear);
  signal.connect(&listener, &Listener::hear);
  signal.raise(2);
  EXPECT_EQ(listener.heard, 2);
  EXPECT_EQ(signal.receivers(), 1u);
  signal.disconnect(listener);
  signal.raise(2);
  EXPECT_EQ(listener.heard, 2);
}

TEST(Signal, receiver_may_free_others_and_itself) {
  Signal<> signal;
  std::string calls;
  auto first = std::make_unique<Owner>(), second = std::make_unique<Owner>();
  Owner third;
  signal.connect(*first, [&] {
    calls += '1';
    second.reset();
    first.reset();
  });
  signal.connect(*second, [&] { calls += '2'; });
  signal.connect(third, [&] {
    calls += '3';
    signal.connect(third, [&] { calls += '4'; });
  });
  signal.raise();
  EXPECT_EQ(calls, "13");
  EXPECT_EQ(signal.receivers(), 2u);
}

TEST(Signal, signal_may_die_while_it_is_raised) {
  auto signal = std::make_unique<Signal<>>();
  Owner owner;
  int calls = 0;
  signal->connect(owner, [&] {
    ++calls;
    signal.reset();
  });
  signal->connect(owner, [&] { ++calls; });
  signal->raise();
  EXPECT_EQ(calls, 1);
}

TEST(Signal, once_is_heard_once_even_when_raised_again_inside) {
  Signal<> signal;
  Owner owner;
  int calls = 0;
  signal.once(owner, [&] {
    ++calls;
    signal.raise();
  });
  signal.raise();
  signal.raise();
  EXPECT_EQ(calls, 1);
}

// Leaves a mark when its task's memory is cleared up.
struct Mark {
  explicit Mark(int& count) : count(count) {}
  ~Mark() { ++count; }
  int& count;
};

Task<int> doubled(Answer<int> answer) {
  const int value = co_await answer;
  co_return value * 2;
}

Task<> add_up(Answer<int> a, Answer<int> b, int& sum, int& ended) {
  Mark mark(ended);
  sum += co_await doubled(a);
  sum += co_await doubled(b);
}

TEST(Task, answers_come_in_any_order) {
  Owner owner;
  int sum = 0, ended = 0;
  Answer<int> a, b;
  owner.start(add_up(a, b, sum, ended));
  b.give(10);
  EXPECT_EQ(sum, 0);
  a.give(1);
  EXPECT_EQ(sum, 22);
  EXPECT_EQ(ended, 1);
  EXPECT_FALSE(owner.has_tasks());
}

TEST(Task, late_answer_for_a_dead_owner_does_nothing) {
  auto owner = std::make_unique<Owner>();
  int sum = 0, ended = 0;
  Answer<int> a, b;
  owner->start(add_up(a, b, sum, ended));
  owner.reset();
  EXPECT_EQ(ended, 1);
  a.give(1);
  EXPECT_EQ(sum, 0);
}

Task<> free_own_owner(std::unique_ptr<Owner>& owner, Answer<int> answer, std::string& calls,
                      int& ended) {
  Mark mark(ended);
  co_await answer;
  owner.reset();
  calls += 'a';     // still running: it ends at its next wait
  co_await answer;  // given already, so this is no wait
  calls += 'b';
  Answer<int> never;
  co_await never;
  calls += 'c';
}

TEST(Task, running_task_of_a_dead_owner_ends_at_its_next_wait) {
  auto owner = std::make_unique<Owner>();
  std::string calls;
  int ended = 0;
  Answer<int> answer;
  owner->start(free_own_owner(owner, answer, calls, ended));
  answer.give(1);
  EXPECT_EQ(calls, "ab");
  EXPECT_EQ(ended, 1);
}

Task<> hear_next(Signal<int, std::string>& signal, std::string& heard) {
  const auto [number, text] = co_await signal.next();
  heard = text + std::to_string(number);
}

TEST(Task, signal_can_be_awaited) {
  Signal<int, std::string> signal;
  std::string heard;
  {
    Owner gone;
    gone.start(hear_next(signal, heard));
  }
  EXPECT_EQ(signal.receivers(), 0u);
  Owner owner;
  owner.start(hear_next(signal, heard));
  signal.raise(3, "n");
  signal.raise(4, "m");
  EXPECT_EQ(heard, "n3");
}

Task<> wait_through(FrameWaits& waits, bool& ready, std::string& calls) {
  co_await waits.next_frame();
  calls += 'f';
  co_await waits.seconds(1);
  calls += 's';
  calls += co_await waits.until([&] { return ready; }, 1) ? 'y' : 'n';
  ready = false;
  calls += co_await waits.until([&] { return ready; }, 0.5) ? 'y' : 'n';
}

TEST(Task, frame_waits) {
  FrameWaits waits;
  bool ready = false;
  std::string calls;
  Owner owner;
  owner.start(wait_through(waits, ready, calls));
  waits.advance(0.1);
  EXPECT_EQ(calls, "f");
  for (int i = 0; i < 10; ++i) waits.advance(0.1);
  EXPECT_EQ(calls, "fs");
  ready = true;
  waits.advance(0.1);
  EXPECT_EQ(calls, "fsy");
  for (int i = 0; i < 6; ++i) waits.advance(0.1);
  EXPECT_EQ(calls, "fsyn");
  {
    Owner gone;
    gone.start(wait_through(waits, ready, calls));
  }
  waits.advance(10);
  EXPECT_EQ(calls, "fsyn");
  EXPECT_TRUE(waits.empty());

  auto ending = std::make_unique<FrameWaits>();
  owner.start(wait_through(*ending, ready, calls));
  ending.reset();  // before the waiting task
}

}  // namespace
}  // namespace kelbrin
