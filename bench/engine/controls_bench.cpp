// What pages cost: a thousand controls built, laid out and recorded, and a page that stands still.
#include <random>

#include <benchmark/benchmark.h>

#include "core/files.h"
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/tree.h"

namespace kelbrin {
namespace {

void make_looks() {
  set_file_roots(BENCH_ASSETS, "/tmp");
  const BoxLook plain{
      .fill = Color::rgb(0x203040), .border = Edges::all(2), .radius = {8, 8, 8, 8}};
  const auto box = std::make_shared<FlatBox>(plain, Edges::all(12));
  theme().look("Button").box("normal", box).font_size(26);
  theme().look("Panel").box("panel", box);
  theme().look("SectionTitle").font_size(28).color("font_color", Color::rgb(0xf0c040));
}

// 125 cards of eight controls each: panel, column, title, row, two texts, button, spacer.
void build_page(Element& root, const std::function<std::string()>& word) {
  Column* page = root.add<Column>()->gap(24)->fill();
  for (int i = 0; i < 125; ++i) {
    Column* card = page->add<Panel>()->add<Column>()->gap(8);
    card->add<Label>(word())->look("SectionTitle");
    Row* row = card->add<Row>()->gap(8);
    row->add<Label>(word(), 22)->expand_x();
    row->add<Label>(word(), 22, Color::rgb(0xf0c040));
    row->add<Button>(word())->least({0, 76});
    card->add<Spacer>(Vec2{0, 4});
  }
}

void page_with_new_texts(benchmark::State& state) {
  make_looks();
  Tree tree;
  std::mt19937 random(1);
  const auto word = [&random] {
    std::string text;
    for (int i = 0; i < 10; ++i) text += static_cast<char>('a' + random() % 26);
    return text;
  };
  for (auto _ : state) {
    build_page(tree.root(), word);
    tree.frame(1.0 / 60);
    state.PauseTiming();
    tree.root().clear();
    tree.frame(1.0 / 60);
    state.ResumeTiming();
  }
}
BENCHMARK(page_with_new_texts)->Unit(benchmark::kMillisecond);

void page_with_known_texts(benchmark::State& state) {
  make_looks();
  Tree tree;
  for (auto _ : state) {
    int number = 0;
    build_page(tree.root(), [&number] { return "Barracks " + std::to_string(number++ % 200); });
    tree.frame(1.0 / 60);
    state.PauseTiming();
    tree.root().clear();
    tree.frame(1.0 / 60);
    state.ResumeTiming();
  }
}
BENCHMARK(page_with_known_texts)->Unit(benchmark::kMillisecond);

// What a refresh adds to that: it notes what can be pressed before it changes.
void page_about_to_change(benchmark::State& state) {
  make_looks();
  Tree tree;
  build_page(tree.root(), [] { return std::string("Barracks"); });
  tree.view({1560, 125 * 200}, 1);  // all in view
  tree.frame(1.0 / 60);
  for (auto _ : state) {
    tree.input().surprise();
    tree.input().no_surprise();
  }
}
BENCHMARK(page_about_to_change)->Unit(benchmark::kMicrosecond);

void idle_page(benchmark::State& state) {
  make_looks();
  Tree tree;
  build_page(tree.root(), [] { return std::string("Barracks"); });
  tree.frame(1.0 / 60);
  for (auto _ : state) tree.frame(1.0 / 60);
}
BENCHMARK(idle_page);

}  // namespace
}  // namespace kelbrin
