// Signing up and in.
#include "server/accounts.h"

#include <algorithm>

#include <openssl/crypto.h>

#include "core/digest.h"
#include "core/names.h"
#include "core/text.h"
#include "game/i18n.h"
#include "game/passwords.h"
#include "game/player_names.h"

namespace kelbrin {

namespace {

constexpr size_t MOST_ID = 40;

bool same_secret(std::string_view a, std::string_view b) {
  return !a.empty() && a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

// Ids become parts of channel ids and records.
bool good_id(std::string_view id) {
  // "admin" signs the lines of the support.
  if (id.empty() || id.size() > MOST_ID || id.starts_with("bot_") || id == "admin") return false;
  for (const char c : id) {
    if (!(is_digit(static_cast<unsigned char>(c)) || (c >= 'a' && c <= 'z') ||
          (c >= 'A' && c <= 'Z') || c == '_'))
      return false;
  }
  return true;
}

// Letters and digits, with single blanks between them.
bool good_name(std::string_view name) {
  if (!PlayerNames::fits(name)) return false;
  char32_t before = ' ';
  for (const char32_t c : to_characters(name)) {
    if (!is_letter(c) && !is_digit(c) && !(c == ' ' && before != ' ')) return false;
    before = c;
  }
  return before != ' ';
}

// Under which names are looked up.
std::string name_key(std::string_view name) {
  return to_lower(shown_name(name));
}

Accounts::Answer refuse(MessageId text) {
  return {.error = Dict{{"error", text.id()}}};
}

}  // namespace

// ── Names ───────────────────────────────────────────────────────────────────────────────────────

void Accounts::add(const View<Account>& account) {
  records_.set(account.view("id"), account);
  // Who had the name first keeps it.
  std::string& owner = owners_[name_key(account.view("name"))];
  const View<Account> known = records_[owner];
  if (known.empty() || account.num("joined") < known.num("joined")) owner = account.text("id");
}

View<Account> Accounts::find_name(std::string_view name) const {
  const auto owner = owners_.find(name_key(name));
  return owner == owners_.end() ? View<Account>() : records_[owner->second];
}

MessageId Accounts::name_problem(std::string_view name, std::string_view player) const {
  constexpr std::string_view RESERVED[] = {"admin", "support"};
  if (!good_name(shown_name(name))) return "Enter your name: 3–16 letters or digits"_t;
  const View<Account> owner = find_name(name);
  const bool reserved = std::ranges::find(RESERVED, name_key(name)) != std::end(RESERVED);
  if ((!owner.empty() && owner.view("id") != player) || (reserved && !is_admin_name(name)))
    return "This name is taken"_t;
  return {};
}

void Accounts::rename(Edit<Account> account, std::string_view name) {
  const std::string before = account.text("name");
  if (find_name(before).view("id") == account.view("id")) owners_.erase(name_key(before));
  account.set("name", shown_name(name));
  owners_[name_key(name)] = account.text("id");
}

bool Accounts::is_admin_name(std::string_view name) const {
  return std::ranges::any_of(
      admins, [&](const std::string& admin) { return name_key(admin) == name_key(name); });
}

bool Accounts::is_admin(const View<Account>& account) const {
  return is_admin_name(account.view("name")) &&
         find_name(account.view("name")).view("id") == account.view("id");
}

// ── Signing up and in ───────────────────────────────────────────────────────────────────────────

Accounts::Entry Accounts::check(std::string_view id, std::string_view key) const {
  const View<Account> account = records_[id];
  if (account.empty()) return key.empty() ? Entry::REGISTER : Entry::EXPIRED;
  if (!same_secret(sha256(key), account.view("key"))) return Entry::EXPIRED;
  return account.flag("banned") ? Entry::BANNED : Entry::WELCOME;
}

Task<Accounts::Answer> Accounts::sign_up(std::string id, View<Wire::SignUp> form,
                                         PasswordChecks::Asker asker, double now) {
  const std::string name = shown_name(form.view("name")), password = form.text("password");
  if (records_.has(id)) {
    const Edit<Account> known = records_.own(id);
    // The welcome of the first try was lost: the same form signs in.
    if (!known.flag("banned") && name_key(known.view("name")) == name_key(name) &&
        co_await right_password(known, password, asker)) {
      co_return Answer{known, new_key(known)};
    }
    co_return refuse("This name is taken"_t);
  }
  if (!good_id(id)) co_return refuse("Failed"_t);
  if (const MessageId problem = name_problem(name); !problem.empty()) co_return refuse(problem);
  if (const Dict problem = Passwords::problem_msg(password); !problem.empty())
    co_return Answer{.error = problem};
  const std::string_view gender = form.view("gender");
  const Edit<Account> account{{"id", id},
                              {"name", name},
                              {"year", form.whole("year")},
                              {"month", form.whole("month")},
                              {"day", form.whole("day")},
                              {"gender", gender == "m" || gender == "f" ? gender : "-"},
                              {"joined", now}};
  if (!co_await store_password(account, password, asker)) co_return refuse("Failed"_t);
  // An earlier try with the same form may have been faster, or somebody else.
  if (records_.has(id)) co_return co_await sign_up(id, form, asker, now);
  if (!name_problem(name).empty()) co_return refuse("This name is taken"_t);
  const std::string key = new_key(account);
  add(account);
  co_return Answer{account, key};
}

Task<Accounts::Answer> Accounts::sign_in(std::string name, std::string password,
                                         PasswordChecks::Asker asker) {
  // An unknown name takes as long as a wrong password, and hears the same.
  const View<Account> account = find_name(name);
  const Edit<Account> unknown{{"name", name}};
  if (!co_await right_password(account.empty() ? unknown : account, password, asker))
    co_return refuse("Wrong name or password"_t);
  if (account.flag("banned")) co_return refuse("This account is banned"_t);
  const Edit<Account> own = records_.own(account.view("id"));
  co_return Answer{own, new_key(own)};
}

Task<Dict> Accounts::set_password(Edit<Account> account, std::string password,
                                  PasswordChecks::Asker asker) {
  Dict problem = Passwords::problem_msg(password);
  if (problem.empty() && !co_await store_password(account, password, asker))
    problem = refuse("Failed"_t).error;
  co_return problem;
}

double Accounts::pause(std::string_view name, PasswordChecks::Asker asker) const {
  asker.name = name_key(name);
  return checks.pause(asker);
}

std::string Accounts::new_key(Edit<Account> account) {
  const std::string key = to_hex(random_bytes(32));
  account.set("key", sha256(key));
  return key;
}

Task<bool> Accounts::store_password(Edit<Account> account, std::string password,
                                    PasswordChecks::Asker asker) {
  const std::string salt = to_hex(random_bytes(16));
  const std::string hash = co_await checks.hash(asker, password, salt, password_cost);
  if (hash.empty()) co_return false;
  account.set("salt", salt);
  account.set("cost", password_cost);
  account.set("hash", hash);
  co_return true;
}

Task<bool> Accounts::right_password(View<Account> account, std::string password,
                                    PasswordChecks::Asker asker) {
  asker.name = name_key(account.view("name"));
  const auto cost =
      static_cast<uint64_t>(account.whole("cost", static_cast<int64_t>(password_cost)));
  const std::string hash = co_await checks.hash(asker, password, account.text("salt"), cost);
  if (hash.empty()) co_return false;  // nobody waits for it any more
  const bool right = same_secret(hash, account.view("hash"));
  if (!right) checks.note_wrong(asker);
  co_return right;
}

}  // namespace kelbrin
