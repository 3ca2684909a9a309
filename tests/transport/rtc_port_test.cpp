// The server's end of data channels against what anybody may send to its port. Whole connections
// are checked with a real browser.
#include "transport/rtc_port.h"

#include <random>

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include "transport/ice_check.h"
#include "transport/ip_socket.h"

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

TEST(RtcPort, datagrams_of_any_shape_do_no_harm) {
  RtcPort port;
  ASSERT_EQ(port.open(0).reason(), "");
  const auto peer = port.answer({{"type", "offer"}, {"sdp", OFFER}});
  ASSERT_TRUE(peer);
  const int stranger = open_socket(SOCK_DGRAM | SOCK_NONBLOCK);
  sockaddr_in6 to{};
  to.sin6_family = AF_INET6;
  to.sin6_port = htons(static_cast<uint16_t>(port.port()));
  to.sin6_addr.s6_addr[10] = to.sin6_addr.s6_addr[11] = 0xFF;
  to.sin6_addr.s6_addr[12] = 127, to.sin6_addr.s6_addr[15] = 1;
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

}  // namespace
}  // namespace kelbrin
