#include "shell/program.h"

#include <algorithm>
#include <cstdlib>

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/files.h"
#include "core/format.h"
#include "core/log.h"
#include "core/messages.h"
#include "engine/way_out.h"
#include "game/i18n.h"
#include "game/lang.h"
#include "kit/chrome.h"
#include "kit/curtain.h"
#include "kit/services.h"
#include "shell/client.h"
#include "shell/game_shell.h"
#include "shell/sound_service.h"
#include "shell/splash_screen.h"
#include "shell/studio_intro.h"
#include "shell/web_page.h"

namespace kelbrin {

namespace {

// As near to the start of the process as the program itself can come.
const double BEGAN = system_clock().steady();

constexpr double LONGEST_START = 60;  // seconds, without a display

// Linux programs find their display through these; another driver may be named outright.
bool has_display() {
  if (!DESKTOP_BUILD) return true;
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) {
    const char* value = std::getenv(name);
    if (value && *value) return true;
  }
  return false;
}

std::string_view first_scene() {
  // The developer tools stand above this folder, and only in debug builds.
  constexpr std::pair<std::string_view, std::string_view> TOOLS[] = {
      {"shots", "probes/fx_gallery/fx_gallery"},
      {"plateau-showcase", "iso_v2/plateau_showcase"},
      {"lowpoly-demo", "iso_v2/lowpoly/lowpoly_demo"}};
  for (const auto& [name, scene] : TOOLS) {
    if (DEBUG_BUILD && command_line().has(name)) return scene;
  }
  return command_line().has("duel-demo") ? Net::DUEL_SCENE : StudioIntro::SCENE;
}

// Runs for pictures end the program when they have them.
bool plays_by_itself() {
  constexpr std::string_view RUNS[] = {"shot", "shots", "duel-nuke"};
  return first_scene() != StudioIntro::SCENE &&
         std::ranges::any_of(RUNS, [](std::string_view run) { return command_line().has(run); });
}

void add_shell_scenes() {
  scenes().add(std::string(StudioIntro::SCENE), {[] { return std::make_unique<StudioIntro>(); }});
  scenes().add(std::string(GameShell::SCENE),
               {[] { return std::make_unique<GameShell>(); }, &GameShell::boot_resources});
}

}  // namespace

Screen::Options Program::usual_screen() {
  return {.title = "Kelbrin", .width = 1600, .height = 900, .offscreen = !has_display()};
}

bool Program::open(const Screen::Options& screen) {
  add_shell_scenes();
  scenes().add(std::string(SplashScreen::SCENE),
               {[this] { return std::make_unique<SplashScreen>(std::exchange(ahead_, {})); }});
  if (!BROWSER_BUILD) {
    // Decoded while the window opens. A page knows itself what it shows first.
    Resources first = SplashScreen::pictures({double(screen.width), double(screen.height)});
    std::ranges::copy(CloudCurtain::pictures(), std::back_inserter(first));
    ahead_.push_back(Loader::load(first));
  }

  app_ = App::open(screen);
  if (!app_) {
    ahead_.clear();
    Loader::stop();
    messages().load_packaged();
    lang();
    WayOut::explain(I18n::text(
        "The game needs a display with OpenGL ES 3.0. A newer graphics driver may help."_t));
    return false;
  }
  unseen_ = screen.offscreen;
  app_->background = Chrome::PAGE;
  Tree& tree = app_->tree();
  messages().load_packaged();
  WebPage::speak(lang().locale());
  lang().changed.connect(tree.root(), &WebPage::speak);
  if (!start_kit(tree)) return false;
  tree.root().add<SoundService>();
  tree.root().add<Client>(command_line());
  ahead_.push_back(Loader::load(GameShell::boot_resources()));
  if (!BROWSER_BUILD || first_scene() == StudioIntro::SCENE)
    return tree.stage().change(first_scene());
  // What the scene needs is fetched first, behind the clouds.
  WebPage::ready();
  Curtain::find()->change_scene(std::string(first_scene()));
  return true;
}

int Program::run() {
  if (!unseen_ || plays_by_itself()) return app_->run();
  log_info("start", "no display: one picture instead of a window");
  return go_to_game() ? save_picture() : 1;
}

// Presses Start as soon as it is there, and runs on until the game is uncovered.
bool Program::go_to_game() {
  const Clock& time = system_clock();
  double last = time.steady();
  const auto run_until = [&](const std::function<bool()>& condition) {
    while (!condition()) {
      const double now = time.steady();
      if (now - BEGAN > LONGEST_START) return false;
      if (!app_->frame(now - std::exchange(last, now))) return false;
    }
    return true;
  };
  Weak<SplashScreen> splash;
  const bool ready = run_until([&] {
    Element* scene = app_->tree().stage().scene();
    splash = scene ? scene->as<SplashScreen>() : nullptr;
    return splash && splash->ready_to_start();
  });
  if (!ready) {
    log_error("start", "the game did not get ready to play");
    return false;
  }
  log_info("start", fill("ready to play after %.2f s", {time.steady() - BEGAN}));
  splash->enter_game();
  return run_until([&] { return !splash; });
}

int Program::save_picture() {
  const std::string path = user_files().full_path("first_frame.png");
  if (!app_->save_picture(path)) return 1;
  log_info("start", "picture saved: " + path);
  return 0;
}

}  // namespace kelbrin
