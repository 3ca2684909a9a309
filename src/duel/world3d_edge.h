// The cliffs around a map's plateaus: which pieces of the picture sheet stand where, what grows
// along them, and whether a map leaves them room. A plateau's top is a rectangle in cells; decks
// that lie across its sides leave gaps in the cliffs.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "duel/duel_atlas.h"
#include "duel/duel_map.h"

namespace kelbrin::World3dEdge {

inline constexpr double PIECE = 4, SHORT = 2;  // lengths of the two kinds of pieces, cells
inline constexpr double CORNER = 2;            // what a corner takes from each side

// What is wrong with a map's plateaus; texts for the log.
std::vector<std::string> map_errors(const DuelMap& map, const EdgeBands& bands);

struct Piece {
  std::string name;  // in the sheet's "edge" set
  Vec2 at;
};
// In drawing order.
std::vector<Piece> pieces(const DuelMap& map, const Rect& top, const DuelAtlas& atlas);
// The walls that show below the decks across the two front sides; the decks are drawn over them.
std::vector<Piece> under_decks(const DuelMap& map, const Rect& top, const DuelAtlas& atlas);
// Strips inside a top, one cell wide, where decks meet it.
std::vector<Rect> deck_rims(const DuelMap& map, const Rect& top);

struct Decor {
  std::string_view id;  // a picture of the sheet
  Vec2 at;
  double height = 0;  // levels
};
// Stones and plants at the foot and along the rim, far ones first; always the same for a map.
std::vector<Decor> decor(const DuelMap& map, const Rect& top, const EdgeBands& bands);

struct Span {
  double low, high;
  bool operator==(const Span&) const = default;
};
// What decks cover of a side, between low and high. The side is the line x = line, which runs along
// y, or the line y = line. Overlapping decks make one gap.
std::vector<Span> gaps(const DuelMap& map, double line, double low, double high, bool along_y);

}  // namespace kelbrin::World3dEdge
