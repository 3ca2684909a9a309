// Who may sign in. Passwords are kept as salted scrypt hashes and session keys as digests only, so
// the storage file gives away neither.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/message_id.h"
#include "core/task.h"
#include "server/password_checks.h"
#include "server/records.h"

namespace kelbrin {

class Accounts {
 public:
  // One for each device that has signed in last; older ones have to sign in again.
  static constexpr size_t MOST_KEYS = 5;

  // scrypt's cost; tests make it cheap.
  uint64_t password_cost = 1 << 14;
  PasswordChecks checks;
  std::vector<std::string> admins;  // names of players with the admin right

  // Of a new player, or as it was stored.
  void add(Edit<Account> account);
  const ViewMap<Account>& all() const { return records_; }  // by player id
  Edit<Account> own(std::string_view id) { return records_.own(id); }
  size_t size() const { return records_.size(); }

  enum class Entry { WELCOME, REGISTER, EXPIRED, BANNED };
  // What a hello with this id and key is worth.
  Entry check(std::string_view id, std::string_view key) const;

  struct Answer {
    Edit<Account> account{};  // empty when refused
    std::string key{};        // a fresh session key, shown once
    View<> error{};           // a message record for the player
  };
  // Signs up under an id that the client has made. All three wait for the password's hash, and are
  // refused when there is none, as too many wait.
  Task<Answer> sign_up(std::string id, View<Wire::SignUp> form, PasswordChecks::Asker asker,
                       double now);
  Task<Answer> sign_in(std::string name, std::string password, PasswordChecks::Asker asker);
  // Empty, or the reason as a message record. Of the keys only the digest's one stays good.
  Task<View<>> set_password(Edit<Account> account, std::string password, std::string key_digest,
                            PasswordChecks::Asker asker);

  // Names differ by more than letter case and what nobody sees. Here and below they come as they
  // were typed.
  View<Account> find_name(std::string_view name) const;
  // Why a player cannot be called this from now on; empty when he can. Nobody gets a name that
  // looks like another one.
  MessageId name_problem(std::string_view name, std::string_view player = {}) const;
  void rename(Edit<Account> account, std::string_view name);
  bool is_admin_name(std::string_view name) const;
  bool is_admin(const View<Account>& account) const;
  // Letters and digits, as many as fit.
  static bool good_name(std::string_view name);

 private:
  static std::string new_key(Edit<Account> account);
  Task<bool> store_password(Edit<Account> account, std::string password,
                            PasswordChecks::Asker asker);
  enum class Verdict { WRONG, RIGHT, UNCHECKED };
  Task<Verdict> judge_password(View<Account> account, std::string password,
                               PasswordChecks::Asker asker);

  EditMap<Account> records_{Dict()};
  std::unordered_map<std::string, std::string> owners_;           // name in lower case → id
  std::unordered_map<std::string, std::set<std::string>> looks_;  // of names → ids
};

}  // namespace kelbrin
