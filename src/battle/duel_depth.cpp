/*
 * Gathers drawing functions by band of depth and hands each band to one element. The add functions
 * fill gathered_, and flush() moves it into the Band elements, reusing those that are still there.
 * Effects that shall stay visible have to be added again before each flush().
 */
#include "battle/duel_depth.h"

#include <algorithm>
#include <cmath>

#include "duel/world3d_map.h"

namespace kelbrin {

// Keeps its entries until the next show(), and runs them when the canvas is drawn. Whatever a Draw
// refers to must therefore live that long.
class DuelDepth::Band : public Element {
 public:
  void show(Gathered gathered) {
    entries_ = std::move(gathered.entries);
    // Stable, so entries of one pass are drawn in the order they were added.
    std::ranges::stable_sort(entries_, {}, &Entry::pass);
    position({0, gathered.depth});
    redraw();
  }

 protected:
  void on_draw(Canvas& canvas) override {
    // Takes back the element's own position, which carries the depth, so that entries draw in
    // field coordinates.
    canvas.set_transform(Transform::move(-position()));
    for (const Entry& entry : entries_) {
      canvas.set_material(entry.material);
      entry.draw(canvas);
    }
  }

 private:
  std::vector<Entry> entries_;
};

void DuelDepth::add(Vec2 point, Draw draw, int pass, MaterialRef material) {
  add_at(World3dMap::sort_y(point), std::move(draw), pass, std::move(material));
}

void DuelDepth::add_at(double depth, Draw draw, int pass, MaterialRef material) {
  Gathered& band = gathered_[World3dMap::sort_band(depth)];
  // The first entry replaces the initial 0, which would otherwise win over a negative depth.
  band.depth = band.entries.empty() ? depth : std::max(band.depth, depth);
  band.entries.push_back({pass, std::move(material), std::move(draw)});
}

void DuelDepth::add_line(Vec2 from, Vec2 to, const DrawPart& draw) {
  constexpr double STEP = 0.25;  // cells between two looks at the depth
  const int steps = std::max(1, int(std::ceil(from.distance(to) / STEP)));
  double start = 0, depth = World3dMap::sort_y(from);
  int band = World3dMap::sort_band(depth);
  const auto finish = [&](double end) {
    add_at(depth, [draw, start, end](Canvas& canvas) { draw(canvas, start, end); });
  };
  for (int i = 1; i <= steps; ++i) {
    const double here = World3dMap::sort_y(from.lerp(to, double(i) / steps));
    const int next = World3dMap::sort_band(here);
    if (next != band) {
      // The crossing lies somewhere between two looks, so the cut goes halfway. A line of 1 cell
      // has 4 steps; a new band seen at step 3 cuts it at 0.625.
      const double cut = (i - 0.5) / steps;
      finish(cut);
      start = cut;
      band = next;
      depth = here;
    }
    depth = std::max(depth, here);
  }
  finish(1);
}

void DuelDepth::flush() {
  std::erase_if(bands_, [this](const auto& entry) {
    if (gathered_.contains(entry.first)) return false;
    if (entry.second) entry.second->free();
    return true;
  });
  for (auto& [number, gathered] : gathered_) {
    Weak<Band>& band = bands_[number];
    // Also replaces an element that was destroyed from outside, as the weak pointer is then empty.
    if (!band) band = layer_.add<Band>();
    band->show(std::move(gathered));
  }
  gathered_.clear();
}

void DuelDepth::clear() {
  gathered_.clear();
  for (const auto& [number, band] : bands_) {
    if (band) band->free();
  }
  bands_.clear();
}

}  // namespace kelbrin
