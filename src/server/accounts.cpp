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

// Under which names are looked up.
std::string name_key(std::string_view name) {
  return to_lower(shown_name(name));
}

Accounts::Answer refuse(MessageId text) {
  return {.error = Dict{{"error", text.id()}}};
}
Accounts::Answer refuse_unchecked() {
  return refuse("Too fast — wait a couple of seconds"_t);
}

}  // namespace

// ── Names ───────────────────────────────────────────────────────────────────────────────────────

// With single blanks between them.
bool Accounts::good_name(std::string_view name) {
  const std::string shown = shown_name(name);
  if (!PlayerNames::fits(shown)) return false;
  char32_t before = ' ';
  for (const char32_t c : to_characters(shown)) {
    if (!is_letter(c) && !is_digit(c) && !(c == ' ' && before != ' ')) return false;
    before = c;
  }
  return before != ' ';
}

void Accounts::add(Edit<Account> account) {
  if (account.has("key")) {
    account.set("keys", List{account["key"]});
    account.remove("key");
  }
  records_.set(account.view("id"), account);
  looks_[look_of(account.view("name"))].insert(account.text("id"));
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
  constexpr std::string_view RESERVED[] = {"admin", "administrator", "support",
                                           "админ", "администратор", "поддержка"};
  if (!good_name(name)) return "Enter your name: 3–16 letters or digits"_t;
  const std::string look = look_of(name);
  const auto alike = [&look](std::string_view other) { return look_of(other) == look; };
  const auto owners = looks_.find(look);
  const bool taken =
      owners != looks_.end() &&
      std::ranges::any_of(owners->second, [&](const auto& id) { return id != player; });
  const bool reserved = std::ranges::any_of(RESERVED, alike) || std::ranges::any_of(admins, alike);
  if (taken || (reserved && !is_admin_name(name))) return "This name is taken"_t;
  return {};
}

void Accounts::rename(Edit<Account> account, std::string_view name) {
  const std::string before = account.text("name");
  const std::string id = account.text("id");
  if (find_name(before).view("id") == id) owners_.erase(name_key(before));
  const auto look = looks_.find(look_of(before));
  if (look != looks_.end() && look->second.erase(id) && look->second.empty()) looks_.erase(look);
  account.set("name", shown_name(name));
  owners_[name_key(name)] = id;
  looks_[look_of(name)].insert(id);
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
  if (account.empty()) return Entry::REGISTER;
  const std::string digest = sha256(key);
  if (std::ranges::none_of(account.list("keys"), [&digest](const Value& known) {
        return same_secret(digest, known.view());
      }))
    return Entry::EXPIRED;
  return account.flag("banned") ? Entry::BANNED : Entry::WELCOME;
}

Task<Accounts::Answer> Accounts::sign_up(std::string id, View<Wire::SignUp> form,
                                         PasswordChecks::Asker asker, double now) {
  const std::string name = shown_name(form.view("name")), password = form.text("password");
  if (records_.has(id)) {
    Edit<Account> known = records_.own(id);
    // The welcome of the first try was lost: the same form signs in.
    if (!known.flag("banned") && name_key(known.view("name")) == name_key(name)) {
      const Verdict verdict = co_await judge_password(known, password, asker);
      if (verdict == Verdict::RIGHT) co_return Answer{known, new_key(known)};
      if (verdict == Verdict::UNCHECKED) co_return refuse_unchecked();
    }
    co_return refuse("This name is taken"_t);
  }
  if (!good_id(id)) co_return refuse("Failed"_t);
  if (const MessageId problem = name_problem(name); !problem.empty()) co_return refuse(problem);
  if (const View<> problem = Passwords::problem_msg(password); !problem.empty())
    co_return Answer{.error = problem};
  const std::string_view gender = form.view("gender");
  Edit<Account> account{{"id", id},
                        {"name", name},
                        {"year", form.whole("year")},
                        {"month", form.whole("month")},
                        {"day", form.whole("day")},
                        {"gender", gender == "m" || gender == "f" ? gender : "-"},
                        {"joined", now}};
  if (!co_await store_password(account, password, asker)) co_return refuse_unchecked();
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
  const View<Account> unknown = Edit<Account>{{"name", name}};
  const Verdict verdict =
      co_await judge_password(account.empty() ? unknown : account, password, asker);
  if (verdict == Verdict::UNCHECKED) co_return refuse_unchecked();
  if (verdict == Verdict::WRONG) co_return refuse("Wrong name or password"_t);
  if (account.flag("banned")) co_return refuse("This account is banned"_t);
  Edit<Account> own = records_.own(account.view("id"));
  co_return Answer{own, new_key(own)};
}

Task<View<>> Accounts::set_password(Edit<Account> account, std::string password,
                                    std::string key_digest, PasswordChecks::Asker asker) {
  const View<> problem = Passwords::problem_msg(password);
  if (!problem.empty()) co_return problem;
  if (!co_await store_password(account, password, asker)) co_return refuse_unchecked().error;
  account.set("keys", List{key_digest});
  co_return View<>();
}

std::string Accounts::new_key(Edit<Account> account) {
  const std::string key = to_hex(random_bytes(32));
  List keys = account.own_list("keys");
  keys.add(sha256(key));
  while (keys.size() > MOST_KEYS) keys.remove(0);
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

Task<Accounts::Verdict> Accounts::judge_password(View<Account> account, std::string password,
                                                 PasswordChecks::Asker asker) {
  asker.name = name_key(account.view("name"));
  // Strangers' guesses do not keep the owner waiting where he was last: there only those from there
  // count.
  if (!asker.address.empty() && asker.address == account.view("home"))
    asker.name += '\n' + asker.address;
  const auto cost =
      static_cast<uint64_t>(account.whole("cost", static_cast<int64_t>(password_cost)));
  const std::string hash = co_await checks.hash(asker, password, account.text("salt"), cost);
  if (hash.empty()) co_return Verdict::UNCHECKED;
  if (same_secret(hash, account.view("hash"))) co_return Verdict::RIGHT;
  checks.note_wrong(asker);
  co_return Verdict::WRONG;
}

}  // namespace kelbrin
