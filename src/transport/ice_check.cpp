// Messages of the STUN protocol, as far as the answering end of a connection needs them.
#include "transport/ice_check.h"

#include <arpa/inet.h>
#include <openssl/crypto.h>
#include <openssl/hmac.h>
#include <zlib.h>

namespace kelbrin {

namespace {

constexpr uint32_t STUN_COOKIE = 0x2112A442;
constexpr uint16_t REQUEST = 0x0001, RESPONSE = 0x0101;
constexpr uint16_t USERNAME = 0x0006, INTEGRITY = 0x0008, MAPPED = 0x0020, FINGERPRINT = 0x8028;

// High byte first, as in all numbers of the protocol: 0x0101 is the same either way, but 0x0020
// goes out as 0x00, 0x20.
void put16(std::string& out, uint16_t number) {
  out += static_cast<char>(number >> 8);
  out += static_cast<char>(number);
}
void put32(std::string& out, uint32_t number) {
  put16(out, static_cast<uint16_t>(number >> 16));
  put16(out, static_cast<uint16_t>(number));
}
// Looks at two bytes without a check, so the caller must know that they exist. The casts keep a
// negative char from filling the upper bits with ones.
uint16_t read16(std::string_view bytes, size_t at) {
  return static_cast<uint16_t>(static_cast<uint8_t>(bytes[at]) << 8 |
                               static_cast<uint8_t>(bytes[at + 1]));
}

// The digest covers everything before it, with a length that already counts it.
std::string integrity_of(std::string_view before, const std::string& password) {
  std::string text(before);
  // The 20 bytes of the header do not count, the digest's own 4 + 20 do: after 32 bytes the length
  // is 32 - 20 + 24 = 36. Only the copy gets it, and it must hold a whole header.
  const auto length = static_cast<uint16_t>(text.size() - 20 + 24);
  text[2] = static_cast<char>(length >> 8);
  text[3] = static_cast<char>(length);
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  HMAC(EVP_sha1(), password.data(), static_cast<int>(password.size()),
       reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest, &size);
  return {reinterpret_cast<char*>(digest), size};
}

}  // namespace

// Takes a request apart without judging its digest; that is left to `is_signed`, which needs the
// password.
std::optional<IceCheck> read_ice_check(std::string_view bytes) {
  // The size comes first, since the other tests read fixed places. The length must match exactly,
  // so a datagram with surplus bytes is refused.
  if (bytes.size() < 20 || read16(bytes, 0) != REQUEST || read16(bytes, 2) != bytes.size() - 20 ||
      read16(bytes, 4) != STUN_COOKIE >> 16 || read16(bytes, 6) != (STUN_COOKIE & 0xFFFF))
    return std::nullopt;
  IceCheck check;
  check.id = bytes.substr(8, 12);
  for (size_t at = 20; at + 4 <= bytes.size();) {
    const size_t length = read16(bytes, at + 2);
    if (at + 4 + length > bytes.size()) return std::nullopt;
    const std::string_view value = bytes.substr(at + 4, length);
    if (read16(bytes, at) == USERNAME) check.user = value;
    if (read16(bytes, at) == INTEGRITY) {
      check.digest = value;
      check.signed_part = bytes.substr(0, at);
      break;  // what follows is not covered
    }
    // Values are padded to four bytes, which their length does not tell: 5 bytes take up 8, and 8
    // stay 8.
    at += 4 + (length + 3) / 4 * 4;
  }
  // `is_signed` compares 20 bytes without asking for the size, so it relies on this test.
  if (check.user.empty() || check.digest.size() != 20) return std::nullopt;
  return check;
}

std::string answer_ice_check(const IceCheck& check, const sockaddr_in6& from,
                             const std::string& password) {
  std::string out;
  put16(out, RESPONSE);
  // Holds the place of the length, which is written once the size is known.
  put16(out, 0);
  put32(out, STUN_COOKIE);
  out += check.id;
  const bool old = IN6_IS_ADDR_V4MAPPED(&from.sin6_addr);
  put16(out, MAPPED);
  put16(out, old ? 8 : 20);
  put16(out, old ? 1 : 2);
  // The shift binds more tightly than the XOR: port 50000 is 0xC350, and with 0x2112 it becomes
  // 0xE242.
  put16(out, static_cast<uint16_t>(ntohs(from.sin6_port) ^ STUN_COOKIE >> 16));
  const std::string mask = out.substr(4, 16);  // cookie and id
  // IPv4 sits in the last 4 of the 16 bytes and meets only the cookie. IPv6 uses the whole mask,
  // so the id must have its 12 bytes.
  const size_t first = old ? 12 : 0;
  for (size_t i = first; i < 16; ++i)
    out += static_cast<char>(from.sin6_addr.s6_addr[i] ^ mask[i - first]);

  const std::string digest = integrity_of(out, password);
  put16(out, INTEGRITY);
  put16(out, 20);
  out += digest;
  // Now the length counts the checksum's 4 + 4 bytes as well, and it must be in place before the
  // sum is taken. For IPv4 that is 56 - 20 + 8 = 44, and 64 bytes in all.
  const auto length = static_cast<uint16_t>(out.size() - 20 + 8);
  out[2] = static_cast<char>(length >> 8);
  out[3] = static_cast<char>(length);
  const auto sum = crc32(0, reinterpret_cast<const Bytef*>(out.data()), uInt(out.size()));
  put16(out, FINGERPRINT);
  put16(out, 4);
  put32(out, static_cast<uint32_t>(sum) ^ 0x5354554E);
  return out;
}

bool is_signed(const IceCheck& check, const std::string& password) {
  const std::string digest = integrity_of(check.signed_part, password);
  // Takes equally long wherever the digests differ.
  return CRYPTO_memcmp(digest.data(), check.digest.data(), digest.size()) == 0;
}

}  // namespace kelbrin
