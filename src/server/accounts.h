// Who may sign in. Passwords are kept as salted scrypt hashes and session keys as digests only, so
// the storage file gives away neither.
#pragma once

#include <string>
#include <string_view>

#include "core/task.h"
#include "core/value.h"
#include "server/password_checks.h"

namespace kelbrin {

class Accounts {
 public:
  // scrypt's cost; tests make it cheap.
  uint64_t password_cost = 1 << 14;
  PasswordChecks checks;

  // Account records by player id: {id, name, salt, hash, cost, key, year, month, day, gender,
  // device, os, joined, seen, banned, cell, site}; of bots {id, name, bot, joined, cell, site}.
  Dict records;

  enum class Entry { WELCOME, REGISTER, EXPIRED, BANNED };
  // What a hello with this id and key is worth.
  Entry check(std::string_view id, std::string_view key) const;

  struct Answer {
    Dict account;     // empty when refused
    std::string key;  // a fresh session key, shown once
    Dict error;       // a message record for the player
  };
  // Signs up under an id that the client has made. All three wait for the password's hash.
  Task<Answer> sign_up(std::string id, Dict form, std::string address, double now);
  Task<Answer> sign_in(std::string name, std::string password, std::string address);
  // Empty, or the reason as a message record.
  Task<Dict> set_password(Dict account, std::string password, std::string address);

  bool name_taken(std::string_view name, std::string_view except_id = {}) const;
  Dict find_name(std::string_view name) const;

 private:
  std::string new_key(Dict account);
  Task<> store_password(Dict account, std::string password, std::string address);
  Task<bool> right_password(Dict account, std::string password, std::string address);
};

}  // namespace kelbrin
