// Digests and random bytes by OpenSSL.
#include "core/digest.h"

#include <algorithm>
#include <cstdlib>

#include <openssl/evp.h>
#include <openssl/rand.h>

namespace kelbrin {

namespace {
std::string digest(const EVP_MD* kind, std::string_view bytes) {
  unsigned char out[EVP_MAX_MD_SIZE];
  unsigned length = 0;
  if (EVP_Digest(bytes.data(), bytes.size(), out, &length, kind, nullptr) != 1) return {};
  return to_hex({reinterpret_cast<char*>(out), length});
}
}  // namespace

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
  std::string out(4 * ((bytes.size() + 2) / 3) + 1, '\0');
  const int length = EVP_EncodeBlock(reinterpret_cast<unsigned char*>(out.data()),
                                     reinterpret_cast<const unsigned char*>(bytes.data()),
                                     static_cast<int>(bytes.size()));
  out.resize(static_cast<size_t>(length));
  return out;
}

std::string sha256(std::string_view bytes) {
  return digest(EVP_sha256(), bytes);
}

std::string md5_of_text(std::string_view text) {
  std::string clean(text);
  std::erase(clean, '\r');
  return digest(EVP_md5(), clean);
}

std::string random_bytes(size_t count) {
  std::string bytes(count, '\0');
  // A system without randomness must not go on with keys that can be guessed.
  if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(count)) != 1)
    std::abort();
  return bytes;
}

uint64_t random_seed() {
  uint64_t seed = 0;
  for (const char byte : random_bytes(sizeof(seed)))
    seed = seed << 8 | static_cast<unsigned char>(byte);
  return seed;
}

}  // namespace kelbrin
