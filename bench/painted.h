// What a picture asks of the graphics card, as counters of a benchmark: how many screens are
// painted, the draw calls, and what is sent for them. The label names what paints most.
#pragma once

#include <algorithm>
#include <cstdio>
#include <map>
#include <string>

#include <benchmark/benchmark.h>

#include "engine/app.h"

namespace kelbrin {

inline void count_painted(benchmark::State& state, App& app) {
  constexpr size_t NAMED = 3;
  const Renderer& renderer = app.screen().renderer();
  std::map<std::string, double> by_name;
  double all = 0;
  for (const Renderer::Painted& call : renderer.painted()) {
    by_name[call.by] += call.screens;
    all += call.screens;
  }
  std::vector<std::pair<std::string, double>> most(by_name.begin(), by_name.end());
  std::ranges::sort(most, std::greater(), &std::pair<std::string, double>::second);
  most.resize(std::min(most.size(), NAMED));
  std::string label;
  for (const auto& [name, screens] : most) {
    char number[16];
    std::snprintf(number, sizeof(number), "%.2f ", screens);
    label += (label.empty() ? "" : ", ") + (number + name);
  }
  state.SetLabel(label);
  state.counters["screens"] = all;
  state.counters["draw_calls"] = renderer.counts().draw_calls;
  state.counters["sent_KB"] = double(renderer.counts().bytes) / 1024;
}

}  // namespace kelbrin
