#include "server/password_checks.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <tuple>
#include <vector>

#include <openssl/evp.h>

#include "core/clock.h"
#include "core/digest.h"

namespace kelbrin {

namespace {
std::string scrypt(const std::string& password, const std::string& salt, uint64_t cost) {
  unsigned char out[32];
  const int done = EVP_PBE_scrypt(password.data(), password.size(),
                                  reinterpret_cast<const unsigned char*>(salt.data()), salt.size(),
                                  cost, 8, 1, 64 << 20, out, sizeof(out));
  return done == 1 ? to_hex({reinterpret_cast<char*>(out), sizeof(out)}) : std::string();
}
}  // namespace

PasswordChecks::~PasswordChecks() {
  for (const Running& check : running_) check.hash.wait();
}

Answer<std::string> PasswordChecks::hash(const Asker& asker, std::string password, std::string salt,
                                         uint64_t cost) {
  const Answer<std::string> answer;
  waiting_.push_back({asker, std::move(password), std::move(salt), cost, answer});
  make_room(asker.address);
  return answer;
}

// Of too many who wait there, whoever has guessed most goes, and last of all somebody with a new
// password. Among equals it is the one who came last: nobody is driven out by others like him.
void PasswordChecks::make_room(const std::string& address) {
  const auto guesses = [this](const Check& check) {
    return check.asker.name.empty() ? -1 : wrong_of(names_, check.asker.name);
  };
  size_t count = 0;
  auto goes = waiting_.end();
  for (auto check = waiting_.begin(); check != waiting_.end(); ++check) {
    if (check->asker.address != address) continue;
    ++count;
    if (goes == waiting_.end() || guesses(*check) >= guesses(*goes)) goes = check;
  }
  if (count <= MOST_WAITING) return;
  const Answer<std::string> dropped = goes->answer;
  waiting_.erase(goes);
  dropped.give({});
}

void PasswordChecks::note_wrong(const Asker& asker) {
  const double now = clock().steady();
  const bool looks = now >= next_look_;  // not for each guess: a flood leaves many behind
  if (looks) next_look_ = now + LOOK_SECONDS;
  for (Record* record : {&addresses_, &names_}) {
    if (looks) {
      std::erase_if(*record,
                    [&](const auto& entry) { return now - entry.second.last > FORGET_SECONDS; });
    }
    Guesses& guesses = (*record)[record == &names_ ? asker.name : asker.address];
    ++guesses.wrong;
    guesses.last = now;
  }
}

int PasswordChecks::wrong_of(const Record& record, const std::string& key) {
  const auto place = record.find(key);
  return place == record.end() ? 0 : place->second.wrong;
}

double PasswordChecks::pause(const Record& record, const std::string& key,
                             const Patience& patience) {
  const int beyond = wrong_of(record, key) - patience.free_guesses;
  if (beyond < 0) return 0;
  const double pause = std::min(patience.longest_pause, std::ldexp(patience.first_pause, beyond));
  return std::max(0.0, pause - (clock().steady() - record.at(key).last));
}

double PasswordChecks::pause(const Asker& asker) const {
  if (asker.name.empty()) return 0;
  return std::max(pause(names_, asker.name, WITH_NAME),
                  pause(addresses_, asker.address, WITH_ADDRESS));
}

std::vector<std::pair<int64_t, double>> PasswordChecks::delayed() const {
  std::vector<std::pair<int64_t, double>> all;
  for (const Check& check : waiting_) {
    if (const double seconds = pause(check.asker); seconds > 0)
      all.emplace_back(check.asker.link, seconds);
  }
  return all;
}

void PasswordChecks::forget(int64_t link) {
  std::vector<Answer<std::string>> dropped;
  std::erase_if(waiting_, [&](const Check& check) {
    if (check.asker.link == link) dropped.push_back(check.answer);
    return check.asker.link == link;
  });
  // What runs already ends beside the frames; its place stays taken until then.
  for (const Running& check : running_) {
    if (check.asker.link == link) dropped.push_back(check.answer);
  }
  for (const auto& answer : dropped) answer.give({});
}

// Who has guessed least comes first, so that nobody's own name is blocked for him by others; then
// the address that had no turn for the longest time.
bool PasswordChecks::goes_before(const Check& check, const Check& other) const {
  const auto rank = [this](const Asker& asker) {
    const auto turn = turns_.find(asker.address);
    const bool guesses = !asker.name.empty();
    return std::tuple(guesses ? wrong_of(addresses_, asker.address) : 0,
                      guesses ? wrong_of(names_, asker.name) : 0,
                      turn == turns_.end() ? 0 : turn->second);
  };
  return rank(check.asker) < rank(other.asker);
}

void PasswordChecks::frame() {
  std::vector<Running> done;
  std::erase_if(running_, [&done](Running& check) {
    if (check.hash.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return false;
    done.push_back(std::move(check));
    return true;
  });
  for (Running& check : done) check.answer.give(check.hash.get());
  while (running_.size() < workers && begin_next()) {
  }
}

// The next guess of a name, or of somebody who has guessed wrong, knows how the last one ended.
bool PasswordChecks::waits_for_running(const Asker& asker) const {
  if (asker.name.empty()) return false;
  return std::ranges::any_of(running_, [&](const Running& check) {
    return check.asker.name == asker.name ||
           (check.asker.address == asker.address && wrong_of(addresses_, asker.address) > 0);
  });
}

// False when nobody has his turn now.
bool PasswordChecks::begin_next() {
  auto next = waiting_.end();
  for (auto check = waiting_.begin(); check != waiting_.end(); ++check) {
    if (pause(check->asker) > 0 || waits_for_running(check->asker)) continue;
    if (next == waiting_.end() || goes_before(*check, *next)) next = check;
  }
  if (next == waiting_.end()) return false;
  if (waiting_.size() == 1) turns_.clear();  // nobody else is to be compared with
  turns_[next->asker.address] = ++last_turn_;
  running_.push_back({next->asker,
                      std::async(std::launch::async, scrypt, std::move(next->password),
                                 std::move(next->salt), next->cost),
                      next->answer});
  waiting_.erase(next);
  return true;
}

}  // namespace kelbrin
