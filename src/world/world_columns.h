// Everything that moves across the shared world, as columns: the player's own squads, raids on the
// base, the marches of other players and the alliance's rallies. Made anew from the game and the
// client's copy of the world whenever they are asked for.
#pragma once

#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;
class OtherPlayers;

struct RouteColumn {
  Vec2 from, to, at;    // map points: the way, and the head of the column
  bool moving = false;  // else it fights or waits
  bool parked = false;  // works at a field
  Color color;
  std::string_view skin;  // for MarchSkins::of
  int64_t units = 0;
  View<March> march = {};  // the player's own squad, else empty
};

namespace WorldRoutes {

inline constexpr Color GATHER{0.45f, 0.85f, 0.42f}, ATTACK{1, 0.36f, 0.3f},
    BACK{0.72f, 0.78f, 0.86f}, ENEMY{1, 0.55f, 0.15f}, ALLY{0.98f, 0.8f, 0.3f},
    SHIELD{0.45f, 0.72f, 1};

Vec2 home_point(const GameCore& core);
// For a site that the map lacks: home.
Vec2 site_point(const GameCore& core, std::string_view site);
// Of an entry of the other players.
Vec2 player_point(const View<OtherPlayer>& player);

// Of the player's own squads.
Vec2 march_point(const GameCore& core, const View<March>& march);
Color march_color(const View<March>& march);
// Seconds left of the phase; below 0 when it is over and the game has not noticed yet.
double march_left(const GameCore& core, const View<March>& march);
bool parked(const View<March>& march);

std::vector<RouteColumn> columns(const GameCore& core, const OtherPlayers& others);
// Map points of the vehicles, the first one leading.
std::vector<Vec2> convoy_points(const RouteColumn& column);
// Centres of the generals' bases whose shield runs.
std::vector<Vec2> shields(const GameCore& core);

}  // namespace WorldRoutes
}  // namespace kelbrin
