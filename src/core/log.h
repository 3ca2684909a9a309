// Log lines begin with their area in brackets: "[net] connected". Control characters from outside
// become blanks, so that nobody can forge a line. Never hand a key or password to it.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "core/value.h"

namespace kelbrin {

enum class LogLevel { PLAIN, WARNING, ERROR };

void log_line(LogLevel level, std::string_view area, std::string_view text);
inline void log_info(std::string_view area, std::string_view text) {
  log_line(LogLevel::PLAIN, area, text);
}
inline void log_warning(std::string_view area, std::string_view text) {
  log_line(LogLevel::WARNING, area, text);
}
inline void log_error(std::string_view area, std::string_view text) {
  log_line(LogLevel::ERROR, area, text);
}

// A text of several lines, to be copied out of the log: it begins below its area.
void log_text(std::string_view area, std::string_view text);

// For what strangers can cause as often as they like: `pattern` and its values are filled in like
// those of `fill`. After the first lines of one pattern a minute passes, and the next one says how
// many there were.
void log_often(LogLevel level, std::string_view area, std::string_view pattern,
               const std::vector<Value>& values);

// Where lines go; plain lines to the standard output and the others to the standard error by
// default.
using LogSink = std::function<void(LogLevel, std::string_view line)>;
LogSink replace_log_sink(LogSink sink);

}  // namespace kelbrin
