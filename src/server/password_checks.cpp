#include "server/password_checks.h"

#include <algorithm>
#include <chrono>
#include <cmath>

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
  if (running_.valid()) running_.wait();
}

bool PasswordChecks::crowded(const std::string& address) const {
  const auto same = [&](const Check& check) { return check.asker.address == address; };
  return static_cast<size_t>(std::count_if(waiting_.begin(), waiting_.end(), same)) >= MOST_WAITING;
}

Answer<std::string> PasswordChecks::hash(const Asker& asker, std::string password, std::string salt,
                                         uint64_t cost) {
  waiting_.push_back({asker, std::move(password), std::move(salt), cost, {}});
  return waiting_.back().answer;
}

void PasswordChecks::note_wrong(const Asker& asker) {
  const double now = clock().steady();
  for (Record* record : {&addresses_, &names_}) {
    std::erase_if(*record,
                  [&](const auto& entry) { return now - entry.second.last > FORGET_SECONDS; });
    Guesses& guesses = (*record)[record == &names_ ? asker.name : asker.address];
    ++guesses.wrong;
    guesses.last = now;
  }
}

int PasswordChecks::wrong_of(const Record& record, const std::string& key) {
  const auto place = record.find(key);
  return place == record.end() ? 0 : place->second.wrong;
}

bool PasswordChecks::may_guess(const Record& record, const std::string& key, double now) {
  const int beyond = wrong_of(record, key) - FREE_GUESSES;
  if (beyond < 0) return true;
  return now - record.at(key).last >= std::min(LONGEST_PAUSE, std::ldexp(FIRST_PAUSE, beyond));
}

void PasswordChecks::frame() {
  if (running_.valid()) {
    if (running_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    const std::string hash = running_.get();
    std::exchange(running_answer_, {}).give(hash);
  }
  // Who has guessed least comes first, so that nobody's own name is blocked for him by others.
  const double now = clock().steady();
  auto next = waiting_.end();
  for (auto check = waiting_.begin(); check != waiting_.end(); ++check) {
    const Asker& asker = check->asker;
    if (!may_guess(addresses_, asker.address, now) || !may_guess(names_, asker.name, now)) continue;
    if (next == waiting_.end() ||
        wrong_of(addresses_, asker.address) < wrong_of(addresses_, next->asker.address))
      next = check;
  }
  if (next == waiting_.end()) return;
  running_answer_ = next->answer;
  running_ = std::async(std::launch::async, scrypt, std::move(next->password),
                        std::move(next->salt), next->cost);
  waiting_.erase(next);
}

}  // namespace kelbrin
