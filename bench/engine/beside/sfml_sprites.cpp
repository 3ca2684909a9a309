// The same ten thousand sprites drawn with SFML, to compare: sorted by depth, half of them moving,
// once as sprites and once as one array of vertices. Run it as
//   GALLIUM_NOOP=1 xvfb-run -a bench_engine_sfml
#include <SFML/Graphics.hpp>
#include <algorithm>
#include <vector>

#include <benchmark/benchmark.h>

namespace {

constexpr int COUNT = 10000, WIDTH = 1920, HEIGHT = 1080;

sf::RenderWindow& window() {
  static sf::RenderWindow opened(sf::VideoMode(WIDTH, HEIGHT), "sprites");
  return opened;
}

struct Sprites {
  std::vector<sf::Vector2f> places{COUNT};
  std::vector<sf::IntRect> regions{COUNT};
  std::vector<int> order;
  sf::Texture atlas;
  int frame = 0;

  Sprites() {
    window();
    atlas.create(1024, 1024);
    unsigned random = 1;
    auto next = [&random] { return (random = random * 1664525 + 1013904223) >> 8; };
    order.resize(COUNT);
    for (int i = 0; i < COUNT; ++i) {
      order[i] = i;
      places[i] = {float(next() % WIDTH), float(next() % (HEIGHT * 16)) / 16};
      regions[i] = {int(next() % 16 * 64), int(next() % 16 * 64), 64, 64};
    }
  }
  void move_and_sort() {
    ++frame;
    const float step = frame % 200 < 100 ? 0.7f : -0.7f;
    for (int i = 0; i < COUNT; i += 2) places[i] += {step, step / 2};
    std::stable_sort(order.begin(), order.end(),
                     [this](int a, int b) { return places[a].y < places[b].y; });
  }
};

void one_by_one(benchmark::State& state) {
  Sprites sprites;
  std::vector<sf::Sprite> drawn;
  for (int i = 0; i < COUNT; ++i) {
    drawn.emplace_back(sprites.atlas, sprites.regions[i]);
    drawn.back().setOrigin(32, 32);
  }
  for (auto _ : state) {
    sprites.move_and_sort();
    window().clear();
    for (const int i : sprites.order) {
      drawn[i].setPosition(sprites.places[i]);
      window().draw(drawn[i]);
    }
    window().display();
  }
}
BENCHMARK(one_by_one)->Unit(benchmark::kMicrosecond);

void as_one_array(benchmark::State& state) {
  Sprites sprites;
  sf::VertexArray corners(sf::Quads, COUNT * 4);
  for (auto _ : state) {
    sprites.move_and_sort();
    size_t next = 0;
    for (const int i : sprites.order) {
      const sf::Vector2f at = sprites.places[i] - sf::Vector2f(32, 32);
      const sf::Vector2f from(float(sprites.regions[i].left), float(sprites.regions[i].top));
      for (const sf::Vector2f corner : {sf::Vector2f(0, 0), {64, 0}, {64, 64}, {0, 64}}) {
        corners[next].position = at + corner;
        corners[next++].texCoords = from + corner;
      }
    }
    window().clear();
    window().draw(corners, &sprites.atlas);
    window().display();
  }
}
BENCHMARK(as_one_array)->Unit(benchmark::kMicrosecond);

}  // namespace
