// The pictures of cliffs: single modules for each way in which a border crosses a tile, and pieces
// that cover several tiles. Read from the set file of an art folder.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/value.h"

namespace kelbrin {

struct CliffPicture {
  std::string file;  // packaged path
  Vec2 anchor;       // px of it that lies on the tile's origin
};

// One module. Points are map cells from the tile's origin.
struct EdgeArt {
  int kind = 0;  // the case of the tiles it fits
  CliffPicture picture;
  std::optional<CliffPicture> without_rim;  // for the side walls of ramps
  Vec2 foot;                                // decides what covers what
  Vec2 normal;                              // from the high side to the low side
  bool water = false, bush = false, scree = false;
  std::vector<Cell> scree_cells;  // under the stones at its foot
  bool tail = false;              // ends a line of cliffs, on side 'a' or 'b'
  char low = 0;
  bool not_on_ramps = false;
  bool filled_behind = true;  // wants a backing
  std::string piece;          // a part of a run of modules; `parts` stands on the first
  int part = 0, parts = 0;
  // For developers.
  int number = -1;
  std::optional<CellRect> footprint;
  Vec2 a, b;  // ends of its border
};

struct PieceArt {
  struct Tile {
    Cell offset;
    int kind;
  };
  std::vector<Tile> tiles;
  CliffPicture picture;
  Vec2 foot;
};

struct PlateauArtSet {
  double scale = 1;
  std::map<std::string, EdgeArt, std::less<>> edges;
  std::map<std::string, PieceArt, std::less<>> pieces;

  // The modules that go with the cube model, else the plain set. Read once; null when none are
  // packaged.
  static const PlateauArtSet* packaged(bool modules);
  // Modules and pieces without a picture are left out.
  static PlateauArtSet read(const View<>& set, std::string_view folder);
  const EdgeArt* edge(std::string_view name) const;
  const PieceArt* piece(std::string_view name) const;
};

}  // namespace kelbrin
