#include "core/system_digest.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

namespace kelbrin {

namespace {
std::string digest(const EVP_MD* kind, std::string_view bytes) {
  std::string out(EVP_MAX_MD_SIZE, '\0');
  unsigned length = 0;
  EVP_Digest(bytes.data(), bytes.size(), reinterpret_cast<unsigned char*>(out.data()), &length,
             kind, nullptr);
  out.resize(length);
  return out;
}
}  // namespace

std::string sha256_bytes(std::string_view bytes) {
  return digest(EVP_sha256(), bytes);
}
std::string md5_bytes(std::string_view bytes) {
  return digest(EVP_md5(), bytes);
}

bool fill_randomly(std::string& bytes) {
  return RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()),
                    static_cast<int>(bytes.size())) == 1;
}

}  // namespace kelbrin
