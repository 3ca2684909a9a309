// Certificates of game servers: made by themselves, and known to friends by a fingerprint.
#pragma once

#include <string>

struct x509_st;  // OpenSSL's certificate

namespace kelbrin {

struct ServerCertificate {
  std::string certificate;  // PEM texts
  std::string key;
};

// A new key with a self-signed certificate for one server name, valid for ten years.
ServerCertificate make_certificate(const std::string& name);

// What friends compare or pass on: the beginning of the certificate's SHA-256 digest, in
// hexadecimal digits.
std::string fingerprint(const std::string& certificate);
std::string fingerprint(const x509_st* certificate);

}  // namespace kelbrin
