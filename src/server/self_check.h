// Plays a browser and an ENet client against a running server and reports what works.
#pragma once

#include <functional>
#include <string>

namespace kelbrin::SelfCheck {

inline constexpr int PORT = 8779, WEB_PORT = 8778;
inline constexpr double ANSWER_SECONDS = 10;

struct Setup {
  int port = PORT;  // ENet
  int web_port = WEB_PORT;
  std::string password;            // for the accounts that it signs up
  std::function<void()> on_frame;  // while it waits
};

// The number of failed checks.
int run(const Setup& setup);

}  // namespace kelbrin::SelfCheck
