#include "transport/tls.h"

#include <algorithm>
#include <cstring>

#include <openssl/err.h>
#include <openssl/pem.h>

namespace kelbrin {

namespace {

constexpr long HEADERS = 48;  // bytes of IPv6 and UDP before each datagram

// OpenSSL ends a session at an encrypted record that is too short to be one, whoever sent it. Of a
// record that is not for it, it skips the head alone and reads on in what that one holds, so a
// short one may begin anywhere.
bool has_stub(std::string_view datagram) {
  constexpr size_t HEAD = 13, LEAST = 8 + 16;  // of AES-GCM: nonce and seal
  const auto number = [&datagram](size_t at) {
    return static_cast<size_t>(static_cast<uint8_t>(datagram[at]) << 8 |
                               static_cast<uint8_t>(datagram[at + 1]));
  };
  // The second byte of each head; encrypted records are all of epoch 1.
  for (size_t at = datagram.find('\xFE', 1);
       at < datagram.size() && at - 1 + HEAD <= datagram.size();
       at = datagram.find('\xFE', at + 1)) {
    if (number(at + 2) == 1 && number(at + 10) < LEAST) return true;
  }
  return false;
}

int write_datagram(BIO* bio, const char* data, int length) {
  BIO_clear_retry_flags(bio);
  static_cast<DatagramWire*>(BIO_get_data(bio))->send({data, static_cast<size_t>(length)});
  return length;  // a full buffer or an unreachable peer is a lost datagram, nothing more
}

int read_datagram(BIO* bio, char* into, int room) {
  auto& wire = *static_cast<DatagramWire*>(BIO_get_data(bio));
  BIO_clear_retry_flags(bio);
  if (wire.incoming.empty() || has_stub(wire.incoming)) {
    wire.incoming = {};
    BIO_set_retry_read(bio);
    return -1;
  }
  const size_t count = std::min(wire.incoming.size(), static_cast<size_t>(room));
  std::memcpy(into, wire.incoming.data(), count);
  wire.incoming = {};
  return static_cast<int>(count);
}

long control(BIO*, int command, long, void*) {
  switch (command) {
    case BIO_CTRL_FLUSH:
    case BIO_CTRL_DGRAM_SET_NEXT_TIMEOUT:
      return 1;
    case BIO_CTRL_DGRAM_GET_MTU_OVERHEAD:
      return HEADERS;
    default:
      return 0;
  }
}

BIO_METHOD* wire_method() {
  static BIO_METHOD* method = [] {
    BIO_METHOD* made = BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "datagrams");
    BIO_meth_set_write(made, write_datagram);
    BIO_meth_set_read(made, read_datagram);
    BIO_meth_set_ctrl(made, control);
    return made;
  }();
  return method;
}

// Time between the repetitions of a handshake's datagrams. The usual doubling from one second on
// would keep players waiting on bad networks, and long after a server has come back.
unsigned next_repetition(SSL*, unsigned last) {
  constexpr unsigned FIRST = 400'000, LONGEST = 1'600'000;  // µs
  return last == 0 ? FIRST : std::min(2 * last, LONGEST);
}

Held<BIO> text_of(std::string_view pem) {
  return Held<BIO>(BIO_new_mem_buf(pem.data(), static_cast<int>(pem.size())));
}

}  // namespace

Held<X509> read_certificate(std::string_view pem) {
  return Held<X509>(PEM_read_bio_X509(text_of(pem).get(), nullptr, nullptr, nullptr));
}

Held<SSL_CTX> make_context(const SSL_METHOD* method) {
  Held<SSL_CTX> context(SSL_CTX_new(method));
  SSL_CTX_set_min_proto_version(context.get(), DTLS1_2_VERSION);
  SSL_CTX_set_cipher_list(context.get(), "ECDHE+AESGCM");
  return context;
}

bool use_certificate(SSL_CTX* context, const ServerCertificate& own) {
  const Held<X509> certificate = read_certificate(own.certificate);
  const Held<EVP_PKEY> key(
      PEM_read_bio_PrivateKey(text_of(own.key).get(), nullptr, nullptr, nullptr));
  // A stranger chooses among these: others take the server up to twenty times as long.
  SSL_CTX_set1_groups_list(context, "X25519:P-256");
  return certificate && key && SSL_CTX_use_certificate(context, certificate.get()) == 1 &&
         SSL_CTX_use_PrivateKey(context, key.get()) == 1 && SSL_CTX_check_private_key(context) == 1;
}

void connect_wire(SSL* session, DatagramWire& wire) {
  BIO* bio = BIO_new(wire_method());
  BIO_set_data(bio, &wire);
  BIO_set_init(bio, 1);
  SSL_set_bio(session, bio, bio);
  SSL_set_options(session, SSL_OP_NO_QUERY_MTU);
  DTLS_set_timer_cb(session, next_repetition);
}

DatagramWire& wire_of(const SSL* session) {
  return *static_cast<DatagramWire*>(BIO_get_data(SSL_get_rbio(session)));
}

std::string tls_error() {
  const unsigned long code = ERR_peek_last_error();
  ERR_clear_error();
  const char* reason = code ? ERR_reason_error_string(code) : nullptr;
  return reason ? reason : "unknown reason";
}

}  // namespace kelbrin
