// The user's arguments: "--name" or "--name=value".
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace kelbrin {

class CommandLine {
 public:
  CommandLine() = default;
  CommandLine(int count, const char* const* words);
  explicit CommandLine(const std::vector<std::string>& words);

  bool has(std::string_view name) const { return find(name) != nullptr; }
  // Of a repeated switch the last one counts; "" when it is absent or has no value.
  std::string value(std::string_view name) const;
  std::string first_value(std::string_view name) const;
  std::vector<std::string> values(std::string_view name) const;
  // All switches in order, names without "--".
  const std::vector<std::pair<std::string, std::string>>& all() const { return switches_; }
  // Words that are no switches.
  const std::vector<std::string>& strays() const { return strays_; }

 private:
  const std::pair<std::string, std::string>* find(std::string_view name) const;
  std::vector<std::pair<std::string, std::string>> switches_;
  std::vector<std::string> strays_;
};

// A switch that a program understands; a name that ends with "-" stands for all that begin so.
struct KnownSwitch {
  std::string_view name;
  std::string_view use;  // a line of "--help"; empty: for developers, not listed
  bool debug = false;    // there is no such switch in release builds
};
// Answers "--help" and names a word that the program does not know. With a code as answer the
// program is to end.
std::optional<int> answer_help(const CommandLine& line, std::span<const KnownSwitch> known);

// The arguments of this program, set once by its main function (and by tests).
const CommandLine& command_line();
void set_command_line(CommandLine line);

}  // namespace kelbrin
