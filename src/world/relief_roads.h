// Roads of the relief world as they are drawn: bent softly, led to a site or over the edge of the
// map, and carried over water by bridges.
#pragma once

#include <vector>

#include "core/geometry.h"
#include "draw/mesh.h"
#include "draw/pixels.h"
#include "world/land_grid.h"

namespace kelbrin {

class ReliefLand;
class WorldRelief;

class ReliefRoads {
 public:
  static constexpr double BRIDGE_HALF = 0.72;  // of a deck's width, in cells

  ReliefRoads(const WorldRelief& relief, const ReliefLand& land);
  ReliefRoads(const ReliefRoads&) = delete;  // bridges point to its roads
  ReliefRoads& operator=(const ReliefRoads&) = delete;

  // Earth over the meadow. Picture coordinates: cells along and across; the colour holds the place
  // on the map and the cells to the road's end.
  MeshRef earth() const;
  // Picture coordinates: cells along, then what it is: deck from -1 to 1, side from 2 (top) to 3,
  // pier from 4 (top) to 5, shadow from 6 to 8. Red holds the cells to the nearer end.
  MeshRef bridges() const;
  // How far the middle of a road lies (red) and that of a bridge (green): 255 stands for 2 cells.
  // A texel for each value of a LandGrid.
  const Pixels& map() const { return map_; }
  // Cells to the middle of a road, 2 at most.
  double away(Vec2 point) const;
  // Levels from the ground to a bridge's deck; 0 where there is none.
  double deck_over(Vec2 point) const { return decks_.at(point); }

 private:
  struct Road {
    std::vector<Vec2> points;
    Vec2 side(size_t i) const;  // to the right of the way, one cell
  };
  struct Bridge {
    const Road* road;
    size_t first, last;           // points of the road
    double rise(size_t i) const;  // of the deck over the ground, in levels
  };
  void raise_decks();
  void paint_map();
  static void add_bridge(Triangles& mesh, const Bridge& bridge);

  std::vector<Road> roads_;
  std::vector<Bridge> bridges_;
  Pixels map_;
  LandGrid decks_;  // every way on the map asks for them in every frame
};

}  // namespace kelbrin
