#include "world/world_scenery.h"

#include <algorithm>

#include "core/projection.h"
#include "world/ground_point.h"
#include "world/relief_things.h"

namespace kelbrin {

WorldScenery::WorldScenery() {
  depth_sorted(true);
}

// A picture hangs on the ground, but is sorted by its place on the map.
bool WorldScenery::add(const WorldDecor& decor) {
  const ReliefThings::Picture* picture = ReliefThings::picture_of(decor);
  if (!picture) return false;
  if (!sheet_) sheet_ = Texture::load(ReliefThings::SHEET);
  const Vec2 place = IsoV2Math::project(decor.point), rise = on_ground(decor.point) - place;
  Sprite* sprite = Element::add<Sprite>(sheet_);
  sprite->region(picture->area)->centred(false)->offset(rise - picture->foot)->position(place);
  using Kind = WorldDecor::Kind;
  const bool small =
      decor.kind == Kind::REED || decor.kind == Kind::PEBBLES || decor.kind == Kind::STONE;
  things_.push_back(
      {.picture = sprite, .point = decor.point, .small = small, .crag = decor.kind == Kind::CRAG});
  return true;
}

void WorldScenery::clear_ground(const std::vector<Cell>& homes) {
  constexpr double REACH = 4.5, BUILDINGS = 3;  // cells from a base's middle to its sides
  for (Thing& thing : things_) {
    thing.cleared = std::ranges::any_of(homes, [&thing](Cell home) {
      const Vec2 away = thing.point - home.centre();
      return std::max(std::abs(away.x), std::abs(away.y)) < REACH ||
             (thing.crag && crag_hides(thing.point, home.centre(), BUILDINGS));
    });
  }
}

void WorldScenery::show_only(const Rect& seen, WorldLevel level) {
  constexpr double REACH = 240;  // field px that the tallest takes on the highest hill
  const Rect near = seen.grown(REACH);
  for (const Thing& thing : things_) {
    thing.picture->visible(!thing.cleared && near.contains(thing.picture->position()) &&
                           !(thing.small && level != WorldLevel::NEAR));
  }
}

}  // namespace kelbrin
