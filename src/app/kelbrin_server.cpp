// links: server
// The development server. It makes its certificate and storage by itself.
#include <csignal>
#include <ctime>

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/command_line.h"
#include "core/files.h"
#include "core/format.h"
#include "core/log.h"
#include "core/text.h"
#include "server/game_server.h"
#include "transport/dev_certificate.h"
#include "transport/net_link.h"

using namespace kelbrin;

namespace {

volatile std::sig_atomic_t stopped = 0;
constexpr double FRAME = 1.0 / 40;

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

int number(const CommandLine& line, const char* name, int otherwise) {
  return static_cast<int>(read_whole(line.value(name), otherwise));
}

}  // namespace

int main(int count, char** words) {
  const CommandLine line(count, words);
  set_command_line(line);
  if (line.has("help")) {
    log_info("server",
             "--port=10567 --ws-port=8770 (0: no browsers) --storage=FILE --bots=N --admin=NAME "
             "(repeats)");
    return 0;
  }
  ServerSetup setup;
  setup.storage =
      line.has("storage") ? line.value("storage") : user_files().full_path("server.sqlite");
  if (const Failure failure = user_files().make_folder("")) {
    log_error("server", failure.about(user_files().root()).reason());
    return 1;
  }
  setup.links.port = number(line, "port", 10567);
  setup.links.web_port = number(line, "ws-port", WebGate::PORT);
  setup.links.certificate = certificate();
  setup.bots = number(line, "bots", 8);
  setup.admins = line.values("admin");

  GameServer server;
  if (const std::string reason = server.start(setup); !reason.empty()) {
    log_error("server", reason);
    return 1;
  }
  log_info("server", fill("ready on port %d, browsers on %d, storage in %s",
                          {server.port(), server.web_port(), setup.storage}));
  log_info("server", fill("join on this machine with: ./play --net=127.0.0.1:%d", {server.port()}));
  for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { stopped = 1; });
  while (!stopped) {
    const double start = kelbrin::clock().steady();
    server.frame();
    const double left = FRAME - (kelbrin::clock().steady() - start);
    if (left <= 0) continue;
    const timespec pause{0, static_cast<long>(left * 1e9)};
    nanosleep(&pause, nullptr);
  }
  server.stop();
  log_info("server", "stopped");
  return 0;
}
