// Where the client plays.
#include "online/net_config.h"

#include <cstdlib>

#include "core/files.h"
#include "core/settings_file.h"

namespace kelbrin::NetConfig {

bool is_server(const CommandLine& line) {
  return line.has("server");
}

bool enabled(const CommandLine& line) {
  if (is_server(line)) return false;
  return !line.value("net").empty() || !line.has("save");
}

std::string server(const CommandLine& line) {
  if (const std::string address = line.value("net"); !address.empty()) return address;
  return SettingsFile::read(packaged_files(), CONFIG_PATH).text("game", "server", DEFAULT_SERVER);
}

std::string trust(const CommandLine& line) {
  return line.value("trust");
}

std::string test_password() {
  const char* password = std::getenv("KELBRIN_TEST_PASSWORD");
  return password ? password : "";
}

}  // namespace kelbrin::NetConfig
