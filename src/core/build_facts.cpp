// Names of the machine and its system.
#include "core/build_facts.h"

#include <sys/utsname.h>

#include "core/files.h"
#include "core/text.h"

namespace kelbrin {

std::string device_model() {
  const auto name = Folder("/sys/devices/virtual/dmi/id").read("product_name");
  const std::string model = name ? harmless(trimmed(*name), 40) : std::string();
  return model.empty() ? "PC" : model;
}

std::string system_name() {
  utsname name{};
  if (uname(&name) != 0) return "unknown";
  return std::string(name.sysname) + " " + name.release;
}

}  // namespace kelbrin
