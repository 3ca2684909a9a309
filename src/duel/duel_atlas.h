// The description of the battlefield's picture sheet ("world3d/atlas.json"): where each picture
// lies, which cells its object covers, how cliffs are built. Rules and views read the same one; no
// picture is needed.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/value.h"

namespace kelbrin {

// Takes a corner off a cell. Corners 0 to 3 are (0, 0), (1, 0), (1, 1), (0, 1); depths 1 to 3 cut a
// triangle with legs of 0.5, 1 and 1.5 cells, depth 4 the whole cell.
struct CellCut {
  Cell cell;
  int corner = 0, depth = 0;
};

struct AtlasPart {
  Rect region;  // on the sheet, px
  Vec2 offset;  // from the projected base point to the picture's top left corner
  // Convex, around all that the picture shows, from its top left corner.
  std::vector<Vec2> outline;
  double low = 0, high = 0;  // vertical extent, levels
};

struct AtlasFrame {
  bool drawable = false;  // has region and offset
  Rect region;
  Vec2 offset;
  std::vector<Vec2> outline;  // of cliffs
  std::optional<Vec2> size;   // footprint in whole cells
  std::vector<Cell> cells;    // the covered cells, when not the whole footprint
  std::vector<CellCut> cuts, shot_cuts;
  // A deck that tanks drive on: height of its surface, length of the ramps at its ends along x.
  struct Surface {
    double top = 0, lip = 0;
  };
  std::optional<Surface> surface;
  std::vector<AtlasPart> parts;  // drawn in pieces with the ground, not as one sprite
  std::shared_ptr<const AtlasFrame> turned_frame;

  int width() const { return size ? static_cast<int>(size->x) : 1; }
  int height() const { return size ? static_cast<int>(size->y) : 1; }
  // The variant for a turn of 0 or 180 degrees.
  const AtlasFrame& turned(int turn) const {
    return turn == 180 && turned_frame ? *turned_frame : *this;
  }
};

// Widths in cells around a plateau: slope, stones at its foot, clearance; the closed rim; corner
// radius.
struct EdgeBands {
  double slope = 0, foot = 0, safe = 0, rim = 0, round = 0;
  double reach() const { return slope + foot + safe; }
};

struct ReliefCut {
  int dx = 0, dy = 0, depth = 0;  // counted into the rock from a convex corner
};

struct DuelAtlas {
  std::map<std::string, AtlasFrame, std::less<>> frames, edge;
  EdgeBands edge_bands;
  std::vector<ReliefCut> relief_cuts;

  const AtlasFrame* find(std::string_view id) const;
  // How far a changed object can change the cuts around it.
  int cut_reach() const;

  static DuelAtlas parse(const View<>& data);
};

}  // namespace kelbrin
