// One DTLS session for each remote address of a socket. The server keeps nothing for an address
// before it has sent back a cookie.
#include "transport/secure_sockets.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <deque>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include <errno.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <openssl/err.h>
#include <openssl/hmac.h>
#include <openssl/x509v3.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "core/allowance.h"
#include "core/clock.h"
#include "core/log.h"
#include "core/text.h"
#include "transport/address.h"
#include "transport/enet_address.h"
#include "transport/ip_socket.h"
#include "transport/tls.h"

namespace kelbrin {

namespace {

constexpr long LINK_MTU = 1280;        // every IPv6 path carries this much
constexpr size_t MOST_EARLY = 64;      // datagrams kept until the handshake is done
constexpr size_t MOST_ASKED = 24;      // in a handshake: OpenSSL keeps early ones, 16 KB for each
constexpr double HANDSHAKE_TIME = 10;  // seconds
constexpr double SHORTEST_STAY = 0.5;  // of strangers, as handshakes are dear
constexpr double TIMER_PAUSE = 0.01;   // between two looks at the handshakes' timers
constexpr double IDLE_TIME = 60;       // a session without datagrams is over after this time
constexpr double READING_TIME = 0.01;  // seconds for datagrams that bring nothing
constexpr double REMINDER = 60;        // between two log lines about the same

// ── Addresses ───────────────────────────────────────────────────────────────────────────────────

struct RemoteKey {
  Address6 address;
  uint16_t port;
  bool operator==(const RemoteKey&) const = default;
};
struct RemoteHash {
  size_t operator()(const RemoteKey& key) const {
    return Address6Hash()(key.address) * 31 + key.port;
  }
};
RemoteKey key_of(const sockaddr_in6& address) {
  return {bytes_of(address), address.sin6_port};
}

// ── Sessions ────────────────────────────────────────────────────────────────────────────────────

struct SocketWire : DatagramWire {
  int socket = -1;
  DatagramRoute route;
  std::string greeting;  // random bytes of a client's first one
  void send(std::string_view datagram) override { send_datagram(socket, route, datagram); }
};

// Tells whoever shakes hands to begin anew: by himself he would go on for long.
void break_off(int socket, const DatagramRoute& route) {
  // A fatal alert, "internal error", with a number that no other record has.
  static constexpr char ALERT[] = {21, '\xFE', '\xFD', 0, 0, 0, 0, 0,
                                   0,  '\xFF', '\xFF', 0, 2, 2, 80};
  send_datagram(socket, route, {ALERT, sizeof(ALERT)});
}

struct Session {
  SocketWire wire;
  Held<SSL> ssl;
  ENetAddress address{};  // of the server, held while the session lives
  bool open = false;
  int64_t number = 0;     // of a server's session
  size_t asked = 0;       // datagrams of its handshake
  std::string household;  // where it comes from
  double since = 0, last_heard = 0;
  std::deque<std::string> early;  // written before the handshake was done

  Session(SSL_CTX* context, int socket) : ssl(SSL_new(context)) {
    wire.socket = socket;
    connect_wire(ssl.get(), wire);
    DTLS_set_link_mtu(ssl.get(), LINK_MTU);
  }
  ~Session() {
    if (open) SSL_shutdown(ssl.get());  // says goodbye without waiting
    ERR_clear_error();
    if (address.host) release_address(address);
  }
  void send(std::string_view datagram) {
    if (open) {
      SSL_write(ssl.get(), datagram.data(), static_cast<int>(datagram.size()));
    } else if (early.size() < MOST_EARLY) {
      early.emplace_back(datagram);
    }
  }
  void opened() {
    open = true;
    for (const std::string& datagram : std::exchange(early, {})) send(datagram);
  }
};

// ── Sockets ─────────────────────────────────────────────────────────────────────────────────────

struct SecureSocket {
  int socket = -1;
  bool server = false;
  Held<SSL_CTX> context;
  std::string failure;
  bool refused = false;  // the server's certificate
  std::string trusted;   // fingerprint of the server's certificate

  std::unique_ptr<Session> client;  // of a client socket

  // Of a server socket.
  std::unordered_map<RemoteKey, std::unique_ptr<Session>, RemoteHash> sessions;
  std::unordered_map<int64_t, Session*> by_number;
  std::unordered_map<std::string, size_t> from_household;
  size_t most_sessions = 0;
  int64_t last_number = 0;
  Lobby lobby{SHORTEST_STAY};          // of sessions without a player
  std::vector<ENetAddress> ended;      // sessions that were open
  std::unique_ptr<Session> listener;   // answers first greetings with a cookie
  std::vector<RemoteKey> handshaking;  // the only ones with a timer
  std::string cookie_secret;
  Allowance rare{4, 2}, from_one{128, 0.008}, from_all{500, 0.002};  // of handshakes
  Allowance told_full{1, REMINDER};
  double next_timers = 0, next_sweep = 0, next_stranger = 0;
  double reading_since = -1;  // until everything is read

  // A datagram may hold several records: the rest is read at the next calls.
  Session* more = nullptr;
};

std::unordered_map<int, std::unique_ptr<SecureSocket>>& sockets() {
  static std::unordered_map<int, std::unique_ptr<SecureSocket>> all;
  return all;
}
SecureSocket* find_socket(int socket) {
  const auto place = sockets().find(socket);
  return place == sockets().end() ? nullptr : place->second.get();
}

bool we_were_called = false;

// ENet tells peers apart by their addresses. For a server each session is one of its own, so that
// nobody has several peers, nor meets the one that he had before from the same port. The host has
// 31 bits: a peer at ENET_HOST_BROADCAST would hear everybody.
ENetAddress enet_address(int64_t number) {
  return {static_cast<enet_uint32>(number & 0x7FFF'FFFF), static_cast<enet_uint16>(number >> 31)};
}
Session* find_session(const SecureSocket& socket, const ENetAddress& address) {
  const auto place = socket.by_number.find(int64_t{address.port} << 31 | address.host);
  return place == socket.by_number.end() ? nullptr : place->second;
}

// ── Server ──────────────────────────────────────────────────────────────────────────────────────

int cookie_index() {
  static const int index = SSL_CTX_get_ex_new_index(0, nullptr, nullptr, nullptr, nullptr);
  return index;
}

// The cookie is a keyed digest of the sender's address, so the server need not remember it, and of
// his greeting's random bytes: nobody can use it for another one.
bool make_cookie(SSL* ssl, unsigned char* cookie, unsigned* length) {
  const auto* socket =
      static_cast<SecureSocket*>(SSL_CTX_get_ex_data(SSL_get_SSL_CTX(ssl), cookie_index()));
  const auto& wire = static_cast<const SocketWire&>(wire_of(ssl));
  const RemoteKey key = key_of(wire.route.remote);
  std::string input = wire.greeting;
  input.append(reinterpret_cast<const char*>(key.address.data()), key.address.size());
  input.append(reinterpret_cast<const char*>(&key.port), sizeof(key.port));
  return HMAC(EVP_sha256(), socket->cookie_secret.data(),
              static_cast<int>(socket->cookie_secret.size()),
              reinterpret_cast<const unsigned char*>(input.data()), input.size(), cookie,
              length) != nullptr;
}
int write_cookie(SSL* ssl, unsigned char* cookie, unsigned* length) {
  return make_cookie(ssl, cookie, length);
}
int check_cookie(SSL* ssl, const unsigned char* cookie, unsigned length) {
  unsigned char right[EVP_MAX_MD_SIZE];
  unsigned right_length = 0;
  return make_cookie(ssl, right, &right_length) && length == right_length &&
         CRYPTO_memcmp(right, cookie, length) == 0;
}

void end_session(SecureSocket& socket, const RemoteKey& key) {
  const auto place = socket.sessions.find(key);
  if (place == socket.sessions.end()) return;
  if (socket.more == place->second.get()) socket.more = nullptr;
  const int64_t number = place->second->number;
  if (place->second->open) socket.ended.push_back(enet_address(number));
  socket.lobby.remove(number);
  socket.by_number.erase(number);
  const auto from_there = socket.from_household.find(place->second->household);
  if (--from_there->second == 0) socket.from_household.erase(from_there);
  socket.sessions.erase(place);
  std::erase(socket.handshaking, key);
}

// Handshakes are dear. Those who come by the thousand neither keep the server busy nor are in the
// way of a household that has not asked for a while.
bool may_shake_hands(SecureSocket& socket, const std::string& household) {
  return is_loopback(household) ||
         (socket.from_one.take(household) &&
          socket.from_all.take(socket.rare.take(household) ? "newcomers" : "crowds"));
}

// False when there is none. Half of the places are the most for one household, so that its players
// lock out nobody else.
bool make_room(SecureSocket& socket, const std::string& household, double now) {
  const auto from_there = socket.from_household.find(household);
  const bool full = socket.sessions.size() >= socket.most_sessions;
  const bool crowded =
      from_there != socket.from_household.end() && from_there->second >= socket.most_sessions / 2;
  const auto [room, goes] = socket.lobby.ask(household, now, full, crowded);
  if (room == Lobby::Room::PLAYERS && socket.told_full.take(""))
    tell_full(socket.most_sessions, socket.from_household);
  if (goes != 0) {
    Session& stranger = *socket.by_number.at(goes);
    if (!stranger.open) break_off(socket.socket, stranger.wire.route);
    end_session(socket, key_of(stranger.wire.route.remote));
  }
  return room == Lobby::Room::FREE;
}

// A first greeting: type handshake, epoch 0, message kind "client hello".
bool is_greeting(std::string_view datagram) {
  return datagram.size() >= 59 && datagram[0] == 22 && datagram[3] == 0 && datagram[4] == 0 &&
         datagram[13] == 1;
}
// Its random bytes: the same ones when it comes once more, or late.
std::string_view random_part(std::string_view greeting) {
  return greeting.substr(27, 32);
}

// Part of a handshake, before there is a key: epoch 0.
bool is_open_handshake(std::string_view record) {
  return record[0] == 22 && record[3] == 0 && record[4] == 0;
}

// Records begin with their kind: 20 to 26.
bool is_record(std::string_view datagram) {
  return datagram.size() >= 13 && datagram[0] >= 20 && datagram[0] <= 26;
}

void refuse_stranger(SecureSocket& socket, const sockaddr_in6& remote, double now) {
  if (now < socket.next_stranger) return;
  socket.next_stranger = now + REMINDER;
  log_warning("net", address_text(remote) + " does not speak DTLS and is ignored");
}

void greet(SecureSocket& socket, const DatagramRoute& route, std::string_view datagram,
           double now) {
  if (!socket.listener)
    socket.listener = std::make_unique<Session>(socket.context.get(), socket.socket);
  Session& listener = *socket.listener;
  listener.wire.route = route;
  listener.wire.greeting = random_part(datagram);
  listener.wire.incoming = datagram;
  static BIO_ADDR* unused = BIO_ADDR_new();
  const int result = DTLSv1_listen(listener.ssl.get(), unused);
  listener.wire.incoming = {};
  ERR_clear_error();
  if (result <= 0) {
    if (result < 0) socket.listener.reset();
    return;
  }
  // The cookie was right: the sender really has this address.
  const sockaddr_in6& remote = route.remote;
  const RemoteKey key = key_of(remote);
  std::string from = household(address_text(remote));
  if (!may_shake_hands(socket, from)) return;
  end_session(socket, key);  // a client that starts anew from the same port
  if (!make_room(socket, from, now)) return;
  auto session = std::move(socket.listener);
  session->since = session->last_heard = now;
  session->number = ++socket.last_number;
  socket.lobby.set(session->number, now, from, Standing::STRANGER);
  ++socket.from_household[from];
  session->household = std::move(from);
  socket.by_number[session->number] = session.get();
  SSL_accept(session->ssl.get());
  ERR_clear_error();
  socket.handshaking.push_back(key);
  socket.sessions.emplace(key, std::move(session));
}

void run_timers(SecureSocket& socket, double now) {
  if (now < socket.next_timers) return;
  socket.next_timers = now + TIMER_PAUSE;
  if (!socket.server) {
    // After a dozen repetitions the library falls silent: only a new link would hear a server that
    // comes back.
    if (socket.client && !socket.client->open &&
        DTLSv1_handle_timeout(socket.client->ssl.get()) < 0)
      socket.failure = "the server does not answer";
    return;
  }
  for (size_t i = socket.handshaking.size(); i-- > 0;) {
    const RemoteKey key = socket.handshaking[i];
    Session& session = *socket.sessions.at(key);
    if (now - session.last_heard > HANDSHAKE_TIME) {
      end_session(socket, key);
    } else {
      DTLSv1_handle_timeout(session.ssl.get());
    }
  }
  if (now < socket.next_sweep) return;
  socket.next_sweep = now + 5;
  std::vector<RemoteKey> idle;
  for (const auto& [key, session] : socket.sessions) {
    if (now - session->last_heard > IDLE_TIME) idle.push_back(key);
  }
  for (const RemoteKey& key : idle) end_session(socket, key);
}

// ── Receiving ───────────────────────────────────────────────────────────────────────────────────

enum class Heard { DATA, NOTHING, END };

// Reads one application datagram of a session, driving its handshake first.
Heard read_session(Session& session, ENetBuffer& buffer, size_t& length, std::string& failure) {
  SSL* ssl = session.ssl.get();
  ERR_clear_error();
  if (!session.open) {
    const int result = SSL_do_handshake(ssl);
    if (result == 1) {
      session.opened();
    } else if (const int error = SSL_get_error(ssl, result);
               error != SSL_ERROR_WANT_READ && error != SSL_ERROR_WANT_WRITE) {
      const long verdict = SSL_get_verify_result(ssl);
      failure = verdict != X509_V_OK
                    ? std::string("certificate refused: ") + X509_verify_cert_error_string(verdict)
                    : "handshake failed: " + tls_error();
      return Heard::END;
    } else {
      return Heard::NOTHING;
    }
  }
  const int got = SSL_read(ssl, buffer.data, static_cast<int>(buffer.dataLength));
  if (got > 0) {
    length = static_cast<size_t>(got);
    return Heard::DATA;
  }
  const int error = SSL_get_error(ssl, got);
  ERR_clear_error();
  // A forged or damaged datagram is dropped by the library and looks like nothing.
  return error == SSL_ERROR_WANT_READ || error == SSL_ERROR_WANT_WRITE ? Heard::NOTHING
                                                                       : Heard::END;
}

int receive(SecureSocket& socket, ENetAddress* address, ENetBuffer& buffer) {
  const double now = clock().steady();
  std::string failure;
  size_t length = 0;
  const auto answer = [&](Session& session) {
    if (address) *address = socket.server ? enet_address(session.number) : session.address;
    return static_cast<int>(length);
  };
  if (Session* more = std::exchange(socket.more, nullptr)) {
    if (read_session(*more, buffer, length, failure) == Heard::DATA) {
      socket.more = more;
      return answer(*more);
    }
  }
  run_timers(socket, now);
  // Senseless datagrams and handshakes bring no data; a flood of them holds up neither the frame
  // nor those who wait behind it.
  if (socket.reading_since < 0) socket.reading_since = now;
  const auto rest = [&socket](int result) {
    socket.reading_since = -1;
    return result;
  };
  for (bool again = false;; again = true) {
    if (again && clock().steady() - socket.reading_since > READING_TIME) return rest(0);
    char datagram[2048];
    DatagramRoute route;
    const sockaddr_in6& remote = route.remote;
    const ssize_t got = receive_datagram(socket.socket, route, datagram, sizeof(datagram));
    if (got < 0) {
      // An unreachable peer shows as silence; ENet has its own time-outs.
      if (errno == ECONNREFUSED || errno == EINTR) continue;
      return rest(errno == EWOULDBLOCK || errno == EAGAIN ? 0 : -1);
    }
    if (got == 0 || static_cast<size_t>(got) > sizeof(datagram)) continue;
    const std::string_view bytes(datagram, static_cast<size_t>(got));
    Session* session = nullptr;
    if (socket.server) {
      if (!is_record(bytes)) {
        refuse_stranger(socket, remote, now);
        continue;
      }
      if (is_greeting(bytes)) {
        const auto known = socket.sessions.find(key_of(remote));
        if (known == socket.sessions.end() || known->second->wire.greeting != random_part(bytes)) {
          greet(socket, route, bytes, now);
          continue;
        }
      }
      const auto place = socket.sessions.find(key_of(remote));
      if (place == socket.sessions.end()) {
        // It began with the server that was here before.
        if (is_open_handshake(bytes)) break_off(socket.socket, route);
        continue;
      }
      session = place->second.get();
      if (!session->open && ++session->asked > MOST_ASKED) continue;
      session->wire.route.local = route.local;
    } else {
      if (!socket.client || !(key_of(remote) == key_of(socket.client->wire.route.remote))) continue;
      session = socket.client.get();
      if (!session->open && !is_record(bytes)) {
        socket.failure = "the server does not speak DTLS";
        return -1;
      }
    }
    session->wire.incoming = bytes;
    const bool was_open = session->open;
    const Heard heard = read_session(*session, buffer, length, failure);
    session->wire.incoming = {};
    if (heard != Heard::END) session->last_heard = now;
    if (session->open && !was_open && socket.server) std::erase(socket.handshaking, key_of(remote));
    if (heard == Heard::DATA) {
      socket.more = SSL_has_pending(session->ssl.get()) ? session : nullptr;
      return answer(*session);
    }
    if (heard == Heard::END) {
      if (socket.server) {
        end_session(socket, key_of(remote));
      } else {
        socket.failure = failure.empty() ? "the server ended the connection" : failure;
        socket.refused = SSL_get_verify_result(session->ssl.get()) != X509_V_OK;
        socket.client.reset();
        return -1;
      }
    }
  }
}

// Takes the one certificate with the right fingerprint, instead of any that an authority has
// signed.
int is_trusted(X509_STORE_CTX* store, void* trusted) {
  const bool same = fingerprint(X509_STORE_CTX_get0_cert(store)) ==
                    to_lower(*static_cast<const std::string*>(trusted));
  X509_STORE_CTX_set_error(store, same ? X509_V_OK : X509_V_ERR_CERT_UNTRUSTED);
  return same;
}

// As game servers make their certificates: no authority has signed it, and it is none.
bool vouches_for_itself_only(X509* certificate) {
  return (X509_get_extension_flags(certificate) & EXFLAG_SS) && !X509_check_ca(certificate);
}

}  // namespace

Failure secure_client(ENetSocket socket, const ServerTrust& trust) {
  auto made = std::make_unique<SecureSocket>();
  made->socket = socket;
  made->context = make_context(DTLS_client_method());
  SSL_CTX* context = made->context.get();
  SSL_CTX_set_verify(context, SSL_VERIFY_PEER, nullptr);
  if (!trust.fingerprint.empty()) {
    made->trusted = trust.fingerprint;
    SSL_CTX_set_cert_verify_callback(context, is_trusted, &made->trusted);
  } else if (trust.authority.empty()) {
    if (SSL_CTX_set_default_verify_paths(context) != 1)
      return "no trusted authorities: " + tls_error();
  } else {
    const Held<X509> authority = read_certificate(trust.authority);
    if (!authority || X509_STORE_add_cert(SSL_CTX_get_cert_store(context), authority.get()) != 1) {
      return "the trusted certificate cannot be read: " + tls_error();
    }
    // The development certificate may be trusted by itself, without an authority above it. It is
    // known byte for byte then, and may come from a time when the clock was wrong.
    unsigned long how = X509_V_FLAG_PARTIAL_CHAIN;
    if (vouches_for_itself_only(authority.get())) how |= X509_V_FLAG_NO_CHECK_TIME;
    X509_STORE_set_flags(SSL_CTX_get_cert_store(context), how);
  }
  made->client = std::make_unique<Session>(context, socket);
  SSL* ssl = made->client->ssl.get();
  SSL_set_connect_state(ssl);
  SSL_set_tlsext_host_name(ssl, trust.name.c_str());
  SSL_set1_host(ssl, trust.name.c_str());
  sockets()[socket] = std::move(made);
  return {};
}

Failure secure_server(ENetSocket socket, const ServerCertificate& certificate,
                      size_t most_sessions) {
  auto made = std::make_unique<SecureSocket>();
  made->socket = socket;
  made->server = true;
  made->most_sessions = most_sessions;
  // The same after a restart: clients never ask for a second cookie.
  made->cookie_secret = certificate.key;
  made->context = make_context(DTLS_server_method());
  SSL_CTX* context = made->context.get();
  if (!use_certificate(context, certificate))
    return "the certificate or its key cannot be used: " + tls_error();
  SSL_CTX_set_session_cache_mode(context, SSL_SESS_CACHE_OFF);  // every link begins anew
  SSL_CTX_set_ex_data(context, cookie_index(), made.get());
  SSL_CTX_set_cookie_generate_cb(context, write_cookie);
  SSL_CTX_set_cookie_verify_cb(context, check_cookie);
  sockets()[socket] = std::move(made);
  return {};
}

std::string session_household(ENetSocket socket, const ENetAddress& address) {
  const SecureSocket* found = find_socket(socket);
  const Session* session = found ? find_session(*found, address) : nullptr;
  return session ? session->household : std::string();
}

void set_standing(ENetSocket socket, const ENetAddress& address, Standing standing) {
  SecureSocket* found = find_socket(socket);
  if (const Session* session = found ? find_session(*found, address) : nullptr)
    found->lobby.set(session->number, session->since, session->household, standing);
}

std::vector<ENetAddress> ended_sessions(ENetSocket socket) {
  SecureSocket* found = find_socket(socket);
  return found ? std::exchange(found->ended, {}) : std::vector<ENetAddress>();
}

std::string security_failure(ENetSocket socket) {
  const SecureSocket* found = find_socket(socket);
  return found ? found->failure : std::string();
}

bool certificate_refused(ENetSocket socket) {
  const SecureSocket* found = find_socket(socket);
  return found && found->refused;
}

bool sockets_are_ours() {
  we_were_called = false;
  // A host makes its socket through the function in question.
  if (ENetHost* host = enet_host_create(nullptr, 1, 1, 0, 0)) enet_host_destroy(host);
  return we_were_called;
}

}  // namespace kelbrin

// ── The eight functions that ENet calls ─────────────────────────────────────────────────────────

using namespace kelbrin;

extern "C" {

ENetSocket enet_socket_create(ENetSocketType type) {
  we_were_called = true;
  return type == ENET_SOCKET_TYPE_DATAGRAM ? open_socket(SOCK_DGRAM) : -1;
}

int enet_socket_bind(ENetSocket socket, const ENetAddress* address) {
  const sockaddr_in6 own = socket_address(address ? *address : ENetAddress{ENET_HOST_ANY, 0});
  return bind_socket(socket, own);
}

int enet_socket_get_address(ENetSocket socket, ENetAddress* address) {
  const sockaddr_in6 own = own_address(socket);
  address->host = ENET_HOST_ANY;
  if (is_mapped(own)) std::memcpy(&address->host, own.sin6_addr.s6_addr + 12, 4);
  address->port = ntohs(own.sin6_port);
  return 0;
}

int enet_socket_set_option(ENetSocket socket, ENetSocketOption option, int value) {
  const auto set = [&](int name) {
    return setsockopt(socket, SOL_SOCKET, name, &value, sizeof(value));
  };
  switch (option) {
    case ENET_SOCKOPT_NONBLOCK: {
      const int flags = fcntl(socket, F_GETFL, 0);
      return fcntl(socket, F_SETFL, value ? flags | O_NONBLOCK : flags & ~O_NONBLOCK);
    }
    case ENET_SOCKOPT_BROADCAST:
      return set(SO_BROADCAST);
    case ENET_SOCKOPT_REUSEADDR:
      return set(SO_REUSEADDR);
    case ENET_SOCKOPT_RCVBUF:
      return set(SO_RCVBUF);
    case ENET_SOCKOPT_SNDBUF:
      return set(SO_SNDBUF);
    default:
      return -1;
  }
}

int enet_socket_send(ENetSocket socket, const ENetAddress* address, const ENetBuffer* buffers,
                     size_t count) {
  SecureSocket* secure = find_socket(socket);
  char datagram[2048];
  size_t length = 0;
  for (size_t i = 0; i < count; ++i) {
    if (length + buffers[i].dataLength > sizeof(datagram)) return -1;
    if (buffers[i].dataLength > 0)
      std::memcpy(datagram + length, buffers[i].data, buffers[i].dataLength);
    length += buffers[i].dataLength;
  }
  if (!secure || !address) return -1;
  const std::string_view bytes(datagram, length);
  if (secure->server) {
    // Without a session the peer is gone.
    if (Session* session = find_session(*secure, *address)) session->send(bytes);
    return static_cast<int>(length);
  }
  Session* session = secure->client.get();
  if (!session) return -1;
  if (session->wire.route.remote.sin6_family == 0) {
    session->wire.route.remote = socket_address(*address);
    session->address = *address;
    SSL_do_handshake(session->ssl.get());
    ERR_clear_error();
  }
  session->send(bytes);
  return static_cast<int>(length);
}

int enet_socket_receive(ENetSocket socket, ENetAddress* address, ENetBuffer* buffers,
                        size_t count) {
  SecureSocket* secure = find_socket(socket);
  if (!secure || count == 0) return 0;
  if (!secure->failure.empty()) return -1;
  return receive(*secure, address, buffers[0]);
}

int enet_socket_wait(ENetSocket socket, enet_uint32* condition, enet_uint32 timeout) {
  pollfd wait{socket, 0, 0};
  if (*condition & ENET_SOCKET_WAIT_RECEIVE) wait.events |= POLLIN;
  if (*condition & ENET_SOCKET_WAIT_SEND) wait.events |= POLLOUT;
  const int count = poll(&wait, 1, static_cast<int>(timeout));
  if (count < 0) {
    if (errno != EINTR || !(*condition & ENET_SOCKET_WAIT_INTERRUPT)) return -1;
    *condition = ENET_SOCKET_WAIT_INTERRUPT;
    return 0;
  }
  *condition = ENET_SOCKET_WAIT_NONE;
  if (wait.revents & POLLIN) *condition |= ENET_SOCKET_WAIT_RECEIVE;
  if (wait.revents & POLLOUT) *condition |= ENET_SOCKET_WAIT_SEND;
  return 0;
}

void enet_socket_destroy(ENetSocket socket) {
  if (socket < 0) return;
  sockets().erase(socket);
  close(socket);
}

}  // extern "C"
