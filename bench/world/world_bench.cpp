// The two world maps, offline and with a hundred players and sixty marches: a frame of a fast pan
// over all of them, and entering them. Painted for real, since bases are cut to what the card has
// painted of them; times end where the driver takes over, which is no part of the game.
#include <algorithm>
#include <cstdlib>
#include <set>

#include <benchmark/benchmark.h>

#include "core/files.h"
#include "crowd.h"
#include "engine/app.h"
#include "engine/sprite.h"
#include "fields/building_art.h"
#include "game/dev_states.h"
#include "game/rules/world_map.h"
#include "kit/services.h"
#include "painted.h"
#include "shell/client.h"
#include "thread_time.h"
#include "world/relief_look.h"
#include "world/world_view.h"

namespace kelbrin {
namespace {

constexpr int WIDTH = 1080, HEIGHT = 2340;

// Everybody lives on the map and has sent out a squad.
void settle_players() {
  constexpr int MARCHES = 60;
  const double now = game().now();
  int number = 0;
  for (const WorldSite& site : WorldMap::sites()) {
    const std::string id = std::to_string(number);
    net().others.players.set(id, Dict{{"id", id},
                                      {"name", "Player " + id},
                                      {"cell", List{site.cell.x, site.cell.y}},
                                      {"site", site.id},
                                      {"hq", 1 + number % 30},
                                      {"online", true}});
    if (site.kind == WorldSite::Kind::BASE) game().claim_site(site.id, id);
    if (number < MARCHES) {
      const size_t sites = std::min<size_t>(WorldMap::sites().size(), 100);
      const WorldSite& target = WorldMap::sites()[size_t(number * 37 + 11) % sites];
      net().others.marches.set(id, List{Dict{{"id", 1},
                                             {"kind", "camp"},
                                             {"site", target.id},
                                             {"phase", "go"},
                                             {"depart", now - 1000},
                                             {"arrive", now + 1000},
                                             {"travel", 2000},
                                             {"units", 500}}});
    }
    if (++number == 100) break;
  }
}

App& app() {
  static const std::unique_ptr<App>& app = *new std::unique_ptr<App>([] {
    set_file_roots(BENCH_ASSETS, "/tmp");
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    auto app = App::open({.title = "", .width = WIDTH, .height = HEIGHT, .offscreen = true});
    if (!app || !start_kit(app->tree())) abort();
    app->tree().root().add<Client>(CommandLine({"--save=/tmp/kelbrin_world_bench.json"}));
    game().load_state(DevStates::mid_game());
    return app;
  }());
  return *app;
}

void choose_world(bool relief, bool online) {
  if (WorldMap::flat() == relief) {
    net().others.players.clear();
    net().others.marches = Dict();
    game().forget_claims();
    WorldMap::set_flat(!relief);
    game().load_state(DevStates::mid_game());
  }
  if (online && net().others.players.empty()) settle_players();
}

// As behind the curtain.
LoadingRef load_pictures() {
  LoadingRef pictures = Loader::load(WorldView::resources());
  while (!pictures->done()) app().frame(1.0 / 60);
  return pictures;
}

// A frame as the app makes it, in seconds up to where the driver takes the picture over.
double draw_frame(App& app) {
  const double begin = thread_time();
  app.tree().frame(1.0 / 60);
  Renderer& renderer = app.screen().renderer();
  renderer.begin(app.screen().target(), WIDTH, HEIGHT);
  app.painter().paint(app.tree(), renderer);
  const double took = thread_time() - begin;
  renderer.end();
  app.tree().frame_drawn();
  return took;
}

// Of everything the map shows, with smaller levels.
double texture_megabytes(const WorldView& world) {
  std::set<TextureRef> shown;
  for (const Sprite* sprite : world.all_below<Sprite>()) shown.insert(sprite->texture());
  // Ground, vehicles and icons are no sprites, and all of them are needed.
  for (const Resource& file : WorldView::resources()) {
    const bool picture = file.path.ends_with(".png");
    if (picture && !file.path.starts_with(BuildingArt::DIR)) {
      shown.insert(Texture::load(file.path, file.use));
    }
  }
  double texels = 0;
  for (const TextureRef& texture : shown) {
    if (texture) texels += double(texture->pixel_width()) * texture->pixel_height() * 4 / 3;
  }
  return texels * 4 / 1e6;
}

void fast_pan(benchmark::State& state) {
  App& app = kelbrin::app();
  choose_world(state.range(2), state.range(1));
  const LoadingRef pictures = load_pictures();
  auto* world = app.tree().root().add<WorldView>();
  world->restore_state({{"zoom", double(state.range(0)) / 100}});
  for (int i = 0; i < 60; ++i) app.frame(1.0 / 60);
  double longest = 0, calls = 0, vertices = 0;
  Vec2 way{-150, -60};
  for (auto _ : state) {
    const Vec2 from = world->camera().position();
    world->camera().pan_by(way);
    if (world->camera().position().x == from.x) way.x = -way.x;
    if (world->camera().position().y == from.y) way.y = -way.y;
    const double took = draw_frame(app);
    state.SetIterationTime(took);
    longest = std::max(longest, took);
    calls += app.screen().renderer().counts().draw_calls;
    vertices += app.screen().renderer().counts().vertices;
  }
  state.counters["longest_ms"] = longest * 1000;
  state.counters["texture_MB"] = texture_megabytes(*world);
  // What the driver gets.
  state.counters["draw_calls"] = benchmark::Counter(calls, benchmark::Counter::kAvgIterations);
  state.counters["vertices"] = benchmark::Counter(vertices, benchmark::Counter::kAvgIterations);
  world->free();
  app.frame(1.0 / 60);
}
// Zoom in percent: near, all sites at once, signs.
BENCHMARK(fast_pan)
    ->ArgsProduct({{62, 25, 10}, {0, 1}, {0}})
    ->ArgsProduct({{160, 100, 62, 22, 10}, {0, 1}, {1}})
    ->ArgNames({"zoom", "online", "relief"})
    ->Iterations(200)
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);

// A world with a thousand players, as long as this lasts.
class Crowd {
 public:
  explicit Crowd(int64_t relief) {
    choose_world(relief, false);
    leave();
    pictures_ = load_pictures();
    settle_crowd();
  }
  ~Crowd() { leave(); }

 private:
  static void leave() {
    net().others.players.clear();
    net().others.marches = Dict();
    game().forget_claims();
  }
  LoadingRef pictures_;
};

// What they cost the graphics card.
void crowd(benchmark::State& state) {
  App& app = kelbrin::app();
  const Crowd players(state.range(1));
  auto* world = app.tree().root().add<WorldView>();
  world->restore_state({{"zoom", double(state.range(0)) / 100}});
  for (int i = 0; i < 10; ++i) app.tree().frame(1.0 / 60);
  for (auto _ : state) state.SetIterationTime(draw_frame(app));
  count_painted(state, app);
  world->free();
  app.frame(1.0 / 60);
}
BENCHMARK(crowd)
    ->ArgsProduct({{220, 160, 100, 62, 41, 30}, {0, 1}})
    ->ArgNames({"zoom", "relief"})
    ->Iterations(3)
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);

// Every player of the crowd has a squad on its way across the map.
void squads(benchmark::State& state) {
  App& app = kelbrin::app();
  const Crowd players(state.range(1));
  const double now = game().now();
  const auto& sites = WorldMap::sites();
  size_t number = 0;
  for (const auto& [id, player] : net().others.players) {
    net().others.marches.set(id, List{Dict{{"id", 1},
                                           {"kind", "camp"},
                                           {"site", sites[++number * 37 % sites.size()].id},
                                           {"phase", "go"},
                                           {"depart", now - 1000},
                                           {"arrive", now + 1000},
                                           {"travel", 2000},
                                           {"units", 500}}});
  }
  auto* world = app.tree().root().add<WorldView>();
  world->restore_state({{"zoom", double(state.range(0)) / 100}});
  for (int i = 0; i < 10; ++i) app.tree().frame(1.0 / 60);
  for (auto _ : state) state.SetIterationTime(draw_frame(app));
  world->free();
  app.frame(1.0 / 60);
}
BENCHMARK(squads)
    ->ArgsProduct({{160, 62, 25, 10}, {0, 1}})
    ->ArgNames({"zoom", "relief"})
    ->Iterations(60)
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);

void entering(benchmark::State& state) {
  App& app = kelbrin::app();
  choose_world(state.range(0), false);
  const LoadingRef pictures = load_pictures();
  WorldLook::now();
  for (auto _ : state) {
    const double begin = thread_time();
    auto* world = app.tree().root().add<WorldView>();
    const double added = thread_time() - begin;
    state.SetIterationTime(added + draw_frame(app));
    world->free();
    app.frame(1.0 / 60);
  }
}
// What a worker does while the clouds are closing.
void working_out_the_land(benchmark::State& state) {
  kelbrin::app();
  for (auto _ : state) {
    choose_world(false, false);
    choose_world(true, false);
    benchmark::DoNotOptimize(WorldMap::sites().size());
    const double begin = thread_time();
    const ReliefLook look;
    state.SetIterationTime(thread_time() - begin);
  }
}
BENCHMARK(working_out_the_land)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(entering)->ArgName("relief")->Arg(0)->Arg(1)->Iterations(20)->UseManualTime()->Unit(
    benchmark::kMillisecond);

}  // namespace
}  // namespace kelbrin
