// What a page costs from the tap to its first picture: built of the kit's widgets, styled, laid out
// and recorded.
#include <benchmark/benchmark.h>

#include "core/files.h"
#include "engine/tree.h"
#include "kit/chat_row.h"
#include "kit/page_body.h"
#include "kit/page_parts.h"
#include "kit/services.h"

namespace kelbrin {
namespace {

using namespace UiKit;

// As many elements as the larger pages have.
void cards(PageBody& body) {
  body.column()->add(heading("Tank Factory"));
  for (int i = 0; i < 12; ++i) {
    Column* about = card(body.column());
    about->add(section_title("Effect"));
    pair_grid(about->add<Column>(),
              {{"Training batch", "140"}, {"Power", "2 140"}, {"Level", std::to_string(i)}});
    about->add(progress(i, 12, std::to_string(i) + " / 12"));
    Row* actions = about->add(row());
    actions->add(button("Info"));
    actions->add(button("Upgrade", LIGHT))->expand_x();
  }
}

void chat(PageBody& body) {
  for (int i = 0; i < 100; ++i) {
    const std::string name = "Player " + std::to_string(i % 9);
    body.column()->add<ChatRow>(i % 5 == 0 ? ChatRow::Side::MINE : ChatRow::Side::THEIRS,
                                TileRow{.id = name, .title = name}, i % 5 == 0 ? "" : name,
                                "Who brings artillery to the fort at the river? " + name);
  }
}

void members(PageBody& body) {
  Column* list = card(body.column(), GAP_TIGHT);
  for (int i = 0; i < 100; ++i) {
    Row* member = list->add(row(GAP_TIGHT));
    member->add(label("●", 22, OK));
    member->add(label("Player " + std::to_string(i)))->expand_x();
    member->add(label(std::to_string(184620 - 13 * i)))->font(Font::bold());
    member->add(small_button("ALERT"));
  }
}

struct Sample {
  void (*fill)(PageBody&);
  bool refreshed;  // instead of opened
};

void page(benchmark::State& state, Sample sample) {
  set_file_roots(BENCH_ASSETS, "/tmp");
  Tree tree;
  if (!start_kit(tree)) return state.SkipWithError("no theme");
  Element* host = tree.root().add<Element>();
  PageBody* body = nullptr;
  const auto open = [&] {
    body =
        host->add<Panel>()->look("OverlayPage")->fill()->add<PageBody>([&] { sample.fill(*body); });
    body->open();
    tree.frame(1.0 / 60);
  };
  open();
  for (auto _ : state) {
    if (sample.refreshed) {
      body->refresh();
      tree.frame(1.0 / 60);
      continue;
    }
    state.PauseTiming();
    host->clear();
    tree.frame(1.0 / 60);
    state.ResumeTiming();
    open();
  }
  state.counters["elements"] = tree.counts().elements;
}
BENCHMARK_CAPTURE(page, open_cards, Sample{cards, false})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(page, refresh_cards, Sample{cards, true})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(page, open_chat, Sample{chat, false})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(page, open_members, Sample{members, false})->Unit(benchmark::kMillisecond);

void read_theme_file(benchmark::State& state) {
  set_file_roots(BENCH_ASSETS, "/tmp");
  for (auto _ : state) {
    Tree tree;
    benchmark::DoNotOptimize(start_kit(tree));
  }
}
BENCHMARK(read_theme_file)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kelbrin
