// Triangles that lie on the world's ground. Those further back come first: where hills hide what is
// behind them, the order of drawing shows it.
#pragma once

#include <array>
#include <functional>
#include <vector>

#include "draw/mesh.h"

namespace kelbrin {

// Picture coordinates count cells.
Vertex ground_vertex(Vec2 point, Vec2 uv, const Color& color = {}, double lift = 0);

// Adds the two triangles between four corners.
void add_quad(Triangles& mesh, const std::array<Vertex, 4>& corners);

// Squares of so many cells a side, each at the first cell of its own. Picture coordinates count
// cells.
MeshRef ground_mesh(const std::vector<Cell>& squares, int side = 1);

// The map as one square with a strip around it, over which the table's edge lies; picture
// coordinates count in steps of so many cells. And the table around, up to where the dark begins.
inline constexpr int BOARD_UNDER = 2;  // cells of that strip
MeshRef board_mesh(int step = 1);
MeshRef table_mesh();
// The two near sides of the board that the map lies on.
MeshRef sides_mesh();

// Those of the map, and of a margin of so many cells around it, that pass the test.
std::vector<Cell> cells_where(int margin, const std::function<bool(Cell)>& test, int side = 1);

}  // namespace kelbrin
