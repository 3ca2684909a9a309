// What every page costs: opening it, filling it again after a change, and a second in which nothing
// happens.
#include <benchmark/benchmark.h>

#include "core/files.h"
#include "engine/scenes.h"
#include "game/catalogue/pages.h"
#include "game/dev_states.h"
#include "game/rules/world_map.h"
#include "kit/services.h"
#include "pages/pages.h"
#include "shell/client.h"
#include "shell/page_window.h"

namespace kelbrin {
namespace {

struct Playing {
  explicit Playing(const std::string& server = {}) {
    set_file_roots(BENCH_ASSETS, "/tmp/kelbrin_bench");
    tree.view({720, 1560}, 1);
    start_kit(tree);
    std::vector<std::string> words{"--save=/tmp/kelbrin_bench.json", "--modules-host="};
    if (!server.empty()) words.push_back("--net=" + server);
    tree.root().add<Client>(CommandLine(words));
    game().load_state(DevStates::mid_game());
    window = tree.root().add<PageWindow>()->fill();
  }
  void open(PageName screen) {
    // What pages are usually opened with; those that need nothing do not look.
    const WorldSite* camp = WorldMap::nearest(game().core, {WorldSite::Kind::CAMP}).at(0);
    open(screen, {{"timer", "build:hq"}, {"site", camp->id}});
  }
  void open(PageName screen, const View<>& with) {
    window->open(screen, with);
    tree.frame(0);
  }
  Tree tree;
  PageWindow* window;
};

void opened(benchmark::State& state, PageName screen) {
  Playing play;
  play.open(screen);  // pictures and texts are known from now on
  for (auto _ : state) play.open(screen);
}
void filled_again(benchmark::State& state, PageName screen) {
  Playing play;
  play.open(screen);
  for (auto _ : state) {
    game().changed(std::string(ChangeTopic::ALL));
    play.tree.frame(0);
  }
}
void at_rest(benchmark::State& state, PageName screen) {
  Playing play;
  play.open(screen);
  for (int i = 0; i < 60; ++i) play.tree.frame(1.0 / 60);
  for (auto _ : state) {
    for (int i = 0; i < 60; ++i) play.tree.frame(1.0 / 60);
  }
}

// ── Crowds ───────────────────────────────────────────────────────────────────────────────────────

void chat_with_100_lines(benchmark::State& state) {
  Playing play;
  List lines;
  for (int i = 1; i <= 100; ++i) {
    lines.add(Dict{{"id", i},
                   {"from", "p" + std::to_string(i % 9)},
                   {"name", "General " + std::to_string(i % 9)},
                   {"text", "Fort " + std::to_string(i) + " is back, who brings artillery? I come"},
                   {"at", 1e9 + 200 * i}});
  }
  net().chat.world_chat = lines;
  play.open("screen.chat");
  for (auto _ : state) play.open("screen.chat");
}
BENCHMARK(chat_with_100_lines)->Unit(benchmark::kMicrosecond);

// As its leader sees it, who can do something with every member.
void alliance_with_100_members(benchmark::State& state) {
  Playing play("127.0.0.1:9");
  Dict people{{net().my_id(), Dict{{"rank", 5}, {"name", "Kestrel"}, {"power", 90000}}}};
  for (int i = 1; i < 100; ++i) {
    people.set("p" + std::to_string(i), Dict{{"rank", 1 + i % 4},
                                             {"name", "General " + std::to_string(i)},
                                             {"power", 700 * i},
                                             {"online", i % 3 == 0}});
  }
  Dict game_state = DevStates::mid_game();
  game_state.own_dict("alliance").set("id", 1);
  game_state.set("guild", Dict{{"people", people}});
  game().load_state(game_state);
  play.open("screen.alliance", {{"tab", "members"}});
  for (auto _ : state) play.open("screen.alliance", {{"tab", "members"}});
}
BENCHMARK(alliance_with_100_members)->Unit(benchmark::kMicrosecond);

const bool REGISTERED = [] {
  add_pages();
  constexpr std::pair<const char*, void (*)(benchmark::State&, PageName)> KINDS[] = {
      {"/opened", opened}, {"/filled_again", filled_again}, {"/at_rest", at_rest}};
  for (const HudScreen& screen : HUD_SCREENS) {
    if (!scenes().exists(screen.scene)) continue;
    for (const auto& [name, run] : KINDS) {
      benchmark::RegisterBenchmark((std::string(screen.id) + name).c_str(), run,
                                   PageName::find(screen.id))
          ->Unit(benchmark::kMicrosecond);
    }
  }
  return true;
}();

}  // namespace
}  // namespace kelbrin
