// Four protocols in one UDP socket: connectivity checks (STUN, the end that only answers them),
// DTLS by OpenSSL, SCTP by usrsctp without threads, and messages on two agreed streams.
#include "transport/rtc_port.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <deque>
#include <map>

#include <arpa/inet.h>
#include <openssl/err.h>
#include <sys/socket.h>
#include <unistd.h>
#include <usrsctp.h>

#include "core/clock.h"
#include "core/digest.h"
#include "core/log.h"
#include "core/text.h"
#include "transport/ice_check.h"
#include "transport/ip_socket.h"
#include "transport/tls.h"

namespace kelbrin {

namespace {

constexpr size_t DATAGRAM = 1200;       // of DTLS, headers of UDP and IP not counted
constexpr uint32_t SCTP_PACKET = 1140;  // what is left inside a record
constexpr uint16_t SCTP_PORT = 5000;
constexpr uint16_t STREAMS = 16;
constexpr size_t MOST_MESSAGE = 256 << 10;
constexpr size_t MOST_WAITING = 4 << 20;  // bytes to a peer that does not read
constexpr size_t MOST_UNREAD = 4096;      // messages from one that sends too much
constexpr long MOST_CERTIFICATE = 4096;   // bytes
constexpr size_t MOST_WAYS = 16;          // to one browser; it tries some and changes them rarely
constexpr size_t MOST_ASKED = 32;         // datagrams of a handshake; early ones take up 16 KB each
constexpr double SILENCE = 30;            // seconds without a check: the browser is gone
constexpr double QUIET = 2;               // seconds without a message: its link may be broken
// Between two repetitions of what nobody confirms, in ms; they double from one to the next.
constexpr uint32_t LONGEST_PAUSE = 60000, LONGEST_WHILE_QUIET = 1000;
constexpr double HANDSHAKE = 15;
constexpr double POLL_TIME = 0.02;  // for the datagrams of one frame

// Kinds of messages.
constexpr uint32_t CONTROL = 50, TEXT = 51, BINARY = 53, EMPTY_TEXT = 56, EMPTY_BINARY = 57;

// Address and port.
using Remote = std::pair<std::string, uint16_t>;
Remote key_of(const sockaddr_in6& address) {
  return {{reinterpret_cast<const char*>(address.sin6_addr.s6_addr), 16}, address.sin6_port};
}

// ── Descriptions ─────────────────────────────────────────────────────────────────────────────────

// "a=<name>:" of a session description.
std::string attribute(std::string_view sdp, std::string_view name) {
  for (const std::string& line : split(sdp, '\n')) {
    if (line.starts_with("a=") && std::string_view(line).substr(2).starts_with(name) &&
        line.size() > name.size() + 2 && line[name.size() + 2] == ':')
      return trimmed(line.substr(name.size() + 3));
  }
  return {};
}

// As descriptions write it, "0A:1B:…".
std::string digest_of(const X509* certificate) {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  X509_digest(certificate, EVP_sha256(), digest, &size);
  std::string text;
  for (const char digit : to_hex({reinterpret_cast<char*>(digest), size})) {
    if (text.size() % 3 == 2) text += ':';
    text += digit >= 'a' ? static_cast<char>(digit - 'a' + 'A') : digit;
  }
  return text;
}

}  // namespace

// ── One browser ──────────────────────────────────────────────────────────────────────────────────

struct RtcPeer::Inner final : DatagramWire {
  RtcPort::Inner* port = nullptr;
  State state = State::CONNECTING;
  std::string failure;
  std::string name, password, digest, mid;  // ours, ours, the browser's, of the offer
  std::optional<DatagramRoute> remote;
  std::deque<Remote> ways;  // on which its checks have come
  std::string held;         // records of one datagram
  double began = clock().steady(), heard = began, spoke = began;
  bool quiet = false;

  Held<SSL> ssl;
  bool secure = false;
  size_t asked = 0;  // datagrams of its handshake

  struct socket* sctp = nullptr;
  void* number = nullptr;
  std::map<uint16_t, std::string> partial;  // by stream
  struct Waiting {
    RtcChannel channel;
    uint32_t kind;
    std::string bytes;
  };
  std::deque<Waiting> out;
  size_t out_bytes = 0;
  std::deque<std::string> in[2];

  ~Inner();
  void send(std::string_view records) override;
  void send_held();
  void end(std::string reason);
  void take_datagram(std::string_view bytes);
  void note_way(const Remote& from);
  void forget_way();
  void shake_hands();
  void start_sctp();
  void note_quiet(bool now);
  void take_message(uint16_t stream, uint32_t kind, std::string bytes);
  void take_notice(const sctp_notification& notice, size_t length);
  bool give_sctp(const Waiting& message);
  void flush();
};

struct RtcPort::Inner {
  const RtcPort* owner = nullptr;
  int socket = -1, port = 0;
  std::string address, digest;
  Held<SSL_CTX> context;
  std::map<std::string, RtcPeer::Inner*, std::less<>> names;
  std::map<Remote, RtcPeer::Inner*> remotes;

  bool lost() const {
    return owner->loss > 0 && double(random_seed() % 100000) < owner->loss * 100000;
  }
  void send(const DatagramRoute& to, std::string_view bytes) const {
    if (!lost()) send_datagram(socket, to, bytes);
  }
  void take(std::string_view bytes, const DatagramRoute& from);
};

namespace {

// ── SCTP inside DTLS ─────────────────────────────────────────────────────────────────────────────

// The library knows peers by a pointer, and may still name one that is gone. So it gets numbers
// that never return instead of addresses.
std::map<void*, RtcPeer::Inner*>& peers() {
  static std::map<void*, RtcPeer::Inner*> all;
  return all;
}
RtcPeer::Inner* peer_of(void* number) {
  const auto found = peers().find(number);
  return found == peers().end() ? nullptr : found->second;
}

int send_packet(void* number, void* bytes, size_t length, uint8_t, uint8_t);
int receive(struct socket*, union sctp_sockstore, void* bytes, size_t length, sctp_rcvinfo info,
            int flags, void* number);

void start_library() {
  static const bool started = [] {
    usrsctp_init_nothreads(0, send_packet, nullptr);
    usrsctp_sysctl_set_sctp_ecn_enable(0);
    usrsctp_sysctl_set_sctp_rto_min_default(100);  // ms; one second would be felt in a duel
    usrsctp_sysctl_set_sctp_rto_initial_default(500);
    usrsctp_sysctl_set_sctp_delayed_sack_time_default(20);
    usrsctp_sysctl_set_sctp_rto_max_default(LONGEST_PAUSE);
    // It does not give up by itself, and try again a minute later: `SILENCE` tells who is gone.
    usrsctp_sysctl_set_sctp_path_rtx_max_default(100);
    usrsctp_sysctl_set_sctp_assoc_rtx_max_default(100);
    return true;
  }();
  (void)started;
}

void run_timers() {
  static double last = clock().steady();
  const double passed = (clock().steady() - last) * 1000;
  if (passed < 1) return;
  usrsctp_handle_timers(static_cast<uint32_t>(passed));
  last += double(static_cast<uint32_t>(passed)) / 1000;
}

}  // namespace

void RtcPeer::Inner::end(std::string reason) {
  if (state == State::CLOSED) return;
  state = State::CLOSED;
  failure = std::move(reason);
}

RtcPeer::Inner::~Inner() {
  if (sctp) usrsctp_close(sctp);
  if (number) usrsctp_deregister_address(number);
  peers().erase(number);
  if (secure) SSL_shutdown(ssl.get());  // says goodbye without waiting
  send_held();
  if (!port) return;
  port->names.erase(name);
  while (!ways.empty()) forget_way();
}

void RtcPeer::Inner::note_way(const Remote& from) {
  RtcPeer::Inner*& owner = port->remotes[from];
  // Anybody can ask as if he were where another browser is, whose words would then be lost.
  if (owner && owner != this && heard - owner->heard < SILENCE) return;
  owner = this;
  std::erase(ways, from);
  ways.push_back(from);  // the one that is in use is asked for again and again
  if (ways.size() > MOST_WAYS) forget_way();
}
void RtcPeer::Inner::forget_way() {
  const auto way = port->remotes.find(ways.front());
  if (way != port->remotes.end() && way->second == this) port->remotes.erase(way);
  ways.pop_front();
}

// OpenSSL repeats each message of a handshake by itself. Some browsers skip those that overtake
// others, and give up when data comes before the last: so all travel in one datagram again.
void RtcPeer::Inner::send(std::string_view records) {
  const bool is_data = records.front() == 23;
  if (is_data || held.size() + records.size() > DATAGRAM) send_held();
  held += records;
  if (is_data) send_held();
}
void RtcPeer::Inner::send_held() {
  if (port && remote && !held.empty()) port->send(*remote, held);
  held.clear();
}

void RtcPeer::Inner::take_datagram(std::string_view bytes) {
  if (!secure && ++asked > MOST_ASKED) return;
  incoming = bytes;
  if (!secure) shake_hands();
  char record[16384];
  while (secure && state != State::CLOSED) {
    ERR_clear_error();
    const int got = SSL_read(ssl.get(), record, sizeof(record));
    if (got <= 0) {
      if (SSL_get_error(ssl.get(), got) == SSL_ERROR_ZERO_RETURN) end("the browser has left");
      break;
    }
    spoke = clock().steady();
    note_quiet(false);
    usrsctp_conninput(number, record, static_cast<size_t>(got), 0);
  }
  incoming = {};
  send_held();
}

void RtcPeer::Inner::shake_hands() {
  const int result = SSL_do_handshake(ssl.get());
  if (result != 1) {
    const int error = SSL_get_error(ssl.get(), result);
    if (error != SSL_ERROR_WANT_READ && error != SSL_ERROR_WANT_WRITE) end("no encryption");
    return;
  }
  // The WebSocket has told which certificate is the browser's.
  const Held<X509> certificate(SSL_get1_peer_certificate(ssl.get()));
  const bool right = certificate && to_lower(digest_of(certificate.get())) == digest;
  if (!right) return end("somebody else's certificate");
  secure = true;
  start_sctp();
}

void RtcPeer::Inner::start_sctp() {
  start_library();
  static uintptr_t last = 0;
  number = reinterpret_cast<void*>(++last);
  peers()[number] = this;
  usrsctp_register_address(number);
  sctp = usrsctp_socket(AF_CONN, SOCK_STREAM, IPPROTO_SCTP, receive, nullptr, 0, number);
  if (!sctp) return end("no SCTP socket");
  usrsctp_set_non_blocking(sctp, 1);
  const auto set = [this](int level, int name, const auto& value) {
    usrsctp_setsockopt(sctp, level, name, &value, sizeof(value));
  };
  set(SOL_SOCKET, SO_LINGER, linger{1, 0});
  set(SOL_SOCKET, SO_RCVBUF, int(MOST_MESSAGE * 2));
  set(SOL_SOCKET, SO_SNDBUF, int(MOST_MESSAGE * 2));
  set(IPPROTO_SCTP, SCTP_NODELAY, 1);
  set(IPPROTO_SCTP, SCTP_INITMSG, sctp_initmsg{STREAMS, STREAMS, 0, 0});
  set(IPPROTO_SCTP, SCTP_ENABLE_STREAM_RESET, sctp_assoc_value{SCTP_ALL_ASSOC, 1});
  for (const uint16_t kind : {SCTP_ASSOC_CHANGE, SCTP_STREAM_RESET_EVENT}) {
    set(IPPROTO_SCTP, SCTP_EVENT, sctp_event{SCTP_ALL_ASSOC, kind, 1});
  }
  sockaddr_conn own{};
  own.sconn_family = AF_CONN;
  own.sconn_port = htons(SCTP_PORT);
  own.sconn_addr = number;
  sockaddr_conn other = own;
  if (usrsctp_bind(sctp, reinterpret_cast<sockaddr*>(&own), sizeof(own)) != 0) {
    return end(std::string("no SCTP port: ") + std::strerror(errno));
  }
  // Both ends begin; the protocol makes one association of it.
  if (usrsctp_connect(sctp, reinterpret_cast<sockaddr*>(&other), sizeof(other)) != 0 &&
      errno != EINPROGRESS) {
    return end(std::string("no SCTP association: ") + std::strerror(errno));
  }
  sctp_paddrparams path{};
  std::memcpy(&path.spp_address, &other, sizeof(other));
  path.spp_flags = SPP_PMTUD_DISABLE;
  path.spp_pathmtu = SCTP_PACKET;
  set(IPPROTO_SCTP, SCTP_PEER_ADDR_PARAMS, path);
}

// Over a broken link the pauses stay short, or a fight would stand still for as long again once it
// is back. Over one whose answers only take long they must not: it would carry everything twice,
// and the library never learn how long.
void RtcPeer::Inner::note_quiet(bool now) {
  if (!sctp || std::exchange(quiet, now) == now) return;
  const sctp_rtoinfo pauses{SCTP_FUTURE_ASSOC, 0, now ? LONGEST_WHILE_QUIET : LONGEST_PAUSE, 0};
  usrsctp_setsockopt(sctp, IPPROTO_SCTP, SCTP_RTOINFO, &pauses, sizeof(pauses));
}

void RtcPeer::Inner::take_message(uint16_t stream, uint32_t kind, std::string bytes) {
  if (kind == EMPTY_TEXT || kind == EMPTY_BINARY) bytes.clear();
  if (kind == CONTROL) return;  // both channels are agreed upon
  if (stream != RTC_RELIABLE && stream != RTC_FAST) return;
  std::deque<std::string>& waiting = in[stream == RTC_FAST];
  if (waiting.size() >= MOST_UNREAD) return end("too many messages wait");
  waiting.push_back(std::move(bytes));
}

void RtcPeer::Inner::take_notice(const sctp_notification& notice, size_t length) {
  if (length < notice.sn_header.sn_length) return;
  if (notice.sn_header.sn_type == SCTP_ASSOC_CHANGE) {
    if (notice.sn_assoc_change.sac_state == SCTP_COMM_UP) {
      if (state == State::CONNECTING) state = State::OPEN;
    } else {
      end("the association ended");
    }
  } else if (notice.sn_header.sn_type == SCTP_STREAM_RESET_EVENT) {
    end("a channel was closed");
  }
}

bool RtcPeer::Inner::give_sctp(const Waiting& message) {
  sctp_sendv_spa how{};
  how.sendv_flags = SCTP_SEND_SNDINFO_VALID;
  how.sendv_sndinfo.snd_ppid = htonl(message.kind);
  how.sendv_sndinfo.snd_sid = RTC_RELIABLE;
  if (message.channel == RtcChannel::FAST) {
    how.sendv_flags |= SCTP_SEND_PRINFO_VALID;
    how.sendv_sndinfo.snd_sid = RTC_FAST;
    how.sendv_sndinfo.snd_flags = SCTP_UNORDERED;
    how.sendv_prinfo.pr_policy = SCTP_PR_SCTP_RTX;  // and no second try
  }
  return usrsctp_sendv(sctp, message.bytes.data(), message.bytes.size(), nullptr, 0, &how,
                       sizeof(how), SCTP_SENDV_SPA, 0) >= 0;
}

void RtcPeer::Inner::flush() {
  while (state == State::OPEN && !out.empty() && give_sctp(out.front())) {
    out_bytes -= out.front().bytes.size();
    out.pop_front();
  }
}

namespace {

int send_packet(void* number, void* bytes, size_t length, uint8_t, uint8_t) {
  if (RtcPeer::Inner* peer = peer_of(number)) {
    SSL_write(peer->ssl.get(), bytes, static_cast<int>(length));
  }
  return 0;
}

int receive(struct socket*, union sctp_sockstore, void* bytes, size_t length, sctp_rcvinfo info,
            int flags, void* number) {
  if (!bytes) return 1;
  RtcPeer::Inner* peer = peer_of(number);
  if (peer && (flags & MSG_NOTIFICATION)) {
    peer->take_notice(*static_cast<const sctp_notification*>(bytes), length);
  } else if (peer) {
    std::string& message = peer->partial[info.rcv_sid];
    message.append(static_cast<const char*>(bytes), length);
    if (message.size() > MOST_MESSAGE) peer->end("the message is too long");
    if (flags & MSG_EOR) {
      peer->take_message(info.rcv_sid, ntohl(info.rcv_ppid), std::exchange(message, {}));
    }
  }
  std::free(bytes);
  return 1;
}

}  // namespace

// ── The peer as its owner sees it ────────────────────────────────────────────────────────────────

RtcPeer::RtcPeer(std::unique_ptr<Inner> inner) : inner_(std::move(inner)) {}
RtcPeer::~RtcPeer() = default;

RtcPeer::State RtcPeer::state() const {
  return inner_->state;
}
const std::string& RtcPeer::failure() const {
  return inner_->failure;
}

Dict RtcPeer::description() const {
  const std::string sdp =
      "v=0\r\no=- " + std::to_string(random_seed() >> 2) +
      " 1 IN IP4 0.0.0.0\r\ns=-\r\nt=0 0\r\na=group:BUNDLE " + inner_->mid +
      "\r\na=ice-lite\r\nm=application 9 UDP/DTLS/SCTP webrtc-datachannel\r\nc=IN IP4 0.0.0.0"
      "\r\na=mid:" +
      inner_->mid + "\r\na=ice-ufrag:" + inner_->name + "\r\na=ice-pwd:" + inner_->password +
      "\r\na=fingerprint:sha-256 " + inner_->port->digest +
      "\r\na=setup:passive\r\na=sctp-port:" + std::to_string(SCTP_PORT) +
      "\r\na=max-message-size:" + std::to_string(MOST_MESSAGE) + "\r\n";
  Dict description;
  description.set("type", "answer");
  description.set("sdp", sdp);
  return description;
}

Dict RtcPeer::candidate() const {
  Dict candidate;
  candidate.set("mid", inner_->mid);
  candidate.set("index", 0);
  candidate.set("cand", "candidate:1 1 udp 2130706431 " + inner_->port->address + " " +
                            std::to_string(inner_->port->port) + " typ host");
  return candidate;
}

std::optional<std::string> RtcPeer::next(RtcChannel channel) {
  std::deque<std::string>& waiting = inner_->in[channel == RtcChannel::FAST];
  if (waiting.empty()) return std::nullopt;
  std::string message = std::move(waiting.front());
  waiting.pop_front();
  return message;
}

size_t RtcPeer::waiting() const {
  return inner_->in[0].size() + inner_->in[1].size();
}

void RtcPeer::send(RtcChannel channel, std::string_view bytes, bool binary) {
  Inner& peer = *inner_;
  if (peer.state != State::OPEN || bytes.empty()) return;
  Inner::Waiting message{channel, binary ? BINARY : TEXT, std::string(bytes)};
  if (channel == RtcChannel::FAST) {
    peer.give_sctp(message);  // or it is lost
    return;
  }
  peer.flush();
  if (peer.out.empty() && peer.give_sctp(message)) return;
  peer.out_bytes += bytes.size();
  peer.out.push_back(std::move(message));
  if (peer.out_bytes > MOST_WAITING) peer.end("the browser does not read");
}

size_t RtcPeer::unsent() const {
  return inner_->out_bytes;
}

// ── The socket ───────────────────────────────────────────────────────────────────────────────────

RtcPort::RtcPort() : inner_(std::make_unique<Inner>()) {
  inner_->owner = this;
}

RtcPort::~RtcPort() {
  for (const auto& [name, peer] : inner_->names) {
    peer->end("the server ends");
    peer->port = nullptr;
  }
  if (inner_->socket >= 0) ::close(inner_->socket);
}

int RtcPort::port() const {
  return inner_->port;
}
int RtcPort::number() const {
  return inner_->socket;
}

Failure RtcPort::open(int port, const std::string& public_address) {
  Inner& own = *inner_;
  own.address = public_address.empty() ? "127.0.0.1" : public_address;
  own.socket = open_socket(SOCK_DGRAM | SOCK_NONBLOCK);
  if (own.socket < 0) return std::strerror(errno);
  const int room = 4 << 20;
  setsockopt(own.socket, SOL_SOCKET, SO_RCVBUF, &room, sizeof(room));
  sockaddr_in6 here{};
  here.sin6_family = AF_INET6;
  here.sin6_port = htons(static_cast<uint16_t>(port));
  inet_pton(AF_INET6, public_address.empty() ? "::ffff:127.0.0.1" : "::", &here.sin6_addr);
  if (bind_socket(own.socket, here) != 0) {
    const Failure failure = port_failure(port);
    ::close(std::exchange(own.socket, -1));
    return failure;
  }
  own.port = ntohs(own_address(own.socket).sin6_port);

  own.context = make_context(DTLS_server_method());
  SSL_CTX* context = own.context.get();
  const ServerCertificate made = make_certificate("kelbrin");
  own.digest = digest_of(read_certificate(made.certificate).get());
  // Browsers' certificates are small and made on the spot: their digests are compared instead of
  // signatures. A stranger's could come with a hundred others, and take the server a second.
  SSL_CTX_set_verify(context, SSL_VERIFY_PEER | SSL_VERIFY_FAIL_IF_NO_PEER_CERT, nullptr);
  SSL_CTX_set_cert_verify_callback(context, [](X509_STORE_CTX*, void*) { return 1; }, nullptr);
  SSL_CTX_set1_client_sigalgs_list(context, "ECDSA+SHA256");
  SSL_CTX_set_max_cert_list(context, MOST_CERTIFICATE);
  SSL_CTX_set_session_cache_mode(context, SSL_SESS_CACHE_OFF);
  return use_certificate(context, made) ? Failure() : "no certificate";
}

std::unique_ptr<RtcPeer> RtcPort::answer(const View<>& offer) {
  const std::string sdp = offer.text("sdp");
  auto peer = std::make_unique<RtcPeer::Inner>();
  peer->mid = attribute(sdp, "mid");
  const std::string digest = attribute(sdp, "fingerprint");
  constexpr std::string_view KIND = "sha-256 ";
  const auto plain = [](char c) {
    return is_digit(static_cast<unsigned char>(c)) || (c >= 'a' && c <= 'z');
  };
  if (inner_->socket < 0 || offer.text("type") != "offer" || !digest.starts_with(KIND) ||
      peer->mid.empty() || peer->mid.size() > 16 || !std::ranges::all_of(peer->mid, plain))
    return nullptr;
  peer->digest = to_lower(digest.substr(KIND.size()));
  peer->port = inner_.get();
  peer->name = to_hex(random_bytes(8));
  peer->password = to_hex(random_bytes(16));
  peer->ssl.reset(SSL_new(inner_->context.get()));
  connect_wire(peer->ssl.get(), *peer);
  SSL_set_mtu(peer->ssl.get(), DATAGRAM);
  SSL_set_accept_state(peer->ssl.get());
  inner_->names[peer->name] = peer.get();
  return std::unique_ptr<RtcPeer>(new RtcPeer(std::move(peer)));
}

void RtcPort::Inner::take(std::string_view bytes, const DatagramRoute& from) {
  if (bytes.empty() || lost()) return;
  const auto first = static_cast<uint8_t>(bytes.front());
  if (first < 4) {
    const auto check = read_ice_check(bytes);
    if (!check) return;
    const auto found = names.find(check->user.substr(0, check->user.find(':')));
    if (found == names.end()) return;
    RtcPeer::Inner& peer = *found->second;
    if (!is_signed(*check, peer.password)) return;
    send(from, answer_ice_check(*check, from.remote, peer.password));
    peer.heard = clock().steady();
    peer.note_way(key_of(from.remote));
    if (!peer.remote) peer.remote = from;
  } else if (first >= 20 && first < 64) {
    const auto found = remotes.find(key_of(from.remote));
    if (found == remotes.end()) return;
    found->second->remote = from;  // the browser has chosen this way
    found->second->take_datagram(bytes);
  }
}

void RtcPort::poll() {
  if (inner_->socket < 0) return;
  char bytes[2048];
  DatagramRoute from;
  const double end = clock().steady() + POLL_TIME;
  while (clock().steady() < end) {
    const ssize_t got = receive_datagram(inner_->socket, from, bytes, sizeof(bytes));
    if (got < 0) break;
    if (got <= ssize_t(sizeof(bytes))) inner_->take({bytes, static_cast<size_t>(got)}, from);
  }
  run_timers();
  const double now = clock().steady();
  for (const auto& [name, peer] : inner_->names) {
    if (!peer->secure && peer->remote) DTLSv1_handle_timeout(peer->ssl.get());
    peer->send_held();
    peer->flush();
    peer->note_quiet(now - peer->spoke > QUIET);
    if (now - peer->heard > SILENCE) peer->end("the browser is silent");
    if (peer->state == RtcPeer::State::CONNECTING && now - peer->began > HANDSHAKE)
      peer->end("no direct way to the browser");
  }
}

}  // namespace kelbrin
