#include "content/build_info.h"

#include "core/build_facts.h"
#include "core/files.h"
#include "core/format.h"
#include "core/message_id.h"
#include "core/messages.h"
#include "core/text.h"

namespace kelbrin::BuildInfo {

namespace {

constexpr const char* STAMP_PATH = "data/build_stamp.txt";

std::string& kept() {
  static std::string stamp;
  return stamp;
}

// A line of the stamp, or "".
std::string stamp_line(size_t index) {
  const std::vector<std::string> lines = split(stamp(), '\n');
  return index < lines.size() ? trimmed(lines[index]) : std::string();
}

}  // namespace

std::string stamp() {
  return kept().empty() ? trimmed(packaged_files().read(STAMP_PATH).value_or("")) : kept();
}

void capture() {
  kept() = trimmed(packaged_files().read(STAMP_PATH).value_or(""));
}

std::string version() {
  const std::string program = VERSION_TEXT, number = stamp_line(2);
  if (number.empty()) return program.empty() ? "0.0.0" : program;
  const std::vector<std::string> parts = split(program, '.');
  return fill("%s.%s.%s",
              {parts[0].empty() ? "0" : parts[0], parts.size() > 1 ? parts[1] : "0", number});
}

int64_t built_unix() {
  return read_whole(stamp_line(1));
}

std::string line() {
  const std::string name = stamp_line(0);
  return fill(messages().text("v. %s · %s"_t), {version(), name.empty() ? "editor" : name});
}

}  // namespace kelbrin::BuildInfo
