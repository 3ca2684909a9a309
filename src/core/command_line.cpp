// Switches of the command line.
#include "core/command_line.h"

#include <algorithm>

#include "core/build_facts.h"
#include "core/log.h"

namespace kelbrin {

namespace {
CommandLine current;
}

CommandLine::CommandLine(int count, const char* const* words)
    : CommandLine(std::vector<std::string>(words + (count > 0 ? 1 : 0), words + count)) {}

CommandLine::CommandLine(const std::vector<std::string>& words) {
  for (const std::string& word : words) {
    if (!word.starts_with("--") || word.size() == 2) {
      strays_.push_back(word);
      continue;
    }
    const size_t equals = word.find('=');
    const bool valued = equals != std::string::npos;
    switches_.emplace_back(word.substr(2, valued ? equals - 2 : equals),
                           valued ? word.substr(equals + 1) : "");
  }
}

const std::pair<std::string, std::string>* CommandLine::find(std::string_view name) const {
  for (size_t i = switches_.size(); i-- > 0;) {
    if (switches_[i].first == name) return &switches_[i];
  }
  return nullptr;
}

std::string CommandLine::value(std::string_view name) const {
  const auto* found = find(name);
  return found ? found->second : std::string();
}
std::string CommandLine::first_value(std::string_view name) const {
  const auto all = values(name);
  return all.empty() ? std::string() : all.front();
}
std::vector<std::string> CommandLine::values(std::string_view name) const {
  std::vector<std::string> found;
  for (const auto& [key, value] : switches_) {
    if (key == name) found.push_back(value);
  }
  return found;
}

std::optional<int> answer_help(const CommandLine& line, std::span<const KnownSwitch> known) {
  const auto is_known = [known](const std::string& name) {
    return name == "help" || std::ranges::any_of(known, [&name](const KnownSwitch& one) {
             if (one.debug && !DEBUG_BUILD) return false;
             return one.name.ends_with('-') ? name.starts_with(one.name) : name == one.name;
           });
  };
  const auto unknown = std::ranges::find_if_not(
      line.all(), is_known, [](const auto& entry) -> const std::string& { return entry.first; });
  if (unknown != line.all().end()) {
    log_error("start", "there is no --" + unknown->first + ", see --help");
    return 1;
  }
  if (!line.strays().empty()) {
    log_error("start", "\"" + line.strays().front() + "\" means nothing here, see --help");
    return 1;
  }
  if (!line.has("help")) return std::nullopt;
  for (const KnownSwitch& one : known) {
    if (!one.use.empty()) log_info("help", one.use);
  }
  return 0;
}

const CommandLine& command_line() {
  return current;
}
void set_command_line(CommandLine line) {
  current = std::move(line);
}

}  // namespace kelbrin
