// Settings that the game server pushes. They are kept in a file, so that the next start knows them
// before the link is up.
#pragma once

#include <optional>
#include <string_view>

#include "core/value.h"

namespace kelbrin {

class RemoteSettings {
 public:
  // Replaces all settings; anything but a dictionary is ignored.
  void store(const Value& values);
  bool get_bool(std::string_view key, bool otherwise);
  double get_float(std::string_view key, double otherwise);

 private:
  const Value& get(std::string_view key);
  std::optional<Value> values_;  // nothing until the file has been read
};

// The ones of this program.
RemoteSettings& remote_settings();

}  // namespace kelbrin
