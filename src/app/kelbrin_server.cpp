// links: server
// The development server. It makes its certificate and storage by itself.
#include <climits>
#include <csignal>
#include <cstdlib>
#include <optional>

#include <arpa/inet.h>
#include <fcntl.h>
#include <malloc.h>
#include <sys/file.h>
#include <unistd.h>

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
    {"storage", "--storage=FILE     of the world; its certificate stays in the user's folder"},
    {"bots", "--bots=8           computer generals"},
    {"admin", "--admin=NAME       may moderate; repeats; signed up from this machine"},
    {"relief", ""},  // the world with hills and lakes; players start the game with it, too
    {"server", ""},  // what chose this program
};

// The certificate of the last run, or a new one. Clients on this machine trust it through the
// user's folder, all others know its fingerprint: no other one takes its place only because it
// cannot be read.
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

// What the switches and the folders around say; or what about them loses the world, or never works.
Result<ServerSetup> read_setup(const CommandLine& line) {
  ServerSetup setup{.bots = 8, .admins = line.values("admin")};
  int web_port = setup.links.rtc_port = WebGate::PORT;
  const struct {
    const char* name;
    int most;
    int& value;
  } numbers[] = {{"port", 65535, setup.links.port},
                 {"ws-port", 65535, web_port},
                 {"rtc-port", 65535, setup.links.rtc_port},
                 {"bots", 1000, setup.bots}};
  for (const auto& [name, most, value] : numbers) {
    if (!line.has(name)) continue;
    const int64_t given = read_whole(line.value(name), -1);
    if (given < 0 || given > most)
      return Failure(fill("--%s= takes a number from 0 to %d", {name, most}));
    value = static_cast<int>(given);
  }
  if (web_port) setup.links.web_port = web_port;

  setup.links.rtc_ip = line.value("rtc-ip");
  in_addr address{};
  if (line.has("rtc-ip") && (inet_pton(AF_INET, setup.links.rtc_ip.c_str(), &address) != 1 ||
                             address.s_addr == INADDR_ANY))
    return Failure("--rtc-ip= takes the IPv4 address at which browsers reach this server");

  // An empty name would be a file that ends with the server.
  if (line.has("storage") && line.value("storage").empty())
    return Failure("--storage= takes a file");

  if (!packaged_files().exists("maps"))
    return Failure("the folder \"assets\" is missing beside this program");
  if (const Failure failure = user_files().make_folder(""))
    return failure.about(user_files().root());
  setup.storage =
      line.has("storage") ? line.value("storage") : user_files().full_path("server.sqlite");
  // Of several servers that start here for the first time, one makes it for all.
  const int folder = open(user_files().root().c_str(), O_RDONLY | O_CLOEXEC);
  flock(folder, LOCK_EX);
  Result<ServerCertificate> own = certificate();
  close(folder);
  if (!own) return own.failure();
  setup.links.certificate = *std::move(own);
  return setup;
}

}  // namespace

int main(int count, char** words) {
  // Long messages come and go: their memory returns to the system with them.
  mallopt(M_MMAP_THRESHOLD, 32 << 10);
  std::signal(SIGPIPE, SIG_IGN);  // who reads the log may be gone first
  const CommandLine line(count, words);
  set_command_line(line);
  if (const auto code = answer_help(line, SWITCHES)) return *code;
  if (line.has("relief")) WorldMap::set_flat(false);
  const Result<ServerSetup> setup = read_setup(line);
  GameServer server;
  if (const Failure failure = setup ? server.start(*setup) : setup.failure()) {
    log_error("server", failure.reason());
    return 1;
  }
  for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, stop);
  // A terminal that is closed ends the server like a stop by hand, unless "nohup" has started it.
  if (std::signal(SIGHUP, stop) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);
  log_info("server", fill("ready on port %d, browsers on %d, storage in %s",
                          {server.port(), server.web_port(), whole_path(setup->storage)}));
  // An owner who has kept one there learns that its disk is missing.
  if (server.is_new()) log_info("server", "nobody has signed up there yet: a new world begins");
  say_how_to_join(server, setup->links.certificate);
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
