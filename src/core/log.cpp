// Log output.
#include "core/log.h"

#include <cstdio>
#include <mutex>
#include <string>
#include <utility>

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
std::mutex mutex;
LogSink& sink() {
  static LogSink current = write_to_console;
  return current;
}

}  // namespace

void log_line(LogLevel level, std::string_view area, std::string_view text) {
  const std::string line = "[" + std::string(area) + "] " + log_safe(text);
  const std::scoped_lock lock(mutex);
  sink()(level, line);
}

LogSink replace_log_sink(LogSink next) {
  const std::scoped_lock lock(mutex);
  return std::exchange(sink(), next ? std::move(next) : LogSink(write_to_console));
}

}  // namespace kelbrin
