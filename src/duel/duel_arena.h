// Turns a duel map into one mark for each cell: where tanks drive and where shots fly.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/geometry.h"
#include "duel/duel_atlas.h"
#include "duel/world3d_objects.h"

namespace kelbrin {

class DuelMap;

// An object as it stands on the field at one stage of damage.
struct ArenaObject {
  std::string id;
  int n = -1;  // its number among the placed ones; -1 for decor
  int stage = 0, turn = 0;
  ObjectLayers layers;
  CellRect box;
  const AtlasFrame* frame = nullptr;  // null: nothing stands there
};

namespace DuelArena {

inline constexpr char MARK_OPEN = '.';
inline constexpr char MARK_WATER = '~';
inline constexpr char MARK_ROCK = '#';   // blocks tanks and shots
inline constexpr char MARK_LEDGE = '^';  // blocks tanks only
inline constexpr char MARK_DROP = '|';   // low ground right beside high open ground
inline constexpr char MARK_SHOT = '=';   // blocks shots only

// One mark a cell, row by row, without objects.
std::string ground(const DuelMap& map, const DuelAtlas& atlas);
// One text a row, objects included.
std::vector<std::string> build(const DuelMap& map, const DuelAtlas& atlas);

ArenaObject object(const DuelAtlas& atlas, const std::string& id, Cell cell, int n, int stage,
                   int turn = 0);
// The cells that an object blocks.
std::vector<Cell> cells_of(const ArenaObject& object);
// Writes an object into the marks, inside an area when one is given.
void stamp(std::string& marks, int size, const ArenaObject& object,
           std::optional<CellRect> area = {});

}  // namespace DuelArena
}  // namespace kelbrin
