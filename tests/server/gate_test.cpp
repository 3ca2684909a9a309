// How the gate shares its time between browsers.
#include <algorithm>

#include "server/web_gate.h"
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
  ASSERT_TRUE(gate.listen());
  std::vector<std::unique_ptr<WebSocket>> guests;
  for (int i = 0; i < 3; ++i) {
    guests.push_back(
        WebSocket::connect("ws://127.0.0.1:" + std::to_string(gate.listening_port()) + "/ws"));
  }
  const auto poll = [&] { std::ranges::for_each(guests, [](auto& guest) { guest->poll(); }); };
  const auto open = [](const auto& guest) { return guest->state() == WebSocket::State::OPEN; };
  ASSERT_TRUE(wait_until([&] { return std::ranges::all_of(guests, open); },
                         [&] { gate.process(), poll(); }));
  for (int i = 0; i < 50; ++i) guests[0]->send("more"), guests[2]->send("more");
  guests[1]->send("hello");
  poll();
  for (size_t frame = 0; frame < guests.size(); ++frame) gate.process();
  EXPECT_EQ(std::ranges::count(heard, "hello"), 1);
}

}  // namespace
}  // namespace kelbrin
