// Lines of the server's chats: cleaned when they come in, and only as many kept and sent as anybody
// can want. Strangers write them, so they never fill a link or the memory. Nobody reads them here:
// they are sealed.
#pragma once

#include <string>
#include <string_view>

#include "core/json.h"
#include "core/text.h"
#include "core/value.h"
#include "online/chats.h"

namespace kelbrin::ChatLines {

inline constexpr size_t KEPT = 100;  // in the world chat, a channel or a thread

inline std::string clean(std::string_view text, size_t most = Chats::MOST_TEXT) {
  return trimmed(harmless(text, most));
}

inline void seal(List lines) {
  for (Value& line : lines) line = sealed(line);
}

inline void add(List lines, const Value& line, size_t kept = KEPT) {
  // The newest line is opened for its time.
  if (!lines.empty()) lines.at(lines.size() - 1) = sealed(lines[-1]);
  lines.add(sealed(line));
  while (lines.size() > kept) lines.remove(0);
}

// As it is sent.
inline size_t bytes_of(const Value& line) {
  return to_json(line).size();
}
inline size_t bytes_of(const Views<>& lines) {
  size_t bytes = 0;
  for (const Value& line : lines) bytes += bytes_of(line);
  return bytes;
}

// The newest lines that fit.
inline Views<> newest(const Views<>& lines, size_t bytes) {
  const auto count = static_cast<int64_t>(lines.size());
  int64_t first = count;
  for (; first > 0; --first) {
    const size_t size = bytes_of(lines[first - 1]);
    if (size > bytes) break;
    bytes -= size;
  }
  if (first == 0) return lines;
  List fitting;
  for (int64_t i = first; i < count; ++i) fitting.add(lines[i]);
  return fitting;
}

}  // namespace kelbrin::ChatLines
