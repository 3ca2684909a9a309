#include "core/digest.h"

#include <algorithm>
#include <cstdlib>

#include "core/system_digest.h"

namespace kelbrin {

std::string to_hex(std::string_view bytes) {
  constexpr char HEX[] = "0123456789abcdef";
  std::string out;
  out.reserve(bytes.size() * 2);
  for (const char c : bytes) {
    out += HEX[static_cast<unsigned char>(c) >> 4];
    out += HEX[c & 15];
  }
  return out;
}

std::string base64(std::string_view bytes) {
  constexpr char DIGITS[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::string out;
  out.reserve((bytes.size() + 2) / 3 * 4);
  for (size_t at = 0; at < bytes.size(); at += 3) {
    const std::string_view group = bytes.substr(at, 3);
    uint32_t bits = 0;
    for (size_t i = 0; i < 3; ++i)
      bits = bits << 8 | (i < group.size() ? static_cast<unsigned char>(group[i]) : 0);
    for (size_t i = 0; i < 4; ++i)
      out += i <= group.size() ? DIGITS[bits >> (18 - 6 * i) & 63] : '=';
  }
  return out;
}

std::string sha256(std::string_view bytes) {
  return to_hex(sha256_bytes(bytes));
}

std::string md5_of_text(std::string_view text) {
  std::string clean(text);
  std::erase(clean, '\r');
  return to_hex(md5_bytes(clean));
}

std::string random_bytes(size_t count) {
  std::string bytes(count, '\0');
  // A system without randomness must not go on with keys that can be guessed.
  if (!fill_randomly(bytes)) std::abort();
  return bytes;
}

uint64_t random_seed() {
  uint64_t seed = 0;
  for (const char byte : random_bytes(sizeof(seed)))
    seed = seed << 8 | static_cast<unsigned char>(byte);
  return seed;
}

}  // namespace kelbrin
