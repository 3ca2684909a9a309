// links: server
// Checks a running server from outside.
#include <ctime>

#include "core/command_line.h"
#include "core/log.h"
#include "core/text.h"
#include "online/net_config.h"
#include "server/self_check.h"

using namespace kelbrin;

constexpr KnownSwitch SWITCHES[] = {
    {"port", "--port=8779        where the server listens"},
    {"ws-port", "--ws-port=8778     and where it does so for browsers"},
};

int main(int count, char** words) {
  const CommandLine line(count, words);
  set_command_line(line);
  if (const auto code = answer_help(line, SWITCHES)) return *code;
  SelfCheck::Setup setup;
  setup.port = static_cast<int>(read_whole(line.value("port"), SelfCheck::PORT));
  setup.web_port = static_cast<int>(read_whole(line.value("ws-port"), SelfCheck::WEB_PORT));
  setup.password = NetConfig::test_password();
  setup.on_frame = [] {
    const timespec pause{0, 5'000'000};
    nanosleep(&pause, nullptr);
  };
  if (setup.password.empty()) {
    log_error("web_check", "KELBRIN_TEST_PASSWORD names the password for the test accounts");
    return 1;
  }
  return SelfCheck::run(setup) == 0 ? 0 : 1;
}
