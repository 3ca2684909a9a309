// One level of a plateau, made of a layer of marks: its ramps, the tiles of its outline with the
// height of their cliffs, and what it hides on the screen.
//
// "X" is the plateau's top; "n", "e", "s" and "w" are ramps that lead down that way, cut into the
// plateau, in upper case standing out of it; "#" marks walls over which water may fall. A tile is
// counted by the square at its north corner.
#pragma once

#include <array>
#include <memory>
#include <string_view>
#include <vector>

#include "terrain/grid_water.h"
#include "terrain/map_data.h"
#include "terrain/plateau_cases.h"

namespace kelbrin {

struct CubeModel;

// A place p lies at p · dir along a ramp, growing downhill, and at p · perp across it. In cells.
struct TierRamp {
  Vec2 dir, perp;
  bool internal = false;  // cut into the plateau
  char letter = 'n';
  double u0 = 0, u1 = 0;  // upper end and foot
  double v0 = 0, v1 = 0;
  int block = 0;  // its number within the tier
  std::vector<Cell> cells;
  double base = 0;  // height of its foot
  int level = 1;

  // An inner ramp without walls beside it has no slope, and no ends to count with.
  bool bounded() const { return u0 <= u1; }
  bool between_sides(Vec2 point) const {
    const double v = point.dot(perp);
    return v0 < v && v < v1;
  }
};

struct TierTile {
  enum class Part : uint8_t {
    NONE,  // without a cliff
    FULL,  // with a cliff of the tier's whole height
    END,   // with one that runs down along a ramp
  };

  Cell tile;
  int kind = 0, top_kind = 0;  // cases of its high corners, and of those that are tops
  Vec2 origin;                 // its north corner on the map
  std::vector<Vec2> top;       // the part that is plateau top
  Part part = Part::NONE;
  int level = 1;
  double base = 0;
  bool falls = false;         // does water fall over its wall?
  bool under_bridge = false;  // or behind one
  // Only with an edge:
  Vec2 a, b;                    // where it leaves the tile
  std::array<double, 3> cliff;  // levels at a, halfway and at b
  std::array<double, 2> rim;    // height of the high side at a and b

  bool has_edge() const { return PlateauCases::edge_ends(kind) != nullptr; }
};

struct CliffSegment {
  Vec2 a, b;
  std::array<double, 3> cliff;  // of the whole tile
  int level;
  double ha, hb;  // height of the cliff at a and b
};

// The tiles at one side of a ramp along which a cliff runs down.
struct RampEndGroup {
  std::string key;  // letter, "i" for an inner or "x" for an outer ramp, "_", side "p" or "m"
  Vec2 anchor_at;   // where the wall has its full height
  std::vector<const TierTile*> tiles;
  std::vector<Vec2> mids;
  Vec2 dir;
  Vec2 foot;
};

// Ground of the tier that lies before a cliff and covers what its picture shows there.
struct OccluderTriangle {
  std::array<Vec2, 3> screen, map;
  std::array<double, 3> light;  // factor as of `IsoV2Math::shade`
};

using Quad = std::array<Vec2, 4>;

class IsoV2PlateauTier {
 public:
  static constexpr char WALL = '#';

  // A flat tier has cliffs round it and adds nothing to the height of the ground. Cliffs make way
  // for the map's water, its falls and bridges.
  IsoV2PlateauTier(int level, GridLayer layer, bool flat = false, const IsoV2MapData& map = {},
                   const IsoV2GridWater& water = {});
  IsoV2PlateauTier(IsoV2PlateauTier&&) noexcept;
  IsoV2PlateauTier& operator=(IsoV2PlateauTier&&) noexcept;
  ~IsoV2PlateauTier();

  int level() const { return level_; }
  bool flat() const { return flat_; }
  double base() const { return base_; }
  double top() const { return base_ + PlateauCases::HEIGHT; }
  const GridLayer& layer() const { return layer_; }
  Cell origin() const { return layer_.origin; }
  const std::vector<std::string>& mask() const { return layer_.mask; }
  bool walls() const { return walls_; }

  // ── Squares of the layer ──
  char cell_char(Cell square) const { return layer_.at(square); }
  bool filled(Cell square) const { return layer_.at(square) == 'X'; }
  // Tops and outer ramps: what the outline goes round.
  bool high(Cell square) const;
  Cell cell_at(Vec2 point) const { return layer_.square_at(point); }
  Vec2 cell_center(Cell square) const { return layer_.centre(square); }
  const std::vector<TierRamp>& ramps() const { return ramps_; }
  const TierRamp* ramp_of(Cell square) const;  // null beside ramps
  // Height of a square's ground at a point.
  double cell_surface(Cell square, Vec2 point) const;

  // ── Tiles ──
  Vec2 tile_origin(Cell tile) const { return layer_.centre(tile); }
  int case_of(Cell tile) const;
  int top_case_of(Cell tile) const;
  // Those with a high corner, row by row.
  const std::vector<TierTile>& tiles() const { return tiles_; }
  const TierTile* tile(Cell tile) const;  // null where there is none
  bool falls_at(Cell at) const { return tile(at) && tile(at)->falls; }
  bool under_bridge(Cell at) const { return tile(at) && tile(at)->under_bridge; }
  // 'a' or 'b' where a cliff line ends there, else 0.
  char line_end(const TierTile& tile) const;

  // ── Outline ──
  // With the high side to the right of the way on the screen; closed ones do not repeat their first
  // point.
  const std::vector<std::vector<Vec2>>& loops() const { return loops_; }
  const std::vector<CliffSegment>& cliff_segments() const { return segments_; }
  std::vector<RampEndGroup> ends() const;

  // ── Points of the map ──
  bool on_top(Vec2 point) const;
  bool on_ramp(Vec2 point) const { return ramp_of(cell_at(point)) != nullptr; }
  bool covers(Vec2 point) const { return !flat_ && (on_top(point) || on_ramp(point)); }
  double height(Vec2 point) const;
  // Cells to the nearest cliff, below 0 on a top; infinite without cliffs.
  double distance(Vec2 point) const;
  bool blocks(Vec2 point) const;
  // Does the top cover this point of the screen for what stands at a height?
  bool hides(Vec2 screen, double lift) const;

  // The same land in whole levels.
  const CubeModel& cubes() const { return *cubes_; }

  // ── Around the picture of an edge, on the screen ──
  std::vector<Quad> backing(const TierTile& tile, Vec2 normal) const;
  // The upper rims of the faces that can be seen.
  std::vector<std::array<Vec2, 2>> face_rims(const TierTile& tile) const;
  // What the picture's turf, which is full of gaps, needs behind it beyond the top.
  std::vector<Quad> turf(const TierTile& tile) const;
  std::vector<OccluderTriangle> occluders(const TierTile& tile) const;

 private:
  struct Face;
  void find_ramps();
  void find_tiles(const IsoV2MapData& map);
  void find_loops();
  void find_segments();
  TierTile made(Cell tile, int kind, int top_kind) const;
  std::vector<Face> faces(const TierTile& tile) const;
  Quad at_top(const Quad& points) const;

  int level_;
  bool flat_, walls_;
  double base_;
  GridLayer layer_;
  int width_;  // longest row
  std::vector<TierRamp> ramps_;
  std::vector<int32_t> ramp_at_;  // number of the ramp for each square, or -1
  std::vector<TierTile> tiles_;
  std::vector<int32_t> tile_at_;  // place of the tile in `tiles_`, or -1; they begin at (-1, -1)
  std::vector<std::vector<Vec2>> loops_;
  std::vector<CliffSegment> segments_;
  std::unique_ptr<const CubeModel> cubes_;
};

}  // namespace kelbrin
