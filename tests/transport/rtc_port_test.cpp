// The server's end of data channels against what anybody may send to its port. Whole connections
// are checked with a real browser.
#include "transport/rtc_port.h"

#include <random>

#include <gtest/gtest.h>
#include <malloc.h>
#include <openssl/hmac.h>
#include <sys/socket.h>
#include <unistd.h>

#include "core/digest.h"
#include "fast_clock.h"
#include "transport/ice_check.h"
#include "transport/ip_socket.h"
#include "transport/tls.h"
#include "wait.h"

namespace kelbrin {
namespace {

// The sample request of RFC 5769, 2.1.
const std::string REQUEST(
    "\x00\x01\x00\x58\x21\x12\xa4\x42\xb7\xe7\xa7\x01\xbc\x34\xd6\x86\xfa\x87\xdf\xae"
    "\x80\x22\x00\x10STUN test client\x00\x24\x00\x04\x6e\x00\x01\xff"
    "\x80\x29\x00\x08\x93\x2f\xf9\xb1\x51\x26\x3b\x36\x00\x06\x00\x09"
    "evtj:h6vY   "
    "\x00\x08\x00\x14\x9a\xea\xa7\x0c\xbf\xd8\xcb\x56\x78\x1e\xf2\xb5\xb2\xd3\xf2\x49\xc1\xb5\x71"
    "\xa2\x80\x28\x00\x04\xe5\x7a\x3b\xcf",
    108);
const std::string PASSWORD = "VOkJxbRl1RmTxUk/WvJxBt";

TEST(RtcPort, questions_count_only_with_the_right_signature) {
  const auto check = read_ice_check(REQUEST);
  ASSERT_TRUE(check);
  EXPECT_EQ(check->user, "evtj:h6vY");
  EXPECT_TRUE(is_signed(*check, PASSWORD));
  EXPECT_FALSE(is_signed(*check, "another password"));

  for (size_t length = 0; length < REQUEST.size(); ++length) {
    EXPECT_FALSE(read_ice_check(REQUEST.substr(0, length))) << length;
  }
  std::string changed = REQUEST;
  changed[62] ^= 1;  // a letter of the name
  const auto forged = read_ice_check(changed);
  EXPECT_TRUE(!forged || !is_signed(*forged, PASSWORD));
}

const std::string OFFER =
    "v=0\r\na=mid:0\r\na=fingerprint:sha-256 " + std::string(95, 'A') + "\r\n";

TEST(RtcPort, offers_that_make_no_sense_get_no_answer) {
  RtcPort port;
  EXPECT_FALSE(port.answer({{"type", "offer"}, {"sdp", OFFER}})) << "it is not open";
  ASSERT_EQ(port.open(0).reason(), "");
  EXPECT_TRUE(port.answer({{"type", "offer"}, {"sdp", OFFER}}));
  for (const View<>& offer :
       {Dict(), Dict{{"type", "answer"}, {"sdp", OFFER}}, Dict{{"type", "offer"}, {"sdp", 7}},
        Dict{{"type", "offer"}, {"sdp", "a=mid:0\r\n"}},
        Dict{{"type", "offer"}, {"sdp", "a=mid:<&>\r\n" + OFFER}}}) {
    EXPECT_FALSE(port.answer(offer));
  }
}

sockaddr_in6 address_of(const RtcPort& port) {
  sockaddr_in6 to{};
  to.sin6_family = AF_INET6;
  to.sin6_port = htons(static_cast<uint16_t>(port.port()));
  to.sin6_addr.s6_addr[10] = to.sin6_addr.s6_addr[11] = 0xFF;
  to.sin6_addr.s6_addr[12] = 127, to.sin6_addr.s6_addr[15] = 1;
  return to;
}

TEST(RtcPort, datagrams_of_any_shape_do_no_harm) {
  RtcPort port;
  ASSERT_EQ(port.open(0).reason(), "");
  const auto peer = port.answer({{"type", "offer"}, {"sdp", OFFER}});
  ASSERT_TRUE(peer);
  const int stranger = open_socket(SOCK_DGRAM | SOCK_NONBLOCK);
  const sockaddr_in6 to = address_of(port);
  std::minstd_rand dice(1);
  for (int i = 0; i < 5000; ++i) {
    std::string bytes = REQUEST.substr(0, dice() % (REQUEST.size() + 1));
    if (i % 2) bytes.assign(dice() % 1500, '\0');
    for (int change = 0; change < 8 && !bytes.empty(); ++change) {
      bytes[dice() % bytes.size()] = static_cast<char>(dice());
    }
    if (i % 4 == 1 && !bytes.empty()) bytes[0] = static_cast<char>(20 + dice() % 44);
    send_datagram(stranger, {to}, bytes);
    if (i % 16 == 0) port.poll();
  }
  port.poll();
  char answer[1500];
  DatagramRoute from;
  EXPECT_LT(receive_datagram(stranger, from, answer, sizeof(answer)), 0) << "nobody was answered";
  EXPECT_EQ(peer->state(), RtcPeer::State::CONNECTING);
  close(stranger);
}

// A browser as far as encryption goes, with one socket for each of its ways.
class Browser : public DatagramWire {
 public:
  explicit Browser(RtcPort& port, int more_certificates = 0) : port_(port) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    X509_digest(read_certificate(own_.certificate).get(), EVP_sha256(), digest, &size);
    std::string hex = to_hex({reinterpret_cast<char*>(digest), size});
    for (size_t at = 2; at < hex.size(); at += 3) hex.insert(at, 1, ':');
    peer = port.answer(
        {{"type", "offer"}, {"sdp", "a=mid:0\r\na=fingerprint:sha-256 " + hex + "\r\n"}});
    use_certificate(context_.get(), own_);
    for (; more_certificates > 0; --more_certificates)
      SSL_CTX_add_extra_chain_cert(context_.get(), read_certificate(own_.certificate).release());
    ssl_.reset(SSL_new(context_.get()));
    connect_wire(ssl_.get(), *this);
    SSL_set_mtu(ssl_.get(), 1200);
    SSL_set_connect_state(ssl_.get());
    take_way(0);
  }
  ~Browser() {
    for (const int socket : sockets_) close(socket);
  }
  void take_way(size_t way) {
    while (sockets_.size() <= way) sockets_.push_back(open_socket(SOCK_DGRAM | SOCK_NONBLOCK));
    way_ = way;
  }
  // Does this way work? In the name of the peer that the server knows.
  void ask(const RtcPeer& name) {
    const std::string sdp = name.description().text("sdp");
    const auto value = [&sdp](std::string_view key) {
      const size_t from = sdp.find(key) + key.size();
      return sdp.substr(from, sdp.find('\r', from) - from);
    };
    const std::string user = value("ice-ufrag:"), password = value("ice-pwd:");
    std::string check("\0\1\0\x2C\x21\x12\xA4\x42twelve bytes\0\6\0\x10", 24);
    check += user;
    unsigned char digest[EVP_MAX_MD_SIZE];
    HMAC(EVP_sha1(), password.data(), static_cast<int>(password.size()),
         reinterpret_cast<const unsigned char*>(check.data()), check.size(), digest, nullptr);
    send(check + std::string("\0\x08\0\x14", 4) + std::string(digest, digest + 20));
  }
  void send(std::string_view datagram) override {
    send_datagram(sockets_[way_], {address_of(port_)}, datagram);
  }
  // True when the handshake is done before the time is over.
  bool shake_hands(double limit = 20) {
    return wait_until([&] { return SSL_do_handshake(ssl_.get()) == 1; },
                      [&] {
                        port_.poll();
                        char bytes[2048];
                        DatagramRoute from;
                        const ssize_t got =
                            receive_datagram(sockets_[way_], from, bytes, sizeof(bytes));
                        incoming = {bytes, got > 0 ? static_cast<size_t>(got) : 0};
                        SSL_do_handshake(ssl_.get());
                        incoming = {};
                      },
                      limit);
  }
  // How many datagrams the server has sent at once, after the first loss of them.
  int loses_an_answer() {
    const auto lose = [this] {
      int count = 0;
      char bytes[2048];
      for (DatagramRoute from; receive_datagram(sockets_[way_], from, bytes, sizeof(bytes)) > 0;)
        ++count;
      return count;
    };
    SSL_do_handshake(ssl_.get());
    port_.poll();
    lose();
    int count = 0;
    (void)wait_until([&] { return (count = lose()) > 0; }, [this] { port_.poll(); });
    return count;
  }
  // The server hears it only when their session is whole.
  bool says_goodbye() {
    SSL_shutdown(ssl_.get());
    port_.poll();
    return peer->state() == RtcPeer::State::CLOSED;
  }
  std::unique_ptr<RtcPeer> peer;

 private:
  RtcPort& port_;
  const ServerCertificate own_ = make_certificate("browser");
  const Held<SSL_CTX> context_ = make_context(DTLS_client_method());
  Held<SSL> ssl_;
  std::vector<int> sockets_;
  size_t way_ = 0;
};

TEST(RtcPort, no_forged_datagram_ends_or_diverts_a_session) {
  RtcPort port;
  ASSERT_EQ(port.open(0).reason(), "");
  Browser anna(port), eve(port);
  anna.ask(*anna.peer);
  ASSERT_TRUE(anna.shake_hands());
  anna.send({"\x17\xFE\xFD\0\1\0\0\0\0\0\7\0\2\1\1", 15});
  anna.ask(*eve.peer);  // as if Eve were there
  port.poll();
  EXPECT_TRUE(anna.says_goodbye());
}

// Some ask every five seconds, and some of their checks get lost.
TEST(RtcPort, nobody_takes_the_way_of_a_browser_whose_checks_get_lost) {
  FastClock time;
  const ClockInUse use(time);
  RtcPort port;
  ASSERT_EQ(port.open(0).reason(), "");
  Browser anna(port), eve(port);
  anna.ask(*anna.peer);
  ASSERT_TRUE(anna.shake_hands());
  time.hurry(12);
  anna.ask(*eve.peer);
  port.poll();
  EXPECT_TRUE(anna.says_goodbye());
}

// Some browsers take its messages only in their order, and would need all of them at once.
TEST(RtcPort, a_lost_answer_comes_again_as_one_datagram) {
  RtcPort port;
  ASSERT_EQ(port.open(0).reason(), "");
  Browser anna(port);
  anna.ask(*anna.peer);
  EXPECT_EQ(anna.loses_an_answer(), 1);
  EXPECT_TRUE(anna.shake_hands());
}

TEST(RtcPort, who_never_finishes_a_handshake_takes_up_little_memory) {
  RtcPort port;
  ASSERT_EQ(port.open(0).reason(), "");
  Browser eve(port);
  eve.ask(*eve.peer);
  eve.loses_an_answer();
  const size_t before = mallinfo2().uordblks;
  for (char number = 0; number < 100; ++number) {
    // Encrypted, before there is a key.
    eve.send(std::string("\x16\xFE\xFD\0\1\0\0\0\0\0", 10) + std::string{number, 0, 24} +
             std::string(24, '\2'));
    port.poll();
  }
  EXPECT_LT(mallinfo2().uordblks, before + (1 << 20));
}

TEST(RtcPort, nobody_is_heard_who_sends_a_hundred_certificates) {
  RtcPort port;
  ASSERT_EQ(port.open(0).reason(), "");
  Browser eve(port, 100);
  eve.ask(*eve.peer);
  EXPECT_FALSE(eve.shake_hands(0.2)) << "each may take the server some milliseconds";
  EXPECT_EQ(eve.peer->failure(), "no encryption");
}

TEST(RtcPort, only_ways_that_a_browser_still_asks_for_are_kept) {
  RtcPort port;
  ASSERT_EQ(port.open(0).reason(), "");
  Browser anna(port), eve(port);
  for (size_t way = 0; way < 33; ++way) {
    for (const size_t asked : {size_t(0), way}) {
      anna.take_way(asked), anna.ask(*anna.peer);
      eve.take_way(way), eve.ask(*eve.peer);
    }
  }
  port.poll();
  anna.take_way(0), eve.take_way(0);
  EXPECT_TRUE(anna.shake_hands());
  EXPECT_FALSE(eve.shake_hands(0.2)) << "all of them take up memory";
}

}  // namespace
}  // namespace kelbrin
