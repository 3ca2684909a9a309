// Log output.
#include "core/log.h"

#include <cstdio>
#include <map>
#include <string>
#include <utility>

#include "core/clock.h"
#include "core/format.h"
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

// Loading threads write lines too, and servers may end after all else.
Lock lock;
LogSink& sink() {
  static LogSink& current = *new LogSink(write_to_console);
  return current;
}
void write(LogLevel level, std::string_view line) {
  const Locked locked(lock);
  sink()(level, line);
}

}  // namespace

void log_line(LogLevel level, std::string_view area, std::string_view text) {
  write(level, "[" + std::string(area) + "] " + log_safe(text));
}

void log_text(std::string_view area, std::string_view text) {
  std::string lines = "[" + std::string(area) + "]";
  for (const std::string& line : split(text, '\n')) lines += "\n" + log_safe(line);
  write(LogLevel::PLAIN, lines);
}

void log_often(LogLevel level, std::string_view area, std::string_view pattern,
               const std::vector<Value>& values) {
  constexpr int AT_ONCE = 20;
  constexpr double REST = 60;  // seconds
  struct Kind {
    double since = 0;
    int count = 0;
  };
  // There are as many as calls in the code.
  static auto& kinds = *new std::map<std::string, Kind, std::less<>>;
  std::string more;
  {
    const Locked locked(lock);
    Kind& kind = kinds[std::string(pattern)];
    const double now = clock().steady();
    if (now < kind.since || now - kind.since >= REST) {
      if (kind.count > AT_ONCE) more = fill(" (and %d more like it)", {kind.count - AT_ONCE});
      kind = {now, 0};
    }
    if (++kind.count > AT_ONCE) return;
  }
  log_line(level, area, fill(pattern, values) + more);
}

LogSink replace_log_sink(LogSink next) {
  const Locked locked(lock);
  return std::exchange(sink(), next ? std::move(next) : LogSink(write_to_console));
}

}  // namespace kelbrin
