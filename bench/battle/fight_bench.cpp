// A frame in the thick of a duel: two streams of fire, ten blasts, thirty fires. What it costs the
// processor without the graphics driver's rasteriser, what it asks of the graphics card, and what
// all textures take.
#include <cstdlib>
#include <filesystem>

#include "battle/duel_screen.h"
#include "core/files.h"
#include "core/messages.h"
#include "draw/renderer.h"
#include "engine/app.h"
#include "kit/services.h"
#include "painted.h"
#include "shell/client.h"
#include "thread_time.h"

namespace kelbrin {
namespace {

void thick_of_a_fight(benchmark::State& state) {
  constexpr const char* SAVE = "/tmp/kelbrin_battle_bench.json";
  setenv("GALLIUM_NOOP", "1", 1);
  setenv("SDL_VIDEODRIVER", "offscreen", 1);
  set_file_roots(BENCH_ASSETS, "/tmp");
  std::filesystem::remove(SAVE);
  add_battle_scenes();
  const auto app = App::open({.title = "", .width = 2340, .height = 1080, .offscreen = true});
  if (!app) return state.SkipWithError("no way to draw");
  messages().load_packaged();
  if (!start_kit(app->tree())) return state.SkipWithError("no theme");
  app->tree().root().add<Client>(CommandLine({"--save=" + std::string(SAVE)}));
  // The clouds hide this part.
  const LoadingRef ahead = Loader::load(DuelScreen::resources());
  while (!ahead->done()) app->frame(1.0 / 60);
  const double begin = thread_time();
  auto* duel = app->tree().root().add<DuelScreen>(
      DuelDemo(CommandLine({"--duel-demo", "--duel-tank=flame", "--duel-foe-tank=flame",
                            "--duel-at=29,27.6", "--duel-foe-at=24,29"})));
  app->frame(1.0 / 60);
  state.counters["enter_ms"] = (thread_time() - begin) * 1000;

  DuelSim& sim = duel->sim();
  const int fire = sim.tables().element_slot("fire");
  double longest = 0;
  int frame = 0;
  for (auto _ : state) {
    for (DuelTankState& tank : sim.tanks) {
      tank.hp = 300;
      tank.burn = 1;
    }
    if (frame % 6 == 0) duel->fx().burst("hit", {20.0 + frame % 17, 22.0 + frame % 13}, 2, 2);
    if (frame % 60 == 0) duel->fx().burn.paint({26, 24}, {36, 34}, 3, fire, 2, 0);
    const double start = thread_time();
    app->frame(1.0 / 60);
    if (++frame > 60) longest = std::max(longest, thread_time() - start);
  }
  state.counters["longest_ms"] = longest * 1000;
  count_painted(state, *app);
  // Without the picture that stands for the window.
  const Screen& screen = app->screen();
  const double window = 4.0 * screen.pixel_width() * screen.pixel_height();
  state.counters["texture_MB"] = (double(Texture::bytes_on_card()) - window) / 1e6;
}
BENCHMARK(thick_of_a_fight)->Iterations(600)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kelbrin
