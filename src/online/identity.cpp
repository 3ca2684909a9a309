// The identity file net_id.cfg.
#include "online/identity.h"

#include "core/command_line.h"
#include "core/digest.h"
#include "core/files.h"
#include "core/log.h"
#include "core/settings_file.h"

namespace kelbrin {

namespace {

constexpr const char* SECTION = "net";

std::string new_id() {
  return to_hex(random_bytes(8));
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

Identity::Identity(const CommandLine& line) : id_(line.value("net-id")), named_(!id_.empty()) {
  const SettingsFile file = SettingsFile::read(user_files(), path());
  key_ = file.text(SECTION, "key");
  if (named_) return;
  id_ = file.text(SECTION, "id");
  // An empty or damaged file would leave the player without an id for good.
  if (!id_.empty()) return;
  start_anew(true);
}

std::string Identity::path() const {
  return named_ ? "net_id_" + file_safe(id_) + ".cfg" : "net_id.cfg";
}

void Identity::save(const std::string& key) const {
  SettingsFile file = SettingsFile::read(user_files(), path());
  file.set(SECTION, "id", id_);
  file.set(SECTION, "key", key);
  if (const Failure failure = file.save(user_files(), path(), true)) {
    log_error("net", "the identity file cannot be written: " + failure.reason());
  }
}

void Identity::take_id(std::string id) {
  id_ = std::move(id);
  key_.clear();
}

void Identity::keep_key(const std::string& key) {
  if (key.empty() || key == key_) return;
  key_ = key;
  save(key_);
}

void Identity::start_anew(bool forget) {
  id_ = new_id();
  key_.clear();
  if (forget) save({});
}

}  // namespace kelbrin
