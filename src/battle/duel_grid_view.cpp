#include "battle/duel_grid_view.h"

#include "core/projection.h"
#include "draw/canvas.h"
#include "kit/dev_mode.h"

namespace kelbrin {

namespace {

constexpr Color SOLID{1, 0.15f, 0.1f, 0.38f}, LEDGE{1, 0.55f, 0.1f, 0.3f},
    SHOT{1, 0.8f, 0.1f, 0.5f}, LAKE{0.1f, 0.4f, 1, 0.3f}, LINE{1, 1, 1, 0.16f},
    SHOT_LINE{1, 1, 1, 0.9f};

// A point that no cut corner covers.
Vec2 probe(const DuelGrid& grid, Cell cell) {
  constexpr double ASIDE = 0.1;
  constexpr Vec2 AWAY[] = {{1, 1}, {-1, 1}, {-1, -1}, {1, -1}};  // by corner
  const int corner = grid.cut_corner(cell);
  return cell.centre() + (corner < 0 ? Vec2{} : AWAY[corner] * ASIDE);
}

}  // namespace

DuelGridView::DuelGridView(DuelSeat seat, bool always) : seat_(seat), always_(always) {
  visible(false);
  frame_steps(true);
}

int DuelGridView::wanted() const {
  if (always_) return ALL;
  const DevMode* switches = DevMode::find();
  if (!switches) return NOTHING;
  return (switches->show_blocked() ? CLOSED : 0) | (switches->show_water_cells() ? WATER : 0) |
         (switches->show_grid() ? LINES : 0);
}

void DuelGridView::on_frame(double) {
  const int layers = wanted();
  if (layers == layers_) return;
  layers_ = layers;
  visible(layers != NOTHING);
  redraw();
}

void DuelGridView::on_draw(Canvas& canvas) {
  const DuelMap& map = seat_.sim->map();
  const DuelGrid& grid = seat_.sim->grid();
  const auto each_cell = [&](auto draw) {
    for (int y = 0; y < grid.size(); ++y) {
      for (int x = 0; x < grid.size(); ++x) draw(Cell{x, y});
    }
  };
  each_cell([&](Cell cell) { draw_cell(canvas, cell); });
  if (!(layers_ & CLOSED)) return;
  each_cell([&](Cell cell) {
    if (!grid.holds_shot(cell)) return;
    std::vector<Vec2> outline = grid.cell_shape(cell, true);
    if (outline.size() < 3) return;
    const double height = map.height_at(seat_.point(cell.centre())) + DuelGrid::SHOT_LIFT;
    for (Vec2& point : outline) point = IsoV2Math::project(seat_.point(point), height);
    outline.push_back(outline.front());
    canvas.stroke(outline, SHOT_LINE, 2);
  });
}

void DuelGridView::draw_cell(Canvas& canvas, Cell cell) const {
  const DuelMap& map = seat_.sim->map();
  const DuelGrid& grid = seat_.sim->grid();
  if (layers_ & LINES) {
    std::array<Vec2, 3> edges{Vec2{0, 1}, Vec2{0, 0}, Vec2{1, 0}};
    for (Vec2& point : edges) {
      point = seat_.point(point + Vec2{double(cell.x), double(cell.y)});
      point = IsoV2Math::project(point, map.height_at(point));
    }
    canvas.stroke(edges, LINE, 1);
  }
  const DuelGrid::Kind ground = grid.cell(probe(grid, cell));
  const bool stops_shots = grid.holds_shot(cell);
  const Color* color = nullptr;
  if (ground == DuelGrid::WATER) {
    if (layers_ & WATER) color = &LAKE;
  } else if (layers_ & CLOSED) {
    if (ground == DuelGrid::OPEN) {
      if (stops_shots) color = &SHOT;
    } else {
      color = stops_shots ? &SOLID : &LEDGE;
    }
  }
  if (!color) return;
  std::vector<Vec2> shape = grid.cell_shape(cell, false);
  if (shape.size() < 3) return;
  const double height = map.height_at(seat_.point(cell.centre()));
  for (Vec2& point : shape) point = IsoV2Math::project(seat_.point(point), height);
  canvas.polygon(shape, *color);
}

}  // namespace kelbrin
