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
  region_.w = std::max(region.w, 0);
  region_.h = std::max(region.h, 0);
  const auto places = static_cast<size_t>(stride() * (region_.h + 2));
  open_.assign(places, 0);
  for (int y = 0; y < region_.h; ++y) {
    std::fill_n(open_.begin() + (y + 1) * stride() + 1, region_.w, uint8_t{1});
  }
  nodes_.resize(places);
  distance_.assign(places, -1);
}

std::vector<Cell> GridSearch::path(Cell from, Cell to, bool nearest) const {
  if (!region_.contains(from) || (!nearest && !is_open(to))) return {};
  ++search_;
  entries_.clear();
  // The estimate of a whole way never falls along it, so buckets are only ever read forward.
  const int start_estimate = octile(from, to);
  buckets_.assign(256, -1);
  const auto push = [&](uint32_t node, int estimate) {
    const auto bucket = static_cast<size_t>(std::max(estimate - start_estimate, 0));
    if (bucket >= buckets_.size()) buckets_.resize(std::max(bucket + 1, buckets_.size() * 2), -1);
    entries_.push_back({node, buckets_[bucket]});
    buckets_[bucket] = static_cast<int32_t>(entries_.size()) - 1;
  };

  const int row = stride();
  const int offsets[8] = {1, row, -1, -row, row + 1, row - 1, -row - 1, -row + 1};
  const uint8_t* open = open_.data();
  const auto start = static_cast<uint32_t>(index(from));
  nodes_[start] = {search_, 0, start, from, false};
  push(start, start_estimate);
  uint32_t best = start;
  int best_estimate = start_estimate;
  bool found = false;
  for (size_t bucket = 0; bucket < buckets_.size() && !found; ++bucket) {
    while (buckets_[bucket] >= 0) {
      const Entry entry = entries_[static_cast<size_t>(buckets_[bucket])];
      buckets_[bucket] = entry.next;
      Node& node = nodes_[entry.node];
      if (node.done) continue;
      node.done = true;
      const Cell cell = node.cell;
      const int estimate = octile(cell, to);
      if (estimate < best_estimate) best = entry.node, best_estimate = estimate;
      if (cell == to) {
        best = entry.node;
        found = true;
        break;
      }
      const int cost = node.cost;
      for (int i = 0; i < 8; ++i) {
        const auto place = static_cast<uint32_t>(static_cast<int>(entry.node) + offsets[i]);
        if (!open[place]) continue;
        const int total = cost + (i < 4 ? STRAIGHT : DIAGONAL);
        Node& other = nodes_[place];
        if (other.search == search_ && (other.done || other.cost <= total)) continue;
        // The two straight steps that make a diagonal one.
        if (i >= 4 && !(open[static_cast<int>(entry.node) + offsets[i - 4]] &&
                        open[static_cast<int>(entry.node) + offsets[(i - 3) & 3]])) {
          continue;
        }
        const Cell next = cell + STEPS[i];
        other = {search_, total, entry.node, next, false};
        push(place, total + octile(next, to));
      }
    }
  }
  if (!found && !nearest) return {};

  std::vector<Cell> cells;
  for (uint32_t at = best;; at = nodes_[at].before) {
    cells.push_back(nodes_[at].cell);
    if (at == start) break;
  }
  std::reverse(cells.begin(), cells.end());
  return cells;
}

void GridSearch::flood(Cell from, int limit) const {
  constexpr int32_t UNREACHED = -1, CLOSED = -2;
  for (size_t i = 0; i < open_.size(); ++i) distance_[i] = open_[i] ? UNREACHED : CLOSED;
  if (!region_.contains(from)) return;
  queue_.resize(distance_.size());
  const int row = stride();
  int32_t* distance = distance_.data();
  uint32_t* head = queue_.data();
  uint32_t* tail = head;
  distance[index(from)] = 0;
  *tail++ = static_cast<uint32_t>(index(from));
  while (head < tail) {
    int32_t* at = distance + *head++;
    const int32_t steps = *at + 1;
    if (steps > limit) break;
    const auto visit = [&](int offset) {
      if (at[offset] != UNREACHED) return;
      at[offset] = steps;
      *tail++ = static_cast<uint32_t>(at + offset - distance);
    };
    visit(1);
    visit(row);
    visit(-1);
    visit(-row);
    const bool right = at[1] != CLOSED, left = at[-1] != CLOSED;
    if (at[row] != CLOSED) {
      if (right) visit(row + 1);
      if (left) visit(row - 1);
    }
    if (at[-row] != CLOSED) {
      if (left) visit(-row - 1);
      if (right) visit(-row + 1);
    }
  }
}

}  // namespace kelbrin
