// Digests as lower-case hexadecimal texts, and bytes as Base64.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace kelbrin {

std::string sha256(std::string_view bytes);
// Of a text without its carriage returns, so that a file has one digest on every system.
std::string md5_of_text(std::string_view text);

std::string to_hex(std::string_view bytes);
std::string base64(std::string_view bytes);
// Random bytes of the system, fit for keys.
std::string random_bytes(size_t count);
// For a generator that shall run differently each time.
uint64_t random_seed();

}  // namespace kelbrin
