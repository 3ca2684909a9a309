#include "engine/way_out.h"

#include <csignal>

#include <SDL.h>
#include <dlfcn.h>
#include <unistd.h>

#include "core/build_facts.h"
#include "core/log.h"

namespace kelbrin {

namespace {

std::function<void()> at_the_end;

// SDL turns an end asked for by signal into an event, but knows nothing of terminals.
void watch_terminal() {
  // Who reads the log may be gone first.
  std::signal(SIGPIPE, SIG_IGN);
  struct sigaction action{};
  // Started by "nohup", the program outlives its terminal.
  if (sigaction(SIGHUP, nullptr, &action) != 0 || action.sa_handler != SIG_DFL) return;
  action.sa_handler = [](int) { std::raise(SIGTERM); };
  sigaction(SIGHUP, &action, nullptr);
}

// SDL loads Xlib by itself, and only where it is needed. Once this handler returns, Xlib calls
// `exit` below the running threads.
int display_died(void*) {
  log_error("draw", "the display server is gone");
  if (const auto call = std::exchange(at_the_end, {})) call();
  _exit(1);
}
void watch_display() {
  void* xlib = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);
  if (!xlib) return;
  using SetHandler = void* (*)(int (*)(void*));
  if (const auto set = reinterpret_cast<SetHandler>(dlsym(xlib, "XSetIOErrorHandler")))
    set(&display_died);
  dlclose(xlib);
}

}  // namespace

void WayOut::watch(std::function<void()> last_call) {
  if (!DESKTOP_BUILD) return;
  at_the_end = std::move(last_call);
  if (!at_the_end) return;
  watch_terminal();
  watch_display();
}

void WayOut::explain(const std::string& reason) {
  log_error("start", reason);
  if (!BROWSER_BUILD)  // its page has words of its own
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Kelbrin", reason.c_str(), nullptr);
}

}  // namespace kelbrin
