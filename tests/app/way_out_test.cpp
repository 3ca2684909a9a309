// However the program ends, the last change is kept.
#include <csignal>

#include <SDL.h>

#include "core/json_file.h"
#include "player.h"
#include "shell/exit_confirm.h"

namespace kelbrin {
namespace {

TEST_F(Player, every_way_out_saves) {
  const std::pair<const char*, std::function<void()>> WAYS[] = {
      {"Quit",
       [this] {
         root().add<ExitConfirm>()->show_dialog();
         frames(30);
         tap("Quit");
       }},
      {"the window's cross",
       [] {
         SDL_Event event{.type = SDL_QUIT};
         SDL_PushEvent(&event);
       }},
      {"end of the session", [] { std::raise(SIGTERM); }},
      {"Ctrl-C", [] { std::raise(SIGINT); }},
      {"closed terminal", [] { std::raise(SIGHUP); }}};
  // Whoever runs the tests in the background may have switched them off.
  for (const int signal : {SIGTERM, SIGINT, SIGHUP}) std::signal(signal, SIG_DFL);
  int avatar = 0;
  for (const auto& [name, leave] : WAYS) {
    SCOPED_TRACE(name);
    open(180, 320);
    game().act("avatar", {{"index", ++avatar}});
    leave();
    EXPECT_EQ(program->app().run(), 0);
    const View<> kept = read_json_dict(Folder(home), "save.json").value_or({});
    EXPECT_EQ(kept["profile"].at_path("avatar").whole(), avatar);
    program.reset();
  }
}

}  // namespace
}  // namespace kelbrin
