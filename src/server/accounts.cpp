// Signing up and in.
#include "server/accounts.h"

#include <openssl/crypto.h>

#include "core/digest.h"
#include "core/message_id.h"
#include "core/text.h"
#include "game/i18n.h"
#include "game/passwords.h"

namespace kelbrin {

namespace {

constexpr size_t MOST_ID = 40;
constexpr size_t NAME_LEAST = 3, NAME_MOST = 16;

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

bool good_name(std::string_view name) {
  const std::u32string characters = to_characters(name);
  if (characters.size() < NAME_LEAST || characters.size() > NAME_MOST) return false;
  for (const char32_t c : characters) {
    if (!is_letter(c) && !is_digit(c)) return false;
  }
  return true;
}

Accounts::Answer refuse(MessageId text) {
  return {{}, {}, Dict{{"error", text.id()}}};
}

}  // namespace

Accounts::Entry Accounts::check(std::string_view id, std::string_view key) const {
  const Dict account = records.dict(id);
  if (account.empty()) return key.empty() ? Entry::REGISTER : Entry::EXPIRED;
  if (!same_secret(sha256(key), account.view("key"))) return Entry::EXPIRED;
  return account.flag("banned") ? Entry::BANNED : Entry::WELCOME;
}

Task<Accounts::Answer> Accounts::sign_up(std::string id, Dict form, std::string address,
                                         double now) {
  const std::string name = trimmed(form.text("name")), password = form.text("password");
  if (const Dict known = records.dict(id); !known.empty()) {
    // The welcome of the first try was lost: the same form signs in.
    if (!known.flag("banned") && same_name(known.view("name"), name) &&
        co_await right_password(known, password, address)) {
      co_return Answer{known, new_key(known), {}};
    }
    co_return refuse("This name is taken"_t);
  }
  if (!good_id(id)) co_return refuse("Failed"_t);
  if (!good_name(name)) co_return refuse("Enter your name: 3–16 letters or digits"_t);
  if (const Dict problem = Passwords::problem_msg(password); !problem.empty())
    co_return Answer{{}, {}, problem};
  if (name_taken(name)) co_return refuse("This name is taken"_t);
  Dict account{
      {"id", id},
      {"name", name},
      {"year", form.whole("year")},
      {"month", form.whole("month")},
      {"day", form.whole("day")},
      {"gender",
       form.view("gender") == "m" || form.view("gender") == "f" ? form.text("gender") : "-"},
      {"joined", now}};
  co_await store_password(account, password, address);
  // Somebody else may have been faster.
  if (records.has(id) || name_taken(name)) co_return refuse("This name is taken"_t);
  const std::string key = new_key(account);
  records.set(id, account);
  co_return Answer{account, key, {}};
}

Task<Accounts::Answer> Accounts::sign_in(std::string name, std::string password,
                                         std::string address) {
  // An unknown name takes as long as a wrong password, and hears the same.
  const Dict account = find_name(trimmed(name));
  if (!co_await right_password(account.empty() ? Dict{{"name", name}} : account, password, address))
    co_return refuse("Wrong name or password"_t);
  if (account.flag("banned")) co_return refuse("This account is banned"_t);
  co_return Answer{account, new_key(account), {}};
}

Task<Dict> Accounts::set_password(Dict account, std::string password, std::string address) {
  Dict problem = Passwords::problem_msg(password);
  if (problem.empty()) co_await store_password(account, password, address);
  co_return problem;
}

Dict Accounts::find_name(std::string_view name) const {
  for (auto [id, account] : records) {
    if (same_name(account.dict().view("name"), name)) return account.dict();
  }
  return {};
}

bool Accounts::name_taken(std::string_view name, std::string_view except_id) const {
  const Dict account = find_name(trimmed(name));
  return !account.empty() && account.view("id") != except_id;
}

std::string Accounts::new_key(Dict account) {
  const std::string key = to_hex(random_bytes(32));
  account.set("key", sha256(key));
  return key;
}

Task<> Accounts::store_password(Dict account, std::string password, std::string address) {
  const std::string salt = to_hex(random_bytes(16));
  const std::string hash = co_await checks.hash({address, to_lower(account.view("name"))}, password,
                                                salt, password_cost);
  account.merge({{"salt", salt}, {"cost", password_cost}, {"hash", hash}});
}

Task<bool> Accounts::right_password(Dict account, std::string password, std::string address) {
  const PasswordChecks::Asker asker{address, to_lower(account.view("name"))};
  const auto cost = static_cast<uint64_t>(account.whole("cost", password_cost));
  const std::string hash = co_await checks.hash(asker, password, account.text("salt"), cost);
  const bool right = same_secret(hash, account.view("hash"));
  if (!right) checks.note_wrong(asker);
  co_return right;
}

}  // namespace kelbrin
