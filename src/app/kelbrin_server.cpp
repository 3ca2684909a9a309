// links: server
// The development server. It makes its certificate and storage by itself.
#include <csignal>
#include <optional>

#include <arpa/inet.h>
#include <malloc.h>

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/command_line.h"
#include "core/files.h"
#include "core/format.h"
#include "core/log.h"
#include "core/text.h"
#include "game/rules/world_map.h"
#include "server/game_server.h"
#include "transport/address.h"
#include "transport/certificate.h"
#include "transport/net_link.h"

using namespace kelbrin;

namespace {

volatile std::sig_atomic_t stopped = 0;
constexpr double FRAME = 1.0 / 40;
constexpr KnownSwitch SWITCHES[] = {
    {"port", "--port=10567       for players' games"},
    {"ws-port", "--ws-port=8770     for browsers; 0: none"},
    {"rtc-ip", "--rtc-ip=ADDRESS   public, for browsers' data channels"},
    {"rtc-port", "--rtc-port=8770    UDP, of these channels"},
    {"storage", "--storage=FILE     where everything is kept"},
    {"bots", "--bots=8           computer generals"},
    {"admin", "--admin=NAME       may moderate; repeats; signed up from this machine"},
    {"relief", ""},  // the world with hills and lakes; players start the game with it, too
    {"server", ""},  // what chose this program
};

// The certificate of the last run, or a new one. Clients on this machine trust it through the
// user's folder.
ServerCertificate certificate() {
  const auto written = user_files().read(NetLink::DEV_CERT),
             key = user_files().read(NetLink::DEV_KEY);
  if (written && key) return {*written, *key};
  const ServerCertificate made = make_certificate(TLS_NAME);
  Failure failure = user_files().write_private(NetLink::DEV_KEY, made.key);
  if (!failure) failure = user_files().write(NetLink::DEV_CERT, made.certificate);
  if (failure) log_error("server", "the certificate cannot be kept: " + failure.reason());
  return made;
}

// A whole number within limits; nothing, with a line about it, when the switch says anything else.
std::optional<int> number(const CommandLine& line, const char* name, int otherwise, int most) {
  if (!line.has(name)) return otherwise;
  const int64_t value = read_whole(line.value(name), -1);
  if (value >= 0 && value <= most) return static_cast<int>(value);
  log_error("server", fill("--%s= takes a number from 0 to %d", {name, most}));
  return std::nullopt;
}

void say_how_to_join(const GameServer& server, const ServerCertificate& certificate) {
  const char* world = WorldMap::flat() ? "" : " --relief";
  const std::string trust = fingerprint(certificate.certificate);
  // The server may have a user of its own, whose certificate others on this machine do not see.
  log_info("server", fill("join on this machine:  ./play --net=127.0.0.1:%d --trust=%s%s",
                          {server.port(), trust, world}));
  for (const std::string& address : machine_addresses()) {
    log_info("server", fill("join from elsewhere:   ./play --net=%s:%d --trust=%s%s",
                            {address, server.port(), trust, world}));
  }
}

}  // namespace

int main(int count, char** words) {
  // Long messages come and go: their memory returns to the system with them.
  mallopt(M_MMAP_THRESHOLD, 32 << 10);
  const CommandLine line(count, words);
  set_command_line(line);
  if (const auto code = answer_help(line, SWITCHES)) return *code;
  const auto port = number(line, "port", 10567, 65535),
             web_port = number(line, "ws-port", WebGate::PORT, 65535),
             rtc_port = number(line, "rtc-port", WebGate::PORT, 65535),
             bots = number(line, "bots", 8, 1000);
  if (!port || !web_port || !rtc_port || !bots) return 1;
  // An empty name would be a file that ends with the server.
  if (line.has("storage") && line.value("storage").empty()) {
    log_error("server", "--storage= takes a file");
    return 1;
  }
  if (in_addr address;
      line.has("rtc-ip") && inet_pton(AF_INET, line.value("rtc-ip").c_str(), &address) != 1) {
    log_error("server", "--rtc-ip= takes an IPv4 address, no name");
    return 1;
  }
  if (line.has("relief")) WorldMap::set_flat(false);
  ServerSetup setup;
  setup.storage =
      line.has("storage") ? line.value("storage") : user_files().full_path("server.sqlite");
  if (const Failure failure = user_files().make_folder("")) {
    log_error("server", failure.about(user_files().root()).reason());
    return 1;
  }
  setup.links.port = *port;
  if (*web_port) setup.links.web_port = *web_port;
  setup.links.rtc_port = *rtc_port;
  setup.links.rtc_ip = line.value("rtc-ip");
  setup.links.certificate = certificate();
  setup.bots = *bots;
  setup.admins = line.values("admin");

  GameServer server;
  if (const Failure failure = server.start(setup)) {
    log_error("server", failure.reason());
    return 1;
  }
  log_info("server", fill("ready on port %d, browsers on %d, storage in %s",
                          {server.port(), server.web_port(), setup.storage}));
  say_how_to_join(server, setup.links.certificate);
  // A terminal that is closed ends the server like a stop by hand.
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) std::signal(signal, [](int) { stopped = 1; });
  while (!stopped) {
    const double start = kelbrin::clock().steady();
    server.frame();
    server.wait(FRAME - (kelbrin::clock().steady() - start));
  }
  if (!server.stop()) {
    log_error("server", "stopped, but the last moments of play are lost");
    return 1;
  }
  log_info("server", "stopped");
  return 0;
}
