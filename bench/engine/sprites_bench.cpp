// Ten thousand sprites of one atlas, sorted by depth, half of them moving; beside it the bare
// OpenGL ES calls for the same quads. The software rasteriser is taken out: only processor time
// counts here.
#include <algorithm>
#include <array>
#include <cstdlib>

#include <benchmark/benchmark.h>

#include "draw/gl.h"
#include "draw/material.h"
#include "draw/renderer.h"
#include "engine/painter.h"
#include "engine/screen.h"
#include "engine/sprite.h"
#include "engine/tree.h"

namespace kelbrin {
namespace {

constexpr int COUNT = 10000;
constexpr int WIDTH = 1920, HEIGHT = 1080;

struct Sprites {
  std::vector<Vec2> places{COUNT};
  std::vector<Rect> regions{COUNT};
  TextureRef atlas = Texture::from_pixels(Pixels(1024, 1024, {200, 180, 90, 255}));
  int frame = 0;

  Sprites() {
    uint32_t random = 1;
    auto next = [&random] { return (random = random * 1664525 + 1013904223) >> 8; };
    for (int i = 0; i < COUNT; ++i) {
      places[i] = {double(next() % WIDTH), next() % (HEIGHT * 16) / 16.0};
      regions[i] = {next() % 16 * 64.0, next() % 16 * 64.0, 64, 64};
    }
  }
  void move() {
    ++frame;
    const double step = frame % 200 < 100 ? 0.7 : -0.7;
    for (int i = 0; i < COUNT; i += 2) places[i] += {step, step / 2};
  }
};

Screen& screen() {
  static const std::unique_ptr<Screen> opened = [] {
    setenv("GALLIUM_NOOP", "1", 1);
    return Screen::open({.title = "", .width = WIDTH, .height = HEIGHT, .offscreen = true});
  }();
  return *opened;
}

void draw_sprites(benchmark::State& state, int materials) {
  Renderer& renderer = screen().renderer();
  Sprites sprites;
  std::vector<MaterialRef> looks;
  for (int i = 0; i < materials; ++i) {
    const std::string body =
        "//@param float strength = 0.5\n//@param texture noise repeat\n"
        "vec4 paint() { return picture_color() * (strength + texture(noise, UV).r * " +
        std::to_string(i) + ".5); }";
    looks.push_back(
        std::make_shared<Material>(Shader::from_source("look " + std::to_string(i), body)));
  }
  std::vector<int> by_depth(COUNT);  // the material changes every 20 sprites in depth order
  for (int i = 0; i < COUNT; ++i) by_depth[i] = i;
  std::sort(by_depth.begin(), by_depth.end(),
            [&](int a, int b) { return sprites.places[a].y < sprites.places[b].y; });
  std::vector<const Material*> material(COUNT, nullptr);
  for (int i = 0; materials && i < COUNT; ++i)
    material[by_depth[i]] = looks[i / 20 % materials].get();

  for (auto _ : state) {
    if (!materials) sprites.move();
    renderer.begin(nullptr, WIDTH, HEIGHT);
    renderer.begin_sorted();
    for (int i = 0; i < COUNT; ++i) {
      renderer.sort_key(sprites.places[i].y);
      renderer.draw(sprites.atlas, {-32, -32, 64, 64}, sprites.regions[i],
                    Transform::move(sprites.places[i]), {.material = material[i]});
    }
    renderer.end_sorted();
    renderer.end();
    glFlush();
  }
  state.counters["draw calls"] = renderer.counts().draw_calls;
}

void sprites_of_one_atlas(benchmark::State& state) {
  draw_sprites(state, 0);
}
void sprites_of_four_materials(benchmark::State& state) {
  draw_sprites(state, 4);
}
BENCHMARK(sprites_of_one_atlas)->Unit(benchmark::kMicrosecond);
BENCHMARK(sprites_of_four_materials)->Unit(benchmark::kMicrosecond);

// The same field as elements of the tree.
void sprite_elements(benchmark::State& state) {
  screen();
  Sprites sprites;
  Tree tree;
  tree.view({WIDTH, HEIGHT}, 1);
  Element* field = tree.root().add<Element>()->depth_sorted(true);
  std::vector<Sprite*> elements;
  for (int i = 0; i < COUNT; ++i) {
    elements.push_back(
        field->add<Sprite>(sprites.atlas)->region(sprites.regions[i])->position(sprites.places[i]));
  }
  Painter painter;
  Renderer& renderer = screen().renderer();
  tree.frame(1.0 / 60);
  for (auto _ : state) {
    sprites.move();
    for (int i = 0; i < COUNT; i += 2) elements[i]->position(sprites.places[i]);
    tree.frame(1.0 / 60);
    renderer.begin(nullptr, WIDTH, HEIGHT);
    painter.paint(tree, renderer);
    renderer.end();
    glFlush();
  }
  state.counters["draw calls"] = renderer.counts().draw_calls;
}
BENCHMARK(sprite_elements)->Unit(benchmark::kMicrosecond);

// The least that the graphics library asks for: sorted quads, written, sent and drawn in one call.
void bare_calls(benchmark::State& state) {
  screen();
  Sprites sprites;
  struct Corner {
    float x, y, u, v;
    float color[4];
  };
  std::vector<Corner> corners(COUNT * 4);
  std::vector<uint32_t> indices(COUNT * 6);
  std::vector<std::pair<float, int>> order(COUNT);
  for (uint32_t i = 0; i < COUNT; ++i) {
    constexpr uint32_t QUAD[] = {0, 1, 2, 0, 2, 3};
    for (uint32_t k = 0; k < 6; ++k) indices[i * 6 + k] = i * 4 + QUAD[k];
  }
  GLuint array = 0, buffers[2];
  glGenVertexArrays(1, &array);
  glBindVertexArray(array);
  glGenBuffers(2, buffers);
  glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size() * 4), indices.data(),
               GL_STATIC_DRAW);
  constexpr GLint SIZES[] = {2, 2, 4};
  for (GLuint i = 0, offset = 0; i < 3; offset += GLuint(SIZES[i++]) * 4) {
    glEnableVertexAttribArray(i);
    glVertexAttribPointer(i, SIZES[i], GL_FLOAT, GL_FALSE, sizeof(Corner),
                          reinterpret_cast<const void*>(size_t(offset)));
  }
  for (auto _ : state) {
    sprites.move();
    for (int i = 0; i < COUNT; ++i) order[i] = {float(sprites.places[i].y), i};
    std::sort(order.begin(), order.end());
    Corner* out = corners.data();
    for (const auto& [y, i] : order) {
      const auto x0 = float(sprites.places[i].x) - 32, y0 = y - 32;
      const auto u0 = float(sprites.regions[i].x) / 1024, v0 = float(sprites.regions[i].y) / 1024;
      for (const auto& [x, down] :
           {std::pair{0.0f, 0.0f}, {1.0f, 0.0f}, {1.0f, 1.0f}, {0.0f, 1.0f}}) {
        *out++ = {x0 + x * 64, y0 + down * 64, u0 + x / 16, v0 + down / 16, {1, 1, 1, 1}};
      }
    }
    glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(corners.size() * sizeof(Corner)), corners.data(),
                 GL_DYNAMIC_DRAW);
    glClear(GL_COLOR_BUFFER_BIT);
    glDrawElements(GL_TRIANGLES, COUNT * 6, GL_UNSIGNED_INT, nullptr);
    glFlush();
  }
  glBindVertexArray(0);
  glDeleteVertexArrays(1, &array);
  glDeleteBuffers(2, buffers);
}
BENCHMARK(bare_calls)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace kelbrin
