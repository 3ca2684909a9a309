// How the gate shares its time between browsers, and whom it asks for data channels.
#include <algorithm>

#include "core/clock.h"
#include "server/web_gate.h"
#include "transport/rtc_frames.h"
#include "wait.h"

namespace kelbrin {
namespace {

TEST(WebGate, nobody_waits_for_those_who_send_the_most) {
  WebGate gate;
  gate.port = 0;
  std::vector<std::string> heard;
  gate.on_open = [](WebSocket&, const std::string&) {};
  gate.on_close = [](WebSocket&) {};
  gate.on_data = [&heard](WebSocket&, const std::string& message) {
    heard.push_back(message);
    usleep(20'000);  // longer than all that a frame has for them
  };
  ASSERT_EQ(gate.listen().reason(), "");
  std::vector<std::unique_ptr<WebSocket>> guests;
  const std::string address =
      "ws://127.0.0.1:" + std::to_string(gate.listening_port()) + "/ws?ip=203.0.113.";
  for (int i = 0; i < 8; ++i) guests.push_back(WebSocket::connect(address + "7"));
  guests.push_back(WebSocket::connect(address + "8"));
  const auto poll = [&] { std::ranges::for_each(guests, [](auto& guest) { guest->poll(); }); };
  const auto open = [](const auto& guest) { return guest->state() == WebSocket::State::OPEN; };
  ASSERT_TRUE(wait_until([&] { return std::ranges::all_of(guests, open); },
                         [&] { gate.process(), poll(); }));
  for (int i = 0; i < 50; ++i) {
    for (size_t flood = 0; flood < 7; ++flood) guests[flood]->send("more");
  }
  guests[7]->send("from there, too");
  poll();
  gate.process();
  guests[8]->send("hello");
  poll();
  // Another household is next; within one its links take turns.
  for (int frame = 0; frame < 2; ++frame) gate.process();
  EXPECT_EQ(std::ranges::count(heard, "hello"), 1);
  for (int frame = 0; frame < 8; ++frame) gate.process();
  EXPECT_EQ(std::ranges::count(heard, "from there, too"), 1);
}

TEST(WebGate, who_leaves_a_page_early_takes_the_data_channels_from_nobody_for_long) {
  ManualClock time;
  const ClockInUse in_use(time);
  WebGate gate;
  gate.port = 0;
  gate.rtc_ip = "127.0.0.1";
  int here = 0;
  gate.on_open = [&](WebSocket& socket, const std::string&) {
    ++here;
    gate.rtc_invite(socket);
    gate.send_game(socket, "hello");
  };
  gate.on_close = [&](WebSocket&) { --here; };
  gate.on_data = [](WebSocket&, const std::string&) {};
  ASSERT_EQ(gate.listen().reason(), "");
  // Stays for so many seconds; answers whether he was asked for data channels.
  const auto visit = [&](double seconds) {
    const auto guest = WebSocket::connect(
        "ws://127.0.0.1:" + std::to_string(gate.listening_port()) + "/ws?ip=203.0.113.7");
    const auto frame = [&] { gate.process(), gate.flush(), guest->poll(); };
    std::string first;
    EXPECT_TRUE(wait_until([&] { return !(first = guest->next()).empty(); }, frame));
    time.advance(seconds);
    guest->close();
    EXPECT_TRUE(wait_until([&] { return here == 0; }, frame));
    return first != "hello";
  };
  EXPECT_TRUE(visit(2));
  EXPECT_FALSE(visit(2)) << "a browser without data channels comes back at once";
  time.advance(WebGate::RTC_SHORT_REST);
  EXPECT_TRUE(visit(10)) << "he may only have left the page";
  time.advance(WebGate::RTC_SHORT_REST);
  EXPECT_FALSE(visit(2)) << "he has tried it";
  time.advance(WebGate::RTC_REST);
  EXPECT_TRUE(visit(2));
}

TEST(WebGate, an_invitation_is_good_for_one_handshake) {
  WebGate gate;
  gate.port = 0;
  gate.on_open = [&gate](WebSocket& socket, const std::string&) { gate.rtc_invite(socket); };
  gate.on_close = [](WebSocket&) {};
  gate.on_data = [](WebSocket&, const std::string&) {};
  ASSERT_EQ(gate.listen().reason(), "");
  const auto guest =
      WebSocket::connect("ws://127.0.0.1:" + std::to_string(gate.listening_port()) + "/ws");
  const auto hear = [&](const char* what) {
    return wait_until([&] { return rtc_parse(guest->next()).has(what); },
                      [&] { gate.process(), gate.flush(), guest->poll(); }, 1);
  };
  ASSERT_TRUE(hear("start"));
  const std::string offer =
      rtc_signal({{"type", "offer"},
                  {"sdp", "a=mid:0\r\na=fingerprint:sha-256 " + std::string(95, 'A') + "\r\n"}});
  guest->send(offer);
  EXPECT_TRUE(hear("sdp"));
  guest->send(offer);
  EXPECT_FALSE(hear("sdp")) << "each one keeps the server busy";
}

}  // namespace
}  // namespace kelbrin
