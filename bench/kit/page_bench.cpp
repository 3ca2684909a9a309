// What a page costs from the tap to its first picture: built of the kit's widgets, styled, laid out
// and recorded.
#include <benchmark/benchmark.h>

#include "core/files.h"
#include "engine/tree.h"
#include "kit/services.h"
#include "kit/ui_kit.h"

namespace kelbrin {
namespace {

using namespace UiKit;

// As many elements as the larger pages have: twelve cards in a scrolled column.
void build_page(Element& root) {
  Panel* window = root.add<Panel>()->look("OverlayPage")->fill({16, 16, 16, 16});
  Column* page = window->add<Column>()->look("UiColumn")->name("OverlayContent");
  page->add(heading("Tank Factory"));
  Column* cards = page->add<Margins>()
                      ->look("PageScrollEdge")
                      ->expand_y()
                      ->add<ScrollArea>()
                      ->add<Column>()
                      ->look("UiColumn");
  for (int i = 0; i < 12; ++i) {
    Column* about = card(cards);
    about->add(section_title("Effect"));
    pair_grid(about->add<Column>(),
              {{"Training batch", "140"}, {"Power", "2 140"}, {"Level", std::to_string(i)}});
    about->add(progress(i, 12, std::to_string(i) + " / 12"));
    Row* actions = about->add(row());
    actions->add(button("Info"));
    actions->add(button("Upgrade", LIGHT))->expand_x();
  }
}

void open_page(benchmark::State& state) {
  set_file_roots(BENCH_ASSETS, "/tmp");
  Tree tree;
  if (!start_kit(tree)) return state.SkipWithError("no theme");
  Element* host = tree.root().add<Element>();
  for (auto _ : state) {
    build_page(*host);
    tree.frame(1.0 / 60);
    state.PauseTiming();
    state.counters["elements"] = tree.counts().elements;
    host->clear();
    tree.frame(1.0 / 60);
    state.ResumeTiming();
  }
}
BENCHMARK(open_page)->Unit(benchmark::kMillisecond);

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
