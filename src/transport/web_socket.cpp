// The WebSocket protocol (RFC 6455) over a non-blocking stream.
#include "transport/web_socket.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

#include <arpa/inet.h>
#include <errno.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "core/clock.h"
#include "core/digest.h"
#include "core/text.h"
#include "transport/address.h"
#include "transport/ip_socket.h"
#include "transport/message_pack.h"
#include "transport/tls.h"

namespace kelbrin {

namespace {

constexpr size_t MOST_HEADER_BYTES = 16 << 10;
constexpr uint8_t CONTINUATION = 0, TEXT = 1, BINARY = 2, CLOSE = 8, PING = 9, PONG = 10;
constexpr uint8_t PACKED = 0x40;       // beside the kind of a message's first frame
constexpr size_t WORTH_PACKING = 160;  // bytes

std::string accept_text(std::string_view key) {
  const std::string joined = std::string(key) + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned length = 0;
  EVP_Digest(joined.data(), joined.size(), digest, &length, EVP_sha1(), nullptr);
  return base64({reinterpret_cast<char*>(digest), length});
}

// The value of a header field, names compared without regard to case.
std::string header(std::string_view headers, std::string_view name) {
  for (const std::string& line : split(headers, '\n')) {
    const size_t colon = line.find(':');
    if (colon != std::string::npos && same_name(line.substr(0, colon), name)) {
      return trimmed(std::string_view(line).substr(colon + 1));
    }
  }
  return {};
}

// A peer that vanished without a word is noticed within half a minute.
void set_up_socket(int socket) {
  const int on = 1, quiet = 10, between = 5, tries = 4;  // seconds
  fcntl(socket, F_SETFL, fcntl(socket, F_GETFL, 0) | O_NONBLOCK);
  setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
  setsockopt(socket, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof(on));
  setsockopt(socket, IPPROTO_TCP, TCP_KEEPIDLE, &quiet, sizeof(quiet));
  setsockopt(socket, IPPROTO_TCP, TCP_KEEPINTVL, &between, sizeof(between));
  setsockopt(socket, IPPROTO_TCP, TCP_KEEPCNT, &tries, sizeof(tries));
}

// As browsers send everything; the same way back.
void mask(char* bytes, size_t length, std::string_view key) {
  uint64_t keys;
  std::memcpy(&keys, key.data(), 4);
  std::memcpy(reinterpret_cast<char*>(&keys) + 4, key.data(), 4);
  size_t i = 0;
  for (uint64_t eight; i + 8 <= length; i += 8) {
    std::memcpy(&eight, bytes + i, 8);
    eight ^= keys;
    std::memcpy(bytes + i, &eight, 8);
  }
  for (; i < length; ++i) bytes[i] = static_cast<char>(bytes[i] ^ key[i & 3]);
}

// A long message leaves no room behind.
void rest(std::string& buffer) {
  constexpr size_t KEPT = 4 << 10;
  if (buffer.empty() && buffer.capacity() > KEPT) buffer = std::string();
}

}  // namespace

// The bytes below: name look-up, TCP and, where asked for, TLS.
class WebSocket::Stream {
 public:
  enum class Result { READY, WAIT, FAILED };

  explicit Stream(int socket) : socket_(socket) { set_up_socket(socket); }
  Stream(const HostPort& target, bool secure)
      : lookup_(target), host_(target.host), secure_(secure) {}
  ~Stream() {
    if (socket_ >= 0) ::close(socket_);
  }

  Result connect(std::string& failure) {
    if (lookup_) {
      if (!lookup_->done()) return Result::WAIT;
      const sockaddr_in6* address = lookup_->address();
      if (!address) {
        failure = "unknown host " + host_;
        return Result::FAILED;
      }
      socket_ = open_socket(SOCK_STREAM);
      set_up_socket(socket_);
      const int result = connect_socket(socket_, *address);
      lookup_.reset();
      if (result != 0 && errno != EINPROGRESS) {
        failure = std::strerror(errno);
        return Result::FAILED;
      }
      connecting_ = true;
    }
    if (connecting_) {
      pollfd wait{socket_, POLLOUT, 0};
      if (::poll(&wait, 1, 0) == 0) return Result::WAIT;
      int error = 0;
      socklen_t size = sizeof(error);
      getsockopt(socket_, SOL_SOCKET, SO_ERROR, &error, &size);
      if (error != 0) {
        failure = std::strerror(error);
        return Result::FAILED;
      }
      connecting_ = false;
      if (secure_) start_tls();
    }
    if (ssl_ && !SSL_is_init_finished(ssl_.get())) {
      ERR_clear_error();
      const int result = SSL_connect(ssl_.get());
      if (result == 1) return Result::READY;
      const int error = SSL_get_error(ssl_.get(), result);
      if (error == SSL_ERROR_WANT_READ || error == SSL_ERROR_WANT_WRITE) return Result::WAIT;
      const long verdict = SSL_get_verify_result(ssl_.get());
      failure = verdict != X509_V_OK
                    ? std::string("certificate refused: ") + X509_verify_cert_error_string(verdict)
                    : "no secure connection";
      return Result::FAILED;
    }
    return Result::READY;
  }

  int number() const { return socket_; }
  // Bytes moved; 0 when it has to wait, -1 at the end of the stream.
  ssize_t read(char* data, size_t size) {
    if (!ssl_) {
      const ssize_t got = recv(socket_, data, size, 0);
      if (got > 0) return got;
      return got < 0 && (errno == EAGAIN || errno == EWOULDBLOCK || errno == EINTR) ? 0 : -1;
    }
    return tls_result(SSL_read(ssl_.get(), data, static_cast<int>(size)));
  }
  // More follows at once.
  ssize_t write(std::string_view bytes, bool more = false) {
    if (!ssl_) {
      const int flags = more ? MSG_NOSIGNAL | MSG_MORE : MSG_NOSIGNAL;
      const ssize_t sent = ::send(socket_, bytes.data(), bytes.size(), flags);
      if (sent >= 0) return sent;
      return errno == EAGAIN || errno == EWOULDBLOCK || errno == EINTR ? 0 : -1;
    }
    return tls_result(SSL_write(ssl_.get(), bytes.data(),
                                static_cast<int>(std::min<size_t>(bytes.size(), 16384))));
  }

 private:
  void start_tls() {
    const Held<SSL_CTX> context(SSL_CTX_new(TLS_client_method()));
    SSL_CTX_set_min_proto_version(context.get(), TLS1_2_VERSION);
    SSL_CTX_set_default_verify_paths(context.get());
    SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
    SSL_CTX_set_mode(context.get(),
                     SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    ssl_.reset(SSL_new(context.get()));
    SSL_set_fd(ssl_.get(), socket_);
    SSL_set_tlsext_host_name(ssl_.get(), host_.c_str());
    SSL_set1_host(ssl_.get(), host_.c_str());
  }
  ssize_t tls_result(int result) {
    if (result > 0) return result;
    const int error = SSL_get_error(ssl_.get(), result);
    ERR_clear_error();
    return error == SSL_ERROR_WANT_READ || error == SSL_ERROR_WANT_WRITE ? 0 : -1;
  }

  std::optional<NameLookup> lookup_;
  std::string host_;
  bool secure_ = false, connecting_ = false;
  int socket_ = -1;
  Held<SSL> ssl_;
};

WebSocket::WebSocket(WebSocketLimits limits) : limits_(limits), shaking_since_(clock().steady()) {}
WebSocket::~WebSocket() = default;

std::unique_ptr<WebSocket> WebSocket::connect(const std::string& url, WebSocketLimits limits) {
  const bool secure = url.starts_with("wss://");
  if (!secure && !url.starts_with("ws://")) return nullptr;
  HostPort target = split_address(url);
  if (target.port == 0) target.port = secure ? 443 : 80;
  if (target.host.empty()) return nullptr;
  const size_t path = url.find('/', secure ? 6 : 5);
  std::unique_ptr<WebSocket> made(new WebSocket(limits));
  made->host_ = target.host + ":" + std::to_string(target.port);
  made->path_ = path == std::string::npos ? "/" : url.substr(path);
  made->key_ = base64(random_bytes(16));
  made->stream_ = std::make_unique<Stream>(target, secure);
  return made;
}

std::unique_ptr<WebSocket> WebSocket::accept(int socket, WebSocketLimits limits) {
  std::unique_ptr<WebSocket> made(new WebSocket(limits));
  made->server_ = true;
  made->peer_address_ = address_text(remote_address(socket));
  made->stream_ = std::make_unique<Stream>(socket);
  return made;
}

void WebSocket::end(std::string reason) {
  if (state_ == State::CLOSED) return;
  state_ = State::CLOSED;
  failure_ = std::move(reason);
  stream_.reset();
  input_.clear();
  read_ = 0;
  output_.clear();
  sent_ = 0;
}

int WebSocket::number() const {
  return stream_ ? stream_->number() : -1;
}

void WebSocket::poll() {
  if (state_ == State::CLOSED) return;
  // Neither a greeting nor a goodbye may take for ever.
  if ((state_ == State::CONNECTING || closing_) &&
      clock().steady() - shaking_since_ > limits_.handshake_time)
    return end("no answer");
  if (state_ == State::CONNECTING && !server_ && !requested_) {
    std::string failure;
    const auto result = stream_->connect(failure);
    if (result == Stream::Result::FAILED) return end(failure);
    if (result == Stream::Result::WAIT) return;
    output_ = "GET " + path_ + " HTTP/1.1\r\nHost: " + host_ +
              "\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Version: "
              "13\r\nSec-WebSocket-Key: " +
              key_ + "\r\nSec-WebSocket-Extensions: " + std::string(PACKING) + "\r\n\r\n";
    requested_ = true;
  }

  // Read no more than one message's worth ahead, so that a fast sender fills its own buffers, not
  // ours.
  constexpr size_t LONGEST_HEAD = 14;  // of a frame
  bool ended = false;
  while (input_.size() < limits_.inbound_bytes + LONGEST_HEAD) {
    char bytes[64 << 10];
    const ssize_t got = stream_->read(bytes, sizeof(bytes));
    if (got <= 0) {
      ended = got < 0;
      break;
    }
    if (closing_) break;  // nobody listens any more
    input_.append(bytes, static_cast<size_t>(got));
    if (static_cast<size_t>(got) < sizeof(bytes)) break;
  }
  if (state_ == State::CONNECTING) server_ ? read_request() : read_response();
  if (state_ == State::OPEN) read_frames();
  if (state_ == State::CLOSED) return;
  if (ended) return end("the connection was closed");

  rest(input_);
  flush();
}

void WebSocket::flush() {
  if (state_ == State::CLOSED || !write_waiting()) return;
  // What has left is cut off when that is worth moving the rest.
  if (sent_ >= unsent()) output_.erase(0, std::exchange(sent_, 0));
  rest(output_);
  if (closing_ && output_.empty()) end("closed");
}

void WebSocket::read_request() {
  const size_t finish = input_.find("\r\n\r\n");
  if (finish == std::string::npos) {
    if (input_.size() > MOST_HEADER_BYTES) end("the request is too long");
    return;
  }
  const std::string head = input_.substr(0, finish);
  input_.erase(0, finish + 4);
  const auto words = split(head.substr(0, head.find("\r\n")), ' ');
  const std::string key = header(head, "Sec-WebSocket-Key");
  if (words.size() == 3 && words[0] == "GET" && key.empty()) {
    // A page asks whether its host has a game server.
    output_ += "HTTP/1.1 204 No Content\r\nConnection: close\r\n\r\n";
    closing_ = true;
    return;
  }
  if (words.size() != 3 || words[0] != "GET" || key.empty() ||
      header(head, "Sec-WebSocket-Version") != "13" ||
      to_lower(header(head, "Upgrade")) != "websocket") {
    return end("not a WebSocket request");
  }
  request_path_ = words[1];
  packs_ = offers_packing(header(head, "Sec-WebSocket-Extensions"));
  output_ +=
      "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: "
      "Upgrade\r\nSec-WebSocket-Accept: " +
      accept_text(key) + "\r\n";
  if (packs_) output_ += "Sec-WebSocket-Extensions: " + std::string(PACKING) + "\r\n";
  output_ += "\r\n";
  state_ = State::OPEN;
}

void WebSocket::read_response() {
  const size_t finish = input_.find("\r\n\r\n");
  if (finish == std::string::npos) {
    if (input_.size() > MOST_HEADER_BYTES) end("the answer is too long");
    return;
  }
  const std::string head = input_.substr(0, finish);
  input_.erase(0, finish + 4);
  if (!head.starts_with("HTTP/1.1 101") ||
      header(head, "Sec-WebSocket-Accept") != accept_text(key_)) {
    return end("the server speaks no WebSocket: " + head.substr(0, head.find("\r\n")));
  }
  packs_ = offers_packing(header(head, "Sec-WebSocket-Extensions"));
  state_ = State::OPEN;
}

void WebSocket::read_frames() {
  while (state_ == State::OPEN && !closing_ && read_frame()) {
  }
  input_.erase(0, std::exchange(read_, 0));
}

bool WebSocket::read_frame() {
  const std::string_view input = std::string_view(input_).substr(read_);
  const auto byte = [&](size_t at) { return static_cast<uint8_t>(input[at]); };
  if (input.size() < 2) return false;
  const uint8_t kind = byte(0) & 15;
  const bool last = byte(0) & 0x80, masked = byte(1) & 0x80;
  uint64_t length = byte(1) & 0x7F;
  size_t at = 2;
  const size_t more = length == 126 ? 2 : length == 127 ? 8 : 0;
  if (input.size() < at + more) return false;
  if (more) {
    length = 0;
    for (size_t i = 0; i < more; ++i) length = length << 8 | byte(at + i);
    at += more;
  }
  // Browsers mask everything they send, servers nothing; control frames are short and whole.
  const uint8_t marks = byte(0) & 0x70;
  const bool packed = packs_ && marks == PACKED && (kind == TEXT || kind == BINARY);
  if ((marks && !packed) || masked != server_ || (kind >= CLOSE && (!last || length > 125))) {
    end("broken frame");
    return false;
  }
  if (length > limits_.inbound_bytes || message_.size() + length > limits_.inbound_bytes) {
    end("the message is too long");
    return false;
  }
  const size_t key = at;
  if (masked) at += 4;
  if (input.size() < at + length) {
    input_.reserve(read_ + at + length);
    return false;
  }
  std::string payload(input.substr(at, length));
  if (masked) mask(payload.data(), payload.size(), input.substr(key, 4));
  read_ += at + length;

  switch (kind) {
    case TEXT:
    case BINARY:
    case CONTINUATION:
      if ((kind == CONTINUATION) != (message_kind_ != 0)) {
        end("broken frame");
        return false;
      }
      if (kind != CONTINUATION) message_kind_ = kind, message_packed_ = packed;
      if (message_.empty()) {
        message_ = std::move(payload);
      } else {
        message_ += payload;
      }
      if (last) {
        message_kind_ = 0;
        if (message_packed_) {
          auto text = unpack_message(message_, limits_.inbound_bytes);
          if (!text) return end("the message is too long or broken"), false;
          message_ = std::move(*text);
        }
        take_message(std::exchange(message_, {}));
      }
      return state_ == State::OPEN;
    case PING:
      write_frame(PONG, payload);
      return true;
    case PONG:
      return true;
    case CLOSE:
      say_goodbye(payload.substr(0, 2));
      return false;
    default:
      end("broken frame");
      return false;
  }
}

void WebSocket::write_frame(uint8_t kind, std::string_view payload) {
  // Answers to pings pile up like messages.
  if (unsent() + payload.size() > limits_.outbound_bytes) return end("the other end does not read");
  output_ += static_cast<char>(0x80 | kind);
  const uint8_t mask_bit = server_ ? 0 : 0x80;
  const size_t length = payload.size();
  if (length < 126) {
    output_ += static_cast<char>(mask_bit | length);
  } else {
    const int bytes = length < 65536 ? 2 : 8;
    output_ += static_cast<char>(mask_bit | (bytes == 2 ? 126 : 127));
    for (int i = bytes - 1; i >= 0; --i) output_ += static_cast<char>(uint64_t{length} >> (8 * i));
  }
  if (server_) return write_payload(payload);
  const std::string key = random_bytes(4);
  output_ += key;
  output_ += payload;
  mask(output_.data() + output_.size() - length, length, key);
}

// A long one goes to the system as it is, without another copy, unless earlier ones wait.
void WebSocket::write_payload(std::string_view payload) {
  constexpr size_t LONG = 16 << 10;
  if (payload.size() >= LONG) {
    if (!write_waiting(true)) return;
    if (unsent() == 0) {
      const ssize_t sent = stream_->write(payload);
      if (sent < 0) return end("the connection was closed");
      output_.clear();
      sent_ = 0;
      payload.remove_prefix(static_cast<size_t>(sent));
    }
  }
  output_ += payload;
}

bool WebSocket::write_waiting(bool more_follows) {
  while (unsent() > 0) {
    const ssize_t sent = stream_->write(std::string_view(output_).substr(sent_), more_follows);
    if (sent < 0) end("the connection was closed");
    if (sent <= 0) break;
    sent_ += static_cast<size_t>(sent);
  }
  return state_ != State::CLOSED;
}

void WebSocket::send(std::string_view text, bool secret) {
  if (state_ != State::OPEN || closing_) return;
  // What clients say is short, and holds keys and passwords.
  if (packs_ && server_ && !secret && text.size() >= WORTH_PACKING) {
    if (const auto packed = pack_message(text); !packed.empty())
      return write_frame(TEXT | PACKED, packed);
  }
  write_frame(TEXT, text);
}

void WebSocket::say_goodbye(std::string_view reason) {
  write_frame(CLOSE, reason);
  closing_ = true;
  shaking_since_ = clock().steady();
}

void WebSocket::close(uint16_t code) {
  if (state_ != State::OPEN) return end("closed");
  if (closing_) return;
  const char bytes[2] = {static_cast<char>(code >> 8), static_cast<char>(code)};
  say_goodbye({bytes, 2});
  poll();
}

WebSocketListener::~WebSocketListener() {
  if (socket_ >= 0) ::close(socket_);
}

Failure WebSocketListener::listen(int port) {
  socket_ = open_socket(SOCK_STREAM | SOCK_NONBLOCK);
  if (socket_ < 0) return std::strerror(errno);
  const int on = 1;
  setsockopt(socket_, SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
  sockaddr_in6 own{};
  own.sin6_family = AF_INET6;
  own.sin6_port = htons(static_cast<uint16_t>(port));
  inet_pton(AF_INET6, "::ffff:127.0.0.1", &own.sin6_addr);
  if (bind_socket(socket_, own) != 0 || ::listen(socket_, SOMAXCONN) != 0) {
    const Failure failure = port_failure(port);
    ::close(std::exchange(socket_, -1));
    return failure;
  }
  port_ = ntohs(own_address(socket_).sin6_port);
  return {};
}

std::unique_ptr<WebSocket> WebSocketListener::take(WebSocketLimits limits) {
  if (socket_ < 0) return nullptr;
  const int connection = accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK);
  return connection < 0 ? nullptr : WebSocket::accept(connection, limits);
}

}  // namespace kelbrin
