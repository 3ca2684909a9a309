// The identity file net_id.cfg. Its section "net" belongs to the server it names; those of all
// others carry the server's address in their name.
#include "online/identity.h"

#include "core/build_facts.h"
#include "core/command_line.h"
#include "core/digest.h"
#include "core/files.h"
#include "core/log.h"
#include "core/settings_file.h"
#include "core/text.h"
#include "online/net_config.h"
#include "transport/address.h"
#include "transport/net_link.h"

namespace kelbrin {

namespace {

constexpr std::string_view FIRST = "net";

std::string new_id() {
  return to_hex(random_bytes(8));
}

// A page plays where it comes from, whatever address its build has for the others.
std::string server_name(const std::string& address) {
  const auto [host, port] = split_address(BROWSER_BUILD ? NetLink::web_url(address) : address);
  return (is_loopback(host) ? "localhost" : to_lower(host)) + ":" + std::to_string(port);
}

std::string file_safe(std::string text) {
  for (char& c : text) {
    if (static_cast<unsigned char>(c) < 0x20 ||
        std::string_view("/\\:*?\"<>|. ").find(c) != std::string_view::npos)
      c = '_';
  }
  return text;
}

}  // namespace

Identity::Identity(const CommandLine& line)
    : id_(line.value("net-id")),
      server_(server_name(NetConfig::server(line))),
      named_(!id_.empty()) {
  const SettingsFile file = SettingsFile::read(user_files(), path());
  const std::string section = section_in(file, file.text(FIRST, "key"));
  key_ = file.text(section, "key");
  claimed_ = section != FIRST || file.has(FIRST, "server");
  if (named_) return;
  id_ = file.text(section, "id");
  // An empty or damaged file would leave the player without an id for good.
  if (!id_.empty()) return;
  start_anew(true);
}

std::string Identity::path() const {
  return named_ ? "net_id_" + file_safe(id_) + ".cfg" : "net_id.cfg";
}

// Where this server's identity is, or will be. An account that no server has welcomed yet is left
// for the one that will, unless its key is the one that was held here.
std::string Identity::section_in(const SettingsFile& file, std::string_view held) const {
  std::string own = std::string(FIRST) + " " + server_;
  const std::string server = file.text(FIRST, "server"), key = file.text(FIRST, "key");
  const bool free = server.empty() && (key.empty() || key == held);
  return !file.has(own, "id") && (server == server_ || free) ? std::string(FIRST) : own;
}

void Identity::save(std::string_view held) {
  SettingsFile file = SettingsFile::read(user_files(), path());
  const std::string section = section_in(file, held);
  file.set(section, "id", id_);
  file.set(section, "key", key_);
  if (section == FIRST && !key_.empty()) file.set(FIRST, "server", server_);
  if (const Failure failure = file.save(user_files(), path(), true)) {
    log_error("net", "the identity file cannot be written: " + failure.reason());
  }
}

void Identity::take_id(std::string id) {
  id_ = std::move(id);
  key_.clear();
}

void Identity::keep_key(const std::string& key) {
  const std::string held = key_;
  if (!key.empty()) key_ = key;
  if (key_.empty() || (key_ == held && claimed_)) return;
  claimed_ = true;
  save(held);
}

void Identity::set_aside() {
  if (key_.empty()) return;
  key_.clear();
  if (!named_) id_ = new_id();
}

void Identity::start_anew(bool forget) {
  id_ = new_id();
  key_.clear();
  if (forget) save({});
}

}  // namespace kelbrin
