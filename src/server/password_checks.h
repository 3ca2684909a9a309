// Hashing of passwords, which is slow on purpose: one at a time and beside the frames, so that
// whoever keeps guessing holds up nobody's game. After some wrong guesses each one makes the next
// wait longer, for the same name and for the same address.
#pragma once

#include <cstdint>
#include <deque>
#include <future>
#include <map>
#include <string>

#include "core/task.h"

namespace kelbrin {

class PasswordChecks {
 public:
  static constexpr int FREE_GUESSES = 5;
  static constexpr double FIRST_PAUSE = 1, LONGEST_PAUSE = 30;  // seconds; it doubles in between
  static constexpr double FORGET_SECONDS = 900;                 // after the last wrong guess
  static constexpr size_t MOST_WAITING = 16;                    // from one address

  struct Asker {
    std::string address, name;
  };
  ~PasswordChecks();
  // Too many from there wait already.
  bool crowded(const std::string& address) const;
  // scrypt, in hexadecimal digits.
  Answer<std::string> hash(const Asker& asker, std::string password, std::string salt,
                           uint64_t cost);
  void note_wrong(const Asker& asker);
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
  using Record = std::map<std::string, Guesses>;
  static int wrong_of(const Record& record, const std::string& key);
  static bool may_guess(const Record& record, const std::string& key, double now);

  std::deque<Check> waiting_;
  std::future<std::string> running_;
  Answer<std::string> running_answer_;
  Record addresses_, names_;
};

}  // namespace kelbrin
