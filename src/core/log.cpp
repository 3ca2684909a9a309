// Log output.
#include "core/log.h"

#include <cstdio>
#include <string>
#include <utility>

#include "core/lock.h"
#include "core/text.h"

namespace kelbrin {

namespace {

void write_to_console(LogLevel level, std::string_view line) {
  FILE* out = level == LogLevel::PLAIN ? stdout : stderr;
  std::fwrite(line.data(), 1, line.size(), out);
  std::fputc('\n', out);
  std::fflush(out);
}

// Loading threads write lines too.
Lock lock;
LogSink& sink() {
  static LogSink current = write_to_console;
  return current;
}

}  // namespace

void log_line(LogLevel level, std::string_view area, std::string_view text) {
  const std::string line = "[" + std::string(area) + "] " + log_safe(text);
  const Locked locked(lock);
  sink()(level, line);
}

LogSink replace_log_sink(LogSink next) {
  const Locked locked(lock);
  return std::exchange(sink(), next ? std::move(next) : LogSink(write_to_console));
}

}  // namespace kelbrin
