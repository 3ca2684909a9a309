// OpenSSL is large for two digests.
#include <algorithm>

#include <md5.h>
#include <sha2.h>
#include <unistd.h>

#include "core/system_digest.h"

namespace kelbrin {

namespace {
const uint8_t* plain(std::string_view bytes) {
  return reinterpret_cast<const uint8_t*>(bytes.data());
}
}  // namespace

std::string sha256_bytes(std::string_view bytes) {
  std::string out(SHA256_DIGEST_LENGTH, '\0');
  SHA2_CTX state;
  SHA256Init(&state);
  SHA256Update(&state, plain(bytes), bytes.size());
  SHA256Final(reinterpret_cast<uint8_t*>(out.data()), &state);
  return out;
}

std::string md5_bytes(std::string_view bytes) {
  std::string out(MD5_DIGEST_LENGTH, '\0');
  MD5_CTX state;
  MD5Init(&state);
  MD5Update(&state, plain(bytes), bytes.size());
  MD5Final(reinterpret_cast<uint8_t*>(out.data()), &state);
  return out;
}

bool fill_randomly(std::string& bytes) {
  constexpr size_t MOST = 256;  // in one call
  for (size_t at = 0; at < bytes.size(); at += MOST) {
    if (getentropy(bytes.data() + at, std::min(MOST, bytes.size() - at)) != 0) return false;
  }
  return true;
}

}  // namespace kelbrin
