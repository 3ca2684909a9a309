// A duel map: plateaus, decks and objects of the field on which two tanks meet ("maps/NAME/").
// Nothing in it changes during a fight.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/value.h"
#include "duel/duel_arena.h"

namespace kelbrin {

struct PlacedObject {
  std::string id;
  int x = 0, y = 0;
  int turn = 0;  // 0 or 180 degrees
};

struct DecorItem {
  int x = 0, y = 0;
  std::string id;
  int tint = 0;  // index into World3dLayer::TINTS
};

// A drivable surface above the ground.
struct Deck {
  Rect area;
  double rise = 0;  // above the plateau level
  double lip = 0;   // length of the ramps at its ends along x
};

class DuelGrid;

class DuelMap {
 public:
  static constexpr const char* DEFAULT = "isles";

  // Null when there is no such map. A loaded one is kept for the life of the program.
  static std::shared_ptr<const DuelMap> named(std::string_view name);
  static std::vector<std::string> names();
  // Null when size, level or placed objects are missing. Other faults are logged and the map is
  // used.
  static std::shared_ptr<const DuelMap> from_data(const View<>& data, const Views<>& decor = {},
                                                  std::string_view name = {});

  std::string name;
  int size = 0;  // cells on each side
  double level = 0, margin = 0;
  int rim = 0;
  std::optional<Rect> lake;
  std::vector<Rect> land, tops;
  std::vector<PlacedObject> placed;  // the position is the object's number everywhere
  std::vector<DecorItem> items;
  std::array<Vec2, 2> spawn;
  std::vector<Vec2> item_spots;
  std::vector<Deck> decks;
  std::string ground;                    // marks without objects, row by row
  std::shared_ptr<const DuelGrid> grid;  // with every building whole; each fight changes a copy

  Vec2 center() const { return {size / 2.0, size / 2.0}; }
  std::vector<ArenaObject> objects(const DuelAtlas& atlas) const;
  // The same object on the other half of a map that is turned by 180 degrees; -1 without a twin.
  int mirror_row(int n) const;
  // Ground height in levels.
  double height_at(Vec2 point) const;
};

}  // namespace kelbrin
