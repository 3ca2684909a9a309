#include "world/ground_mesh.h"

#include <unordered_map>

#include "core/projection.h"
#include "game/rules/world_map.h"
#include "world/ground_point.h"

namespace kelbrin {

Vertex ground_vertex(Vec2 point, Vec2 uv, const Color& color, double lift) {
  const Vec2 place = on_ground(point, lift);
  return {float(place.x), float(place.y), float(uv.x), float(uv.y), color};
}

void add_quad(Triangles& mesh, const std::array<Vertex, 4>& corners) {
  const auto first = uint32_t(mesh.vertices.size());
  mesh.vertices.insert(mesh.vertices.end(), corners.begin(), corners.end());
  for (const uint32_t i : {0, 1, 2, 0, 2, 3}) mesh.indices.push_back(first + i);
}

MeshRef ground_mesh(const std::vector<Cell>& squares, int side) {
  Triangles mesh;
  std::unordered_map<uint64_t, uint32_t> known;  // corners are shared
  const auto corner = [&](int x, int y) {
    const auto [found, added] = known.try_emplace(uint64_t(uint32_t(x)) << 32 | uint32_t(y),
                                                  uint32_t(mesh.vertices.size()));
    const Vec2 point{double(x), double(y)};
    if (added) mesh.vertices.push_back(ground_vertex(point, point));
    return found->second;
  };
  for (const Cell cell : squares) {
    const uint32_t north = corner(cell.x, cell.y), east = corner(cell.x + side, cell.y),
                   south = corner(cell.x + side, cell.y + side),
                   west = corner(cell.x, cell.y + side);
    for (const uint32_t i : {north, east, south, north, south, west}) mesh.indices.push_back(i);
  }
  return std::make_shared<Mesh>(std::move(mesh));
}

namespace {

constexpr Rect MAP{0, 0, WorldMap::SIZE, WorldMap::SIZE};

std::array<Vec2, 4> corners(const Rect& cells) {
  return {{cells.position(), {cells.right(), cells.y}, cells.end(), {cells.x, cells.bottom()}}};
}

// On the level of the table.
void add_level(Triangles& mesh, const std::array<Vec2, 4>& corners, int step = 1) {
  std::array<Vertex, 4> vertices;
  for (size_t i = 0; i < corners.size(); ++i) {
    const Vec2 place = IsoV2Math::project(corners[i]), uv = corners[i] / step;
    vertices[i] = {float(place.x), float(place.y), float(uv.x), float(uv.y), {}};
  }
  add_quad(mesh, vertices);
}

}  // namespace

MeshRef board_mesh(int step) {
  Triangles mesh;
  add_level(mesh, corners(MAP.grown(BOARD_UNDER)), step);
  return std::make_shared<Mesh>(std::move(mesh));
}

MeshRef table_mesh() {
  constexpr int MARGIN = 48;  // cells
  const auto inner = corners(MAP.grown(-BOARD_UNDER)), outer = corners(MAP.grown(MARGIN));
  Triangles mesh;
  for (size_t i = 0; i < inner.size(); ++i) {
    const size_t next = (i + 1) % inner.size();
    add_level(mesh, {outer[i], outer[next], inner[next], inner[i]});
  }
  return std::make_shared<Mesh>(std::move(mesh));
}

MeshRef sides_mesh() {
  constexpr double BEFORE = 0.5, HEIGHT = 2.5, ALL = MAP.w + HEIGHT;  // cells
  Triangles mesh;
  add_level(mesh, corners({0, MAP.h - BEFORE, ALL, BEFORE + HEIGHT}));
  add_level(mesh, corners({MAP.w - BEFORE, 0, BEFORE + HEIGHT, MAP.h - BEFORE}));
  return std::make_shared<Mesh>(std::move(mesh));
}

std::vector<Cell> cells_where(int margin, const std::function<bool(Cell)>& test, int side) {
  std::vector<Cell> cells;
  const int least = -margin, end = WorldMap::SIZE + margin;
  for (int sum = 2 * least; sum < 2 * end; sum += side) {
    for (int x = least; x < end; x += side) {
      const Cell cell{x, sum - x};
      if (cell.y >= least && cell.y < end && test(cell)) cells.push_back(cell);
    }
  }
  return cells;
}

}  // namespace kelbrin
