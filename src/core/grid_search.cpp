// A* with a queue of buckets, and breadth-first flooding.
#include "core/grid_search.h"

#include <algorithm>
#include <cstdlib>

namespace kelbrin {

namespace {
// 41 / 29 is √2 within 0.03 %; small whole costs let a plain array of buckets serve as the queue.
constexpr int STRAIGHT = 29, DIAGONAL = 41;
constexpr Cell STEPS[8] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}, {1, 1}, {-1, 1}, {-1, -1}, {1, -1}};

int octile(Cell a, Cell b) {
  const int dx = std::abs(a.x - b.x), dy = std::abs(a.y - b.y);
  return STRAIGHT * std::max(dx, dy) + (DIAGONAL - STRAIGHT) * std::min(dx, dy);
}
}  // namespace

GridSearch::GridSearch(CellRect region) : region_(region) {
  const auto cells =
      static_cast<size_t>(std::max(region.w, 0)) * static_cast<size_t>(std::max(region.h, 0));
  open_.assign(cells, 1);
  nodes_.resize(cells);
  distance_.assign(cells, -1);
}

std::vector<Cell> GridSearch::path(Cell from, Cell to, bool nearest) const {
  if (!region_.contains(from) || (!nearest && !is_open(to))) return {};
  ++search_;
  entries_.clear();
  // The estimate never falls along a way, so buckets are only ever read forward.
  const int start_estimate = octile(from, to);
  buckets_.assign(1, -1);
  const auto push = [&](size_t node, int priority) {
    const auto bucket = static_cast<size_t>(std::max(priority - start_estimate, 0));
    if (bucket >= buckets_.size()) buckets_.resize(std::max(bucket + 1, buckets_.size() * 2), -1);
    entries_.push_back({static_cast<uint32_t>(node), buckets_[bucket]});
    buckets_[bucket] = static_cast<int32_t>(entries_.size()) - 1;
  };

  const size_t start = index(from);
  nodes_[start] = {search_, 0, static_cast<uint32_t>(start), false};
  push(start, start_estimate);
  size_t best = start;
  int best_estimate = start_estimate;
  bool found = false;
  for (size_t bucket = 0; bucket < buckets_.size() && !found; ++bucket) {
    while (buckets_[bucket] >= 0) {
      const Entry entry = entries_[static_cast<size_t>(buckets_[bucket])];
      buckets_[bucket] = entry.next;
      Node& node = nodes_[entry.node];
      if (node.done) continue;
      node.done = true;
      const Cell cell = cell_at(entry.node);
      const int estimate = octile(cell, to);
      if (estimate < best_estimate) best = entry.node, best_estimate = estimate;
      if (cell == to) {
        found = true;
        break;
      }
      const int cost = node.cost;
      for (int i = 0; i < 8; ++i) {
        const Cell next = cell + STEPS[i];
        if (!is_open(next)) continue;
        const bool diagonal = i >= 4;
        if (diagonal && (!is_open({next.x, cell.y}) || !is_open({cell.x, next.y}))) continue;
        const size_t place = index(next);
        const int total = cost + (diagonal ? DIAGONAL : STRAIGHT);
        Node& other = nodes_[place];
        if (other.search == search_ && (other.done || other.cost <= total)) continue;
        other = {search_, total, entry.node, false};
        push(place, total + octile(next, to));
      }
    }
  }
  if (!found && !nearest) return {};

  std::vector<Cell> cells;
  for (size_t at = found ? index(to) : best;; at = nodes_[at].before) {
    cells.push_back(cell_at(at));
    if (at == start) break;
  }
  std::reverse(cells.begin(), cells.end());
  return cells;
}

std::span<const int32_t> GridSearch::flood(Cell from, int limit) const {
  std::fill(distance_.begin(), distance_.end(), -1);
  if (!region_.contains(from)) return distance_;
  queue_.resize(distance_.size());
  size_t head = 0, tail = 0;
  distance_[index(from)] = 0;
  queue_[tail++] = static_cast<uint32_t>(index(from));
  while (head < tail) {
    const size_t at = queue_[head++];
    const int32_t steps = distance_[at];
    if (steps >= limit) break;
    const Cell cell = cell_at(at);
    for (int i = 0; i < 8; ++i) {
      const Cell next = cell + STEPS[i];
      if (!is_open(next)) continue;
      const size_t place = index(next);
      if (distance_[place] >= 0) continue;
      if (i >= 4 && (!is_open({next.x, cell.y}) || !is_open({cell.x, next.y}))) continue;
      distance_[place] = steps + 1;
      queue_[tail++] = static_cast<uint32_t>(place);
    }
  }
  return distance_;
}

}  // namespace kelbrin
