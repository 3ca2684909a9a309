// links: server
// The development server. It makes its certificate and storage by itself.
#include <climits>
#include <csignal>
#include <cstdlib>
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
void stop(int) {
  stopped = 1;
}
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
// user's folder, all others know its fingerprint: it is never replaced.
Result<ServerCertificate> certificate() {
  const Folder& files = user_files();
  const auto written = files.read(NetLink::DEV_CERT), key = files.read(NetLink::DEV_KEY);
  if (written && key) return ServerCertificate{*written, *key};
  if (!written && files.exists(NetLink::DEV_CERT))
    return written.failure().about(files.full_path(NetLink::DEV_CERT));
  if (!key && files.exists(NetLink::DEV_KEY))
    return key.failure().about(files.full_path(NetLink::DEV_KEY));
  const ServerCertificate made = make_certificate(TLS_NAME);
  Failure failure = files.write_private(NetLink::DEV_KEY, made.key);
  if (!failure) failure = files.write(NetLink::DEV_CERT, made.certificate);
  if (failure) return failure.about("the certificate cannot be kept");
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

// Of a file that may have been named from the folder in which the program was started.
std::string whole_path(const std::string& file) {
  char path[PATH_MAX];
  return realpath(file.c_str(), path) ? path : file;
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
  std::signal(SIGPIPE, SIG_IGN);  // who reads the log may be gone first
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
  if (in_addr address{};
      line.has("rtc-ip") && (inet_pton(AF_INET, line.value("rtc-ip").c_str(), &address) != 1 ||
                             address.s_addr == INADDR_ANY)) {
    log_error("server", "--rtc-ip= takes the IPv4 address at which browsers reach this server");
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
  const Result<ServerCertificate> own = certificate();
  if (!own) {
    log_error("server", own.failure().reason());
    return 1;
  }
  setup.links.certificate = *own;
  setup.bots = *bots;
  setup.admins = line.values("admin");

  GameServer server;
  if (const Failure failure = server.start(setup)) {
    log_error("server", failure.reason());
    return 1;
  }
  log_info("server", fill("ready on port %d, browsers on %d, storage in %s",
                          {server.port(), server.web_port(), whole_path(setup.storage)}));
  say_how_to_join(server, setup.links.certificate);
  for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, stop);
  // A terminal that is closed ends the server like a stop by hand, unless "nohup" has started it.
  if (std::signal(SIGHUP, stop) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);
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
