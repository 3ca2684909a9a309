// Whether this program plays online, and with which server.
#pragma once

#include <string>

#include "core/command_line.h"

namespace kelbrin::NetConfig {

inline constexpr const char* CONFIG_PATH = "data/content_host.cfg";
// Where neither the command line nor the packaged file names a server.
inline constexpr const char* DEFAULT_SERVER = "127.0.0.1:10567";

// This process is the game server: the client stays idle.
bool is_server(const CommandLine& line);
bool enabled(const CommandLine& line);
std::string server(const CommandLine& line);
// "--trust=": the fingerprint of a friend's server, whose certificate no authority has signed.
std::string trust(const CommandLine& line);
// With which test runs sign up: the environment's KELBRIN_TEST_PASSWORD, never a built-in one.
std::string test_password();

}  // namespace kelbrin::NetConfig
