// Signing up and in.
#include "server/accounts.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>

#include "core/digest.h"
#include "core/text.h"
#include "core/text_id.h"
#include "game/i18n.h"
#include "game/passwords.h"

namespace kelbrin {

namespace {

constexpr size_t MOST_ID = 40;
constexpr size_t NAME_LEAST = 3, NAME_MOST = 16;

std::string scrypt(std::string_view password, std::string_view salt, uint64_t cost) {
  unsigned char out[32];
  const int done = EVP_PBE_scrypt(password.data(), password.size(),
                                  reinterpret_cast<const unsigned char*>(salt.data()), salt.size(),
                                  cost, 8, 1, 64 << 20, out, sizeof(out));
  return done == 1 ? to_hex({reinterpret_cast<char*>(out), sizeof(out)}) : std::string();
}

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

Accounts::Answer Accounts::sign_up(std::string_view id, const Dict& form, double now) {
  const std::string name = trimmed(form.text("name")), password = form.text("password");
  if (const Dict known = records.dict(id); !known.empty()) {
    // The welcome of the first try was lost: the same form signs in.
    if (!known.flag("banned") && same_name(known.view("name"), name) &&
        right_password(known, password)) {
      return {known, new_key(known), {}};
    }
    return refuse("This name is taken"_t);
  }
  if (!good_id(id)) return refuse("Failed"_t);
  if (!good_name(name)) return refuse("Enter your name: 3–16 letters or digits"_t);
  if (const Dict problem = Passwords::problem_msg(password); !problem.empty())
    return {{}, {}, problem};
  if (name_taken(name)) return refuse("This name is taken"_t);
  Dict account{
      {"id", id},
      {"name", name},
      {"year", form.whole("year")},
      {"month", form.whole("month")},
      {"day", form.whole("day")},
      {"gender",
       form.view("gender") == "m" || form.view("gender") == "f" ? form.text("gender") : "-"},
      {"joined", now}};
  store_password(account, password);
  const std::string key = new_key(account);
  records.set(id, account);
  return {account, key, {}};
}

Accounts::Answer Accounts::sign_in(std::string_view name, std::string_view password) {
  const Dict account = find_name(trimmed(name));
  // An unknown name takes as long as a wrong password, and hears the same.
  if (account.empty()) {
    scrypt(password, "nobody", password_cost);
    return refuse("Wrong name or password"_t);
  }
  if (!right_password(account, password)) return refuse("Wrong name or password"_t);
  if (account.flag("banned")) return refuse("This account is banned"_t);
  return {account, new_key(account), {}};
}

Dict Accounts::set_password(Dict account, std::string_view password) {
  Dict problem = Passwords::problem_msg(password);
  if (problem.empty()) store_password(account, password);
  return problem;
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

void Accounts::store_password(Dict account, std::string_view password) {
  const std::string salt = to_hex(random_bytes(16));
  account.set("salt", salt);
  account.set("cost", password_cost);
  account.set("hash", scrypt(password, salt, password_cost));
}

bool Accounts::right_password(const Dict& account, std::string_view password) const {
  const auto cost = static_cast<uint64_t>(account.whole("cost"));
  return same_secret(scrypt(password, account.view("salt"), cost), account.view("hash"));
}

}  // namespace kelbrin
