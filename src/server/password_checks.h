// Hashing of passwords, which is slow on purpose: a few at a time and beside the frames, so that
// nobody's game waits for it. Guessing gets slower with each wrong password, for the same name and,
// later and less, for everybody behind the same address; new passwords are no guesses.
#pragma once

#include <algorithm>
#include <cstdint>
#include <deque>
#include <future>
#include <string>
#include <thread>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/task.h"

namespace kelbrin {

class PasswordChecks {
 public:
  // A pause follows each wrong guess beyond the free ones; it doubles up to the longest.
  struct Patience {
    int free_guesses;
    double first_pause, longest_pause;  // seconds
  };
  static constexpr Patience WITH_NAME{5, 1, 30};
  static constexpr Patience WITH_ADDRESS{20, 0.5, 4};  // a school has one
  static constexpr double FORGET_SECONDS = 900;        // after the last wrong guess
  static constexpr double LOOK_SECONDS = 10;           // between two looks for what is forgotten
  static constexpr size_t MOST_WAITING = 64;           // from one address; who guesses makes room

  // Checks at a time; the rest of the machine is for the games.
  size_t workers = std::clamp(std::thread::hardware_concurrency() / 4, 1u, 4u);

  struct Asker {
    std::string address;
    int64_t link = 0;    // on which the answer is awaited
    std::string name{};  // under which guesses are counted; empty for a new password
  };
  ~PasswordChecks();
  // scrypt, in hexadecimal digits; empty when it was not made, as the link has gone or too many
  // wait.
  Answer<std::string> hash(const Asker& asker, std::string password, std::string salt,
                           uint64_t cost);
  void note_wrong(const Asker& asker);
  // Seconds until a guess has its turn at the earliest.
  double pause(const Asker& asker) const;
  // Links that wait because of wrong guesses, with the seconds until their turn at the earliest.
  std::vector<std::pair<int64_t, double>> delayed() const;
  // Nobody waits on this link any more.
  void forget(int64_t link);
  // Once a server frame: hands out what is done and begins the next.
  void frame();

 private:
  struct Check {
    Asker asker;
    std::string password, salt;
    uint64_t cost;
    Answer<std::string> answer;
  };
  struct Guesses {
    int wrong = 0;
    double last = 0;
  };
  using Record = std::unordered_map<std::string, Guesses>;
  static double pause(const Record& record, const std::string& key, const Patience& patience);
  static int wrong_of(const Record& record, const std::string& key);
  void make_room(const std::string& address);
  bool goes_before(const Check& check, const Check& other) const;
  bool waits_for_running(const Asker& asker) const;
  bool begin_next();

  std::deque<Check> waiting_;
  struct Running {
    Asker asker;
    std::future<std::string> hash;
    Answer<std::string> answer;
  };
  std::vector<Running> running_;
  Record addresses_, names_;
  double next_look_ = 0;
  std::unordered_map<std::string, uint64_t> turns_;  // when each address was served last
  uint64_t last_turn_ = 0;
};

}  // namespace kelbrin
