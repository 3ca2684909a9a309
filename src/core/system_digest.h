// What the system's libraries give to digests and keys: OpenSSL, and smaller means in browsers.
#pragma once

#include <string>
#include <string_view>

namespace kelbrin {

std::string sha256_bytes(std::string_view bytes);
std::string md5_bytes(std::string_view bytes);
// False when the system has no randomness.
bool fill_randomly(std::string& bytes);

}  // namespace kelbrin
