/*
 * Chooses which cells each layer of the ground covers, by their distance to the shore and their
 * rock, and builds meshes and pictures once, when the look is made. Land comes first, roads are
 * laid on it, and ground and decor follow from both. Afterwards footing() still reads land and
 * roads for each point that it is asked about.
 */
#include "world/relief_look.h"

#include <algorithm>

#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"
#include "world/ground_mesh.h"
#include "world/pontoon.h"
#include "world/relief_things.h"

namespace kelbrin {

namespace {

constexpr std::string_view MEADOW = "world/relief/meadow", ROCK = "world/relief/rock",
                           DEEP_WATER = "world/relief/deep", SHORES = "world/relief/water",
                           ROADS = "world/relief/road", BRIDGES = "world/relief/bridge",
                           AFAR = "world/relief/afar", TABLE = "world/table",
                           MOUTHS = "world/relief/mouths";
constexpr std::string_view STONES = "world/relief/stones.png", WAVES = "world3d/ground/water.png";

// The corners of a cell at which a value is least and greatest.
template <class Value>
std::pair<double, double> span_of(Cell cell, Value value) {
  const double x = cell.x, y = cell.y;
  // Least first. This form of minmax returns copies, so the values may be temporaries.
  return std::minmax(
      {value(Vec2{x, y}), value(Vec2{x + 1, y}), value(Vec2{x + 1, y + 1}), value(Vec2{x, y + 1})});
}

bool on_map(Cell cell) {
  return CellRect{0, 0, WorldMap::SIZE, WorldMap::SIZE}.contains(cell);
}

}  // namespace

// Members are made in the order of their declaration: land_ and roads_ have to stay declared
// before ground_ and decor_, which read them.
ReliefLook::ReliefLook()
    : land_(WorldMap::relief()),
      roads_(WorldMap::relief(), land_),
      ground_(make_ground()),
      decor_(relief_decor(land_, roads_)) {}

// No meadow lies under water. Deep water is cheap to paint, shores are not.
GroundLook ReliefLook::make_ground() const {
  constexpr double BEACH = 1.2, UNDER_WATER = 0.4, DEEP = 2.2;  // cells from the shore
  constexpr double LEAST_ROCK = 0.24;
  constexpr int SQUARE = 4;
  const auto shore = [this](Vec2 point) { return land_.shore(point); };
  const auto rock = [](Vec2 point) { return WorldMap::relief().rock(point); };
  // Beyond the edge shore() repeats the edge's value, so without the first test a lake there would
  // cut off the meadow outside the map, too.
  const auto is_dry = [&](Cell cell) {
    return !on_map(cell) || span_of(cell, shore).first < UNDER_WATER;
  };
  // One dry cell keeps all 16, so this coarse meadow may reach farther into water than the fine
  // one.
  const auto has_dry = [&](Cell square) {
    for (int i = 0; i < SQUARE * SQUARE; ++i) {
      if (is_dry({square.x + i % SQUARE, square.y + i / SQUARE})) return true;
    }
    return false;
  };
  const auto is_rocky = [&](Cell cell) { return span_of(cell, rock).second > LEAST_ROCK; };
  // Deep water and shores share a limit, so no cell is both: a least distance of 2.2 is deep, 2.0
  // is shore. DEEP may not pass 3, the most that shore() tells.
  const auto is_deep = [&](Cell cell) { return span_of(cell, shore).first >= DEEP; };
  const auto has_shore = [&](Cell cell) {
    const auto [least, most] = span_of(cell, shore);
    return most > -BEACH && least < DEEP;
  };
  return {.below = {{MEADOW, ground_mesh(cells_where(BOARD_UNDER, is_dry)),
                     ground_mesh(cells_where(SQUARE, has_dry, SQUARE), SQUARE)},
                    {ROCK, ground_mesh(cells_where(0, is_rocky))},
                    {DEEP_WATER, ground_mesh(cells_where(0, is_deep))},
                    {SHORES, ground_mesh(cells_where(0, has_shore))},
                    {ROADS, roads_.earth()}},
          .above = {{BRIDGES, roads_.bridges()}},
          .afar = {AFAR, board_mesh()},
          .around = {{TABLE, table_mesh()}, {MOUTHS, sides_mesh()}},
          .maps = {{"land", Texture::from_data(land_.map())},
                   {"roads", Texture::from_data(roads_.map())},
                   {"stones", Texture::load(STONES, PictureUse::SCALED_DATA)},
                   {"waves", Texture::load(WAVES, PictureUse::SCALED_DATA)}}};
}

WorldLook::Footing ReliefLook::footing(Vec2 point) const {
  constexpr double BOARDED = 0.3;  // levels up to a bridge's deck, close beside it
  const double deck = roads_.deck_over(point);
  // In water, a deck 0.25 levels up still leaves a vehicle afloat, at 0.25; one 0.5 up carries it.
  // Taking the greater height avoids a jump between the two.
  const bool afloat = land_.shore(point) > 0.1 && deck < BOARDED;
  return {.lift = afloat ? std::max(deck, Pontoon::DECK) : deck, .afloat = afloat};
}

Resources ReliefLook::resources() {
  Resources files{{STONES, PictureUse::SCALED_DATA},
                  {WAVES, PictureUse::SCALED_DATA},
                  ReliefThings::SHEET,
                  ReliefThings::TABLE};
  for (const std::string_view shader :
       {MEADOW, ROCK, DEEP_WATER, SHORES, ROADS, BRIDGES, AFAR, TABLE, MOUTHS})
    files.emplace_back(std::string(shader) + ".glsl");
  return files;
}

}  // namespace kelbrin
