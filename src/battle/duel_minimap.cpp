#include "battle/duel_minimap.h"

#include <algorithm>
#include <cmath>

#include "battle/duel_bar.h"
#include "draw/canvas.h"

namespace kelbrin {

namespace {

constexpr double MARGIN = 4;  // cells

// The square around the map's middle that holds everything a tank can reach.
Rect reachable_area(const DuelSim& sim) {
  const DuelMap& map = sim.map();
  const DuelGrid& grid = sim.grid();
  const int size = map.size, mid = size / 2;
  std::vector<bool> seen(size_t(size) * size);
  std::vector<Cell> open;
  for (const Vec2 spawn : map.spawn) open.push_back(Cell::of(spawn));
  int half = 0;
  while (!open.empty()) {
    const Cell cell = open.back();
    open.pop_back();
    if (!grid.area().contains(cell) || grid.laid(cell) != DuelGrid::OPEN) continue;
    const size_t i = size_t(cell.y) * size + cell.x;
    if (seen[i]) continue;
    seen[i] = true;
    half = std::max({half, mid - cell.x, cell.x + 1 - mid, mid - cell.y, cell.y + 1 - mid});
    for (const Cell step : {Cell{1, 0}, Cell{-1, 0}, Cell{0, 1}, Cell{0, -1}}) {
      open.push_back(cell + step);
    }
  }
  const double shown = half == 0 ? mid : std::min<double>(mid, half + MARGIN);
  return {mid - shown, mid - shown, 2 * shown, 2 * shown};
}

}  // namespace

DuelMinimap::DuelMinimap(DuelSeat seat) : seat_(seat), area_(reachable_area(*seat.sim)) {
  least({WIDTH + 2 * PAD, WIDTH / 2 + 2 * PAD});
  pointer(Pointer::IGNORE);
  frame_steps(true);
  paint_cells();
}

void DuelMinimap::paint_cells() {
  constexpr Color OPEN{0.32f, 0.45f, 0.24f}, WATER{0.18f, 0.36f, 0.6f}, ROCK{0.5f, 0.44f, 0.36f};
  const DuelGrid& grid = seat_.sim->grid();
  Pixels picture(grid.size(), grid.size());
  for (int y = 0; y < grid.size(); ++y) {
    for (int x = 0; x < grid.size(); ++x) {
      const Cell cell = Cell::of(seat_.point(Cell{x, y}.centre()));
      const DuelGrid::Kind kind = grid.laid(cell);
      picture.set_color(x, y,
                        kind == DuelGrid::WATER  ? WATER
                        : kind == DuelGrid::ROCK ? ROCK
                                                 : OPEN);
    }
  }
  restaged_ = grid.restaged().size();
  if (cells_) {
    cells_->repaint(picture);
  } else {
    cells_ = Texture::from_pixels(picture);
  }
}

Vec2 DuelMinimap::to_map(Vec2 point) const {
  const Vec2 g = point - area_.position();
  const double step = WIDTH / (2 * area_.w);
  return Vec2{PAD + WIDTH / 2, PAD} + Vec2{(g.x - g.y) * step, (g.x + g.y) * step / 2};
}

void DuelMinimap::on_frame(double) {
  if (seat_.sim->grid().restaged().size() != restaged_) paint_cells();
  redraw();
}

void DuelMinimap::on_draw(Canvas& canvas) {
  const std::array<Vec2, 4> corners{to_map(area_.position()), to_map({area_.right(), area_.y}),
                                    to_map(area_.end()), to_map({area_.x, area_.bottom()})};
  const double size = seat_.sim->map().size;
  constexpr Color DIMMED{0.91f, 0.91f, 0.91f, 0.93f};  // as if on dark glass
  Triangles diamond;
  for (size_t i = 0; i < corners.size(); ++i) {
    const Vec2 cell = std::array{area_.position(), Vec2{area_.right(), area_.y}, area_.end(),
                                 Vec2{area_.x, area_.bottom()}}[i];
    diamond.vertices.push_back({float(corners[i].x), float(corners[i].y), float(cell.x / size),
                                float(cell.y / size), DIMMED});
  }
  diamond.indices = {0, 1, 2, 0, 2, 3};
  canvas.triangles(diamond, cells_);
  const std::array<Vec2, 5> outline{corners[0], corners[1], corners[2], corners[3], corners[0]};
  canvas.stroke(outline, {1, 1, 1, 0.35f}, 2);

  const auto dot = [&](Vec2 at, double radius, const Color& color) {
    canvas.disc(at, radius + 1.25, {0, 0, 0, 1});
    canvas.disc(at, radius, color);
  };
  for (const DuelFx::Item& item : items) {
    dot(to_map(item.at), 3.5, DuelEffects::item_color(item.kind));
  }
  if (foe_alive) dot(to_map(foe), 4.5, DuelColors::FOE);
  canvas.segment(to_map(me), to_map(me + Vec2::from_angle(my_heading) * 6), {}, 2);
  dot(to_map(me), 4.5, DuelColors::ME);
}

}  // namespace kelbrin
