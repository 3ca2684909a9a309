// What everything that is encrypted shares: OpenSSL's objects, which free themselves, certificates,
// and DTLS over datagrams that somebody else sends and receives.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include <openssl/ssl.h>

#include "transport/certificate.h"

namespace kelbrin {

struct FreeTls {
  void operator()(SSL* session) const { SSL_free(session); }
  void operator()(SSL_CTX* context) const { SSL_CTX_free(context); }
  void operator()(BIO* bio) const { BIO_free(bio); }
  void operator()(X509* certificate) const { X509_free(certificate); }
  void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
};
template <class T>
using Held = std::unique_ptr<T, FreeTls>;

// Null when the text is none.
Held<X509> read_certificate(std::string_view pem);
// Of DTLS sessions, with the one kind of cipher that every browser has.
Held<SSL_CTX> make_context(const SSL_METHOD* method);
// The certificate that a server shows; false when it or its key cannot be used.
bool use_certificate(SSL_CTX* context, const ServerCertificate& own);

// What one DTLS session reads and writes.
class DatagramWire {
 public:
  std::string_view incoming;  // the datagram that has just come; what does not fit is lost
  virtual void send(std::string_view datagram) = 0;

 protected:
  ~DatagramWire() = default;
};
// The wire must outlive the session.
void connect_wire(SSL* session, DatagramWire& wire);
DatagramWire& wire_of(const SSL* session);

// Why the last call failed; forgets it.
std::string tls_error();

}  // namespace kelbrin
